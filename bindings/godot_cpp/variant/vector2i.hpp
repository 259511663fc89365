/*
 * A pair of whole numbers, which turns into a Vector2 where fractions are needed.
 */
#pragma once

#include <godot_cpp/variant/vector2.hpp>

namespace godot {

struct Vector2i : WholeVector<Vector2i, 2> {
	using WholeVector::WholeVector;

	// The cast keeps the fraction: 3 by 2 gives 1.5, not 1.
	real_t aspect() const { return width / real_t(height); }

	operator String() const;
	operator Vector2() const { return Vector2(x, y); }
};

inline Vector2 operator*(float p_scalar, const Vector2i &p_vector) {
	return Vector2(p_vector) * p_scalar;
}
inline Vector2 operator*(double p_scalar, const Vector2i &p_vector) {
	return Vector2(p_vector) * real_t(p_scalar);
}

typedef Vector2i Size2i;
typedef Vector2i Point2i;

} // namespace godot
