/*
 * Joins animation nodes into a graph and plays it from its end. A call from the tree goes to
 * whatever feeds "output", and from there each node asks its own inputs through their TreeParts.
 */
#pragma once

#include <godot_cpp/classes/animation_root_node.hpp>
#include <godot_cpp/variant/array.hpp>

namespace godot {

// Nodes that feed each other, and in the end the one called "output".
class AnimationNodeBlendTree : public AnimationRootNode {
	GDCLASS(AnimationNodeBlendTree, AnimationRootNode)

	HashMap<StringName, Ref<AnimationNode>> nodes;
	// Three entries for each: who is fed, at which input, by whom.
	Array connections;

	// Input 0 of "output" is looked up anew for each call, as nothing about it is stored here.
	TreePart get_output(const TreePart &p_part) const { return find_input(p_part, "output", 0); }

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	bool has_node(const StringName &p_name) const { return nodes.has(p_name); }
	Ref<AnimationNode> get_node(const StringName &p_name) const;

	// Connections are a flat list, so the entries of connection i start at 3 * i: "output", 0,
	// "Mix" says that "Mix" feeds input 0 of "output".
	TreePart find_input(const TreePart &p_part, const StringName &p_of, int p_index) const;

	void collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const override;
	void rewind(const TreePart &p_part) const override { get_output(p_part).rewind(); }
	void advance(const TreePart &p_part, double p_delta) const override { get_output(p_part).advance(p_delta); }
	double get_time_left(const TreePart &p_part) const override { return get_output(p_part).get_time_left(); }
	void collect(const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const override {
		get_output(p_part).collect(p_weight, r_moments);
	}
};

} // namespace godot
