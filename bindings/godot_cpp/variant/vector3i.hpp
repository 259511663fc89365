/*
 * Three whole numbers, with scaling by a real number on the left.
 */
#pragma once

#include <godot_cpp/variant/vector3.hpp>

namespace godot {

struct Vector3i : WholeVector<Vector3i, 3> {
	using WholeVector::WholeVector;

	operator String() const;
	operator Vector3() const { return Vector3(x, y, z); }
};

// Converts the vector first, so 0.5 * (3, 0, 0) gives (1.5, 0, 0).
inline Vector3 operator*(float p_scalar, const Vector3i &p_vector) {
	return Vector3(p_vector) * p_scalar;
}
inline Vector3 operator*(double p_scalar, const Vector3i &p_vector) {
	return Vector3(p_vector) * real_t(p_scalar);
}

} // namespace godot
