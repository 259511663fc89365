/*
 * Adds cross products and rotation about an axis to the shared vector arithmetic.
 */
#pragma once

#include <godot_cpp/variant/vector2.hpp>

namespace godot {

struct Basis;
struct Vector3i;

struct Vector3 : SpatialVector<Vector3, 3> {
	using SpatialVector::SpatialVector;

	// Hides the version in RealVector. normalize() and direction_to() reach this one too, as they
	// call it on the Vector3 itself.
	Vector3 normalized() const;
	Vector3 inverse() const { return Vector3(1.0f / x, 1.0f / y, 1.0f / z); }
	void zero() { *this = Vector3(); }

	Vector3 cross(const Vector3 &p_with) const {
		return Vector3(y * p_with.z - z * p_with.y, z * p_with.x - x * p_with.z, x * p_with.y - y * p_with.x);
	}
	// Has no sign and runs from zero to half a turn.
	real_t angle_to(const Vector3 &p_to) const { return Math::atan2(cross(p_to).length(), dot(p_to)); }
	real_t signed_angle_to(const Vector3 &p_to, const Vector3 &p_axis) const;
	void rotate(const Vector3 &p_axis, real_t p_angle) { *this = rotated(p_axis, p_angle); }
	Vector3 rotated(const Vector3 &p_axis, real_t p_angle) const;

	operator String() const;
	operator Vector3i() const;
};

} // namespace godot
