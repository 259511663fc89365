#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

// A variable may hold a broken number, and a node that is given one is nowhere from then on.

inline double finite_or_zero(double number) {
	return Math::is_finite(real_t(number)) ? number : 0.0;
}

// Of length 1, or zero for what points nowhere.
template <typename Vector>
Vector unit_along(const Vector &vector) {
	return vector.is_finite() ? vector.normalized() : Vector();
}

} // namespace godot
