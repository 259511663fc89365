#pragma once

#include <godot_cpp/classes/animation_mixer.hpp>
#include <godot_cpp/classes/animation_root_node.hpp>

namespace godot {

class AnimationNodeStateMachinePlayback;

class AnimationTree : public AnimationMixer {
	GDCLASS(AnimationTree, AnimationMixer)

	Ref<AnimationRootNode> tree_root;
	NodePath animation_player;
	NodePath expression_base = NodePath(".");
	HashMap<StringName, Variant> parameters;
	// Of a root that is a single clip.
	Playhead root_head;

	void follow_player();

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

	Node *get_expression_base() const { return get_node_or_null(expression_base); }
	// For its nodes. The path is that of a state machine, with a slash at its end.
	AnimationNodeStateMachinePlayback *find_playback(const String &p_path) const;
};

} // namespace godot
