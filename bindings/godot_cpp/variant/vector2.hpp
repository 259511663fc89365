/*
 * Adds to the shared vector arithmetic what makes sense only in a plane, above all angles, in
 * radians.
 */
#pragma once

#include <godot_cpp/variant/vector_base.hpp>

#include <functional>

namespace godot {

class String;
struct Vector2i;

struct Vector2 : SpatialVector<Vector2, 2> {
	using SpatialVector::SpatialVector;

	real_t cross(const Vector2 &p_other) const { return x * p_other.y - y * p_other.x; }
	real_t angle() const { return Math::atan2(y, x); }
	// The sign tells the direction: from (1, 0) to (0, 1) the cross product is 1 and the dot
	// product 0, which gives a quarter turn.
	real_t angle_to(const Vector2 &p_vector2) const { return Math::atan2(cross(p_vector2), dot(p_vector2)); }
	real_t angle_to_point(const Vector2 &p_vector2) const { return (p_vector2 - *this).angle(); }
	static Vector2 from_angle(real_t p_angle) { return Vector2(Math::cos(p_angle), Math::sin(p_angle)); }
	Vector2 rotated(real_t p_by) const;
	Vector2 orthogonal() const { return Vector2(y, -x); }
	// The height must not be zero.
	real_t aspect() const { return width / height; }

	operator String() const;
	operator Vector2i() const;
};

typedef Vector2 Size2;
typedef Vector2 Point2;

} // namespace godot
