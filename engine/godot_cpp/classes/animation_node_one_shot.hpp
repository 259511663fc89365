#pragma once

#include <godot_cpp/classes/animation_node_sync.hpp>

namespace godot {

// Plays its second input once when it is asked to, in place of the first.
class AnimationNodeOneShot : public AnimationNodeSync {
	GDCLASS(AnimationNodeOneShot, AnimationNodeSync)

	double fadeout_time = 0.0;

protected:
	static void _bind_methods();

public:
	enum OneShotRequest : int {
		ONE_SHOT_REQUEST_NONE = 0,
		ONE_SHOT_REQUEST_FIRE = 1,
		ONE_SHOT_REQUEST_ABORT = 2,
		ONE_SHOT_REQUEST_FADE_OUT = 3,
	};

	void collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const override;
	void advance(const TreePart &p_part, double p_delta) const override;
	void collect(const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const override;
};

} // namespace godot
