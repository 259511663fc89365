#pragma once

#include <godot_cpp/classes/animation_mixer.hpp>
#include <godot_cpp/classes/animation_root_node.hpp>
#include <godot_cpp/templates/hash_set.hpp>

namespace godot {

class AnimationTree : public AnimationMixer {
	GDCLASS(AnimationTree, AnimationMixer)

	Ref<AnimationRootNode> tree_root;
	NodePath animation_player;
	NodePath expression_base = NodePath(".");
	HashMap<StringName, Variant> parameters;
	HashSet<StringName> read_only;
	// Of the nodes that are clips, by their paths.
	HashMap<String, Playhead> heads;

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
	// For its nodes. A path has a slash at its end.
	Variant &get_parameter(const StringName &p_name) { return parameters[p_name]; }
	Playhead &get_head(const String &p_path) { return heads[p_path]; }
};

} // namespace godot
