#pragma once

#include "kind/work.hpp"

namespace godot {

// Whether a body has come, told how far out of reach it is. Whoever follows somebody who walks on is out of reach and
// there again all the time: a step or two is no leaving.
inline bool has_come(bool had_come, double out_of_reach_by, double speed, double delta) {
	constexpr double seconds = 0.1;
	return out_of_reach_by <= (had_come ? Math::abs(speed) * MAX(seconds, 2 * delta) : 0);
}

// True at each arrival. The slot remembers under the key whether the body has come.
template <typename T>
bool has_just_come(const Work<T> &work, const StringName &key, double out_of_reach_by, double speed, double delta) {
	Variant &memory = work.memory()[key];
	const bool had_come = memory.booleanize();
	const bool is_there = has_come(had_come, out_of_reach_by, speed, delta);
	memory = is_there;
	return is_there && !had_come;
}

} // namespace godot
