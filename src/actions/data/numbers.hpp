#pragma once

#include "base/values.hpp"

#include <godot_cpp/core/math.hpp>

#include <cmath>

namespace godot {

// An int when it is one but for its last digits.
inline Variant whole_if_it_is(double number) {
	const int64_t whole = to_whole(number);
	return std::abs(number - double(whole)) < CMP_EPSILON ? Variant(whole) : Variant(number);
}

// For easing by `amount` a second: what is left of the gap shrinks by the same share each second, whatever the frames.
inline double share_after(double amount, double seconds) {
	return Math::is_equal_approx(seconds, 1.0) ? amount : amount < 0 ? 0 : 1 - std::pow(1 - MIN(amount, 1.0), seconds);
}

} // namespace godot
