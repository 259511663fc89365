#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

// Whether a body has come, told how far out of reach it is. Whoever follows somebody who walks on is out of reach and
// there again all the time: a step or two is no leaving.
inline bool has_come(bool had_come, double out_of_reach_by, double speed, double delta) {
	constexpr double seconds = 0.1;
	return out_of_reach_by <= (had_come ? Math::abs(speed) * MAX(seconds, 2 * delta) : 0);
}

// True at each arrival. The slot remembers whether the body is there.
inline bool has_just_come(bool &is_there, double out_of_reach_by, double speed, double delta) {
	const bool was_there = is_there;
	is_there = has_come(was_there, out_of_reach_by, speed, delta);
	return is_there && !was_there;
}

} // namespace godot
