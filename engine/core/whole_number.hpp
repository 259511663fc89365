#pragma once

#include <cstdint>

namespace godot {

// The whole part of a number, for every number: too large or infinite gives the nearest end, "not a number" gives 0.
inline int64_t whole_number(double p_value) {
	if (p_value >= 9223372036854775808.0) {
		return INT64_MAX;
	}
	if (p_value <= -9223372036854775808.0) {
		return INT64_MIN;
	}
	return p_value == p_value ? int64_t(p_value) : 0;
}

} // namespace godot
