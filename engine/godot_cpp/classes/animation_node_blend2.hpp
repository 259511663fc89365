/*
 * Decides itself how its inputs are rewound, advanced and collected. get_time_left is not
 * overridden, so the time left is that of the first input.
 */
#pragma once

#include <godot_cpp/classes/animation_node_sync.hpp>

namespace godot {

class AnimationNodeBlend2 : public AnimationNodeSync {
	GDCLASS(AnimationNodeBlend2, AnimationNodeSync)

protected:
	static void _bind_methods();

public:
	void collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const override;
	void rewind(const TreePart &p_part) const override;
	void advance(const TreePart &p_part, double p_delta) const override;
	void collect(const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const override;
};

} // namespace godot
