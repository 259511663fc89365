/*
 * Turns, measures and converts vectors; every method leaves its operands alone and returns a new
 * value.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector2i.hpp>
#include <godot_cpp/variant/vector3.hpp>
#include <godot_cpp/variant/vector3i.hpp>
#include <godot_cpp/variant/vector4.hpp>
#include <godot_cpp/variant/vector4i.hpp>

namespace godot {

// A squared length that is zero, NaN or too large to be finite gives the zero vector instead of a
// division.
Vector3 Vector3::normalized() const {
	const real_t squared = length_squared();
	return squared > 0 && Math::is_finite(squared) ? *this / Math::sqrt(squared) : Vector3();
}

Vector2 Vector2::rotated(real_t p_by) const {
	const real_t sine = Math::sin(p_by);
	const real_t cosine = Math::cos(p_by);
	return Vector2(x * cosine - y * sine, x * sine + y * cosine);
}

Vector3 Vector3::rotated(const Vector3 &p_axis, real_t p_angle) const {
	return Basis(p_axis, p_angle).xform(*this);
}

// The cross product's length is never negative, so atan2 yields 0 to pi, and p_axis only decides
// the sign.
real_t Vector3::signed_angle_to(const Vector3 &p_to, const Vector3 &p_axis) const {
	const Vector3 across = cross(p_to);
	const real_t angle = Math::atan2(across.length(), dot(p_to));
	return across.dot(p_axis) < 0 ? -angle : angle;
}

// The casts cut toward zero rather than round down: -1.7 becomes -1.
Vector2::operator Vector2i() const {
	return Vector2i(int32_t(x), int32_t(y));
}
Vector3::operator Vector3i() const {
	return Vector3i(int32_t(x), int32_t(y), int32_t(z));
}
Vector4::operator Vector4i() const {
	return Vector4i(int32_t(x), int32_t(y), int32_t(z), int32_t(w));
}

} // namespace godot
