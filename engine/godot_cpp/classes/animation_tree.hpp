#pragma once

#include <godot_cpp/classes/animation_mixer.hpp>
#include <godot_cpp/classes/animation_root_node.hpp>

namespace godot {

class AnimationTree : public AnimationMixer {
	GDCLASS(AnimationTree, AnimationMixer)

	friend class AnimationNodeStateMachinePlayback;

	Ref<AnimationRootNode> tree_root;
	NodePath animation_player;
	HashMap<StringName, Variant> parameters;
	// What its nodes play at this moment.
	std::vector<Moment> moments;
	Playhead root_head;

	void update_parameters();

protected:
	static void _bind_methods();
	void _notification(int p_what);
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;
	void step(double p_delta) override;

public:
	void set_tree_root(const Ref<AnimationRootNode> &p_animation_node);
	Ref<AnimationRootNode> get_tree_root() const { return tree_root; }
	// Whose animations it plays; as seen from the tree.
	void set_animation_player(const NodePath &p_path);
	NodePath get_animation_player() const { return animation_player; }
};

} // namespace godot
