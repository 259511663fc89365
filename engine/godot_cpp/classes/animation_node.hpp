#pragma once

#include <animation/tree_part.hpp>

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// A part of what an AnimationTree plays. By itself it passes on what its first input plays.
class AnimationNode : public Resource {
	GDCLASS(AnimationNode, Resource)

protected:
	static void _bind_methods();

public:
	struct Parameter {
		// Below "parameters/" of the tree.
		String name;
		Variant value;
		bool is_read_only = false;
	};

	// What the tree keeps for it, as it is at first.
	virtual void collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const {}

	virtual void rewind(const TreePart &p_part) const { p_part.input(0).rewind(); }
	virtual void advance(const TreePart &p_part, double p_delta) const { p_part.input(0).advance(p_delta); }
	virtual double get_time_left(const TreePart &p_part) const { return p_part.input(0).get_time_left(); }
	virtual void collect(const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const {
		p_part.input(0).collect(p_weight, r_moments);
	}
};

} // namespace godot
