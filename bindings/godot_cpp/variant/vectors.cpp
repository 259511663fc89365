#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector2i.hpp>
#include <godot_cpp/variant/vector3.hpp>
#include <godot_cpp/variant/vector3i.hpp>
#include <godot_cpp/variant/vector4.hpp>
#include <godot_cpp/variant/vector4i.hpp>

namespace godot {

Vector3 Vector3::normalized() const {
	const real_t squared = length_squared();
	return squared > 0 && Math::is_finite(squared) ? *this / Math::sqrt(squared) : Vector3();
}

Vector2 Vector2::rotated(real_t p_by) const {
	const real_t sine = Math::sin(p_by);
	const real_t cosine = Math::cos(p_by);
	return Vector2(x * cosine - y * sine, x * sine + y * cosine);
}

Vector2 Vector2::slerp(const Vector2 &p_to, real_t p_weight) const {
	const real_t start_squared = length_squared();
	const real_t end_squared = p_to.length_squared();
	if (start_squared == 0 || end_squared == 0) {
		return lerp(p_to, p_weight); // Zero points nowhere.
	}
	const real_t start_length = Math::sqrt(start_squared);
	const real_t length = Math::lerp(start_length, Math::sqrt(end_squared), p_weight);
	return rotated(angle_to(p_to) * p_weight) * (length / start_length);
}

Vector3 Vector3::rotated(const Vector3 &p_axis, real_t p_angle) const {
	return Basis(p_axis, p_angle).xform(*this);
}

Vector3 Vector3::slerp(const Vector3 &p_to, real_t p_weight) const {
	const real_t start_squared = length_squared();
	const real_t end_squared = p_to.length_squared();
	if (start_squared == 0 || end_squared == 0) {
		return lerp(p_to, p_weight);
	}
	Vector3 axis = cross(p_to);
	const real_t axis_squared = axis.length_squared();
	if (axis_squared == 0) {
		return lerp(p_to, p_weight); // Along one line there is no single way round.
	}
	axis /= Math::sqrt(axis_squared);
	const real_t start_length = Math::sqrt(start_squared);
	const real_t length = Math::lerp(start_length, Math::sqrt(end_squared), p_weight);
	return rotated(axis, angle_to(p_to) * p_weight) * (length / start_length);
}

real_t Vector3::signed_angle_to(const Vector3 &p_to, const Vector3 &p_axis) const {
	const Vector3 across = cross(p_to);
	const real_t angle = Math::atan2(across.length(), dot(p_to));
	return across.dot(p_axis) < 0 ? -angle : angle;
}

Vector2 Vector3::octahedron_encode() const {
	Vector3 n = *this / (Math::abs(x) + Math::abs(y) + Math::abs(z));
	Vector2 o(n.x, n.y);
	if (n.z < 0) {
		o.x = (1.0f - Math::abs(n.y)) * (n.x >= 0 ? 1.0f : -1.0f);
		o.y = (1.0f - Math::abs(n.x)) * (n.y >= 0 ? 1.0f : -1.0f);
	}
	return o * 0.5f + Vector2(0.5f, 0.5f);
}

Basis Vector3::outer(const Vector3 &p_with) const {
	Basis basis;
	basis.rows[0] = p_with * x;
	basis.rows[1] = p_with * y;
	basis.rows[2] = p_with * z;
	return basis;
}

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
