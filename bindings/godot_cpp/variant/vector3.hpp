#pragma once

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

struct Basis;
struct Vector3i;

struct Vector3 {
	static const int AXIS_COUNT = 3;

	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
	};

	union {
		struct {
			real_t x;
			real_t y;
			real_t z;
		};
		real_t coord[3] = { 0 };
	};

	constexpr Vector3() : coord{ 0, 0, 0 } {}
	constexpr Vector3(real_t p_x, real_t p_y, real_t p_z) : coord{ p_x, p_y, p_z } {}

	real_t &operator[](int p_axis) { return coord[p_axis]; }
	const real_t &operator[](int p_axis) const { return coord[p_axis]; }

	Vector3::Axis min_axis_index() const { return x < y ? (x < z ? AXIS_X : AXIS_Z) : (y < z ? AXIS_Y : AXIS_Z); }
	Vector3::Axis max_axis_index() const { return x < y ? (y < z ? AXIS_Z : AXIS_Y) : (x < z ? AXIS_Z : AXIS_X); }

	Vector3 min(const Vector3 &p_v) const { return Vector3(MIN(x, p_v.x), MIN(y, p_v.y), MIN(z, p_v.z)); }
	Vector3 minf(real_t p_s) const { return Vector3(MIN(x, p_s), MIN(y, p_s), MIN(z, p_s)); }
	Vector3 max(const Vector3 &p_v) const { return Vector3(MAX(x, p_v.x), MAX(y, p_v.y), MAX(z, p_v.z)); }
	Vector3 maxf(real_t p_s) const { return Vector3(MAX(x, p_s), MAX(y, p_s), MAX(z, p_s)); }

	real_t length() const { return Math::sqrt(length_squared()); }
	real_t length_squared() const { return x * x + y * y + z * z; }
	void normalize() { *this = normalized(); }
	Vector3 normalized() const;
	bool is_normalized() const { return Math::is_equal_approx(length_squared(), real_t(1), real_t(UNIT_EPSILON)); }
	Vector3 inverse() const { return Vector3(1.0f / x, 1.0f / y, 1.0f / z); }
	Vector3 limit_length(real_t p_len = 1.0) const;

	void zero() { *this = Vector3(); }
	Vector3 snapped(const Vector3 &p_step) const {
		return Vector3(Math::snapped(x, p_step.x), Math::snapped(y, p_step.y), Math::snapped(z, p_step.z));
	}
	Vector3 snappedf(real_t p_step) const { return snapped(Vector3(p_step, p_step, p_step)); }

	void rotate(const Vector3 &p_axis, real_t p_angle) { *this = rotated(p_axis, p_angle); }
	Vector3 rotated(const Vector3 &p_axis, real_t p_angle) const;

	Vector3 lerp(const Vector3 &p_to, real_t p_weight) const {
		return Vector3(
				Math::lerp(x, p_to.x, p_weight), Math::lerp(y, p_to.y, p_weight), Math::lerp(z, p_to.z, p_weight));
	}
	Vector3 slerp(const Vector3 &p_to, real_t p_weight) const;
	Vector3 cubic_interpolate(
			const Vector3 &p_b, const Vector3 &p_pre_a, const Vector3 &p_post_b, real_t p_weight) const;
	Vector3 cubic_interpolate_in_time(const Vector3 &p_b, const Vector3 &p_pre_a, const Vector3 &p_post_b,
			real_t p_weight, real_t p_b_t, real_t p_pre_a_t, real_t p_post_b_t) const;
	Vector3 bezier_interpolate(
			const Vector3 &p_control_1, const Vector3 &p_control_2, const Vector3 &p_end, real_t p_t) const;
	Vector3 bezier_derivative(
			const Vector3 &p_control_1, const Vector3 &p_control_2, const Vector3 &p_end, real_t p_t) const;
	Vector3 move_toward(const Vector3 &p_to, real_t p_delta) const;

	Vector2 octahedron_encode() const;

	Vector3 cross(const Vector3 &p_with) const {
		return Vector3(y * p_with.z - z * p_with.y, z * p_with.x - x * p_with.z, x * p_with.y - y * p_with.x);
	}
	real_t dot(const Vector3 &p_with) const { return x * p_with.x + y * p_with.y + z * p_with.z; }
	Basis outer(const Vector3 &p_with) const;

	Vector3 abs() const { return Vector3(Math::abs(x), Math::abs(y), Math::abs(z)); }
	Vector3 floor() const { return Vector3(Math::floor(x), Math::floor(y), Math::floor(z)); }
	Vector3 ceil() const { return Vector3(Math::ceil(x), Math::ceil(y), Math::ceil(z)); }
	Vector3 round() const { return Vector3(Math::round(x), Math::round(y), Math::round(z)); }
	Vector3 sign() const { return Vector3(SIGN(x), SIGN(y), SIGN(z)); }
	Vector3 clamp(const Vector3 &p_min, const Vector3 &p_max) const {
		return Vector3(CLAMP(x, p_min.x, p_max.x), CLAMP(y, p_min.y, p_max.y), CLAMP(z, p_min.z, p_max.z));
	}
	Vector3 clampf(real_t p_min, real_t p_max) const {
		return Vector3(CLAMP(x, p_min, p_max), CLAMP(y, p_min, p_max), CLAMP(z, p_min, p_max));
	}

	real_t distance_to(const Vector3 &p_to) const { return (p_to - *this).length(); }
	real_t distance_squared_to(const Vector3 &p_to) const { return (p_to - *this).length_squared(); }
	Vector3 posmod(real_t p_mod) const {
		return Vector3(Math::fposmod(x, p_mod), Math::fposmod(y, p_mod), Math::fposmod(z, p_mod));
	}
	Vector3 posmodv(const Vector3 &p_modv) const {
		return Vector3(Math::fposmod(x, p_modv.x), Math::fposmod(y, p_modv.y), Math::fposmod(z, p_modv.z));
	}
	Vector3 project(const Vector3 &p_to) const { return p_to * (dot(p_to) / p_to.length_squared()); }
	real_t angle_to(const Vector3 &p_to) const { return Math::atan2(cross(p_to).length(), dot(p_to)); }
	real_t signed_angle_to(const Vector3 &p_to, const Vector3 &p_axis) const;
	Vector3 direction_to(const Vector3 &p_to) const { return (p_to - *this).normalized(); }

	Vector3 slide(const Vector3 &p_normal) const { return *this - p_normal * dot(p_normal); }
	Vector3 bounce(const Vector3 &p_normal) const { return -reflect(p_normal); }
	Vector3 reflect(const Vector3 &p_normal) const { return p_normal * real_t(2) * dot(p_normal) - *this; }

	bool is_equal_approx(const Vector3 &p_v) const {
		return Math::is_equal_approx(x, p_v.x) && Math::is_equal_approx(y, p_v.y) && Math::is_equal_approx(z, p_v.z);
	}
	bool is_zero_approx() const {
		return Math::is_zero_approx(x) && Math::is_zero_approx(y) && Math::is_zero_approx(z);
	}
	bool is_finite() const { return Math::is_finite(x) && Math::is_finite(y) && Math::is_finite(z); }

	Vector3 operator+(const Vector3 &p_v) const { return Vector3(x + p_v.x, y + p_v.y, z + p_v.z); }
	Vector3 &operator+=(const Vector3 &p_v) { return *this = *this + p_v; }
	Vector3 operator-(const Vector3 &p_v) const { return Vector3(x - p_v.x, y - p_v.y, z - p_v.z); }
	Vector3 &operator-=(const Vector3 &p_v) { return *this = *this - p_v; }
	Vector3 operator*(const Vector3 &p_v) const { return Vector3(x * p_v.x, y * p_v.y, z * p_v.z); }
	Vector3 &operator*=(const Vector3 &p_v) { return *this = *this * p_v; }
	Vector3 operator*(real_t p_s) const { return Vector3(x * p_s, y * p_s, z * p_s); }
	Vector3 &operator*=(real_t p_s) { return *this = *this * p_s; }
	Vector3 operator/(const Vector3 &p_v) const { return Vector3(x / p_v.x, y / p_v.y, z / p_v.z); }
	Vector3 &operator/=(const Vector3 &p_v) { return *this = *this / p_v; }
	Vector3 operator/(real_t p_s) const { return Vector3(x / p_s, y / p_s, z / p_s); }
	Vector3 &operator/=(real_t p_s) { return *this = *this / p_s; }
	Vector3 operator-() const { return Vector3(-x, -y, -z); }

	constexpr bool operator==(const Vector3 &p_v) const { return x == p_v.x && y == p_v.y && z == p_v.z; }
	constexpr bool operator!=(const Vector3 &p_v) const { return !(*this == p_v); }
	bool operator<(const Vector3 &p_v) const { return x == p_v.x ? (y == p_v.y ? z < p_v.z : y < p_v.y) : x < p_v.x; }
	bool operator>(const Vector3 &p_v) const { return p_v < *this; }
	bool operator<=(const Vector3 &p_v) const { return x == p_v.x ? (y == p_v.y ? z <= p_v.z : y < p_v.y) : x < p_v.x; }
	bool operator>=(const Vector3 &p_v) const { return p_v <= *this; }

	operator String() const;
	operator Vector3i() const;
};

inline Vector3 operator*(real_t p_scalar, const Vector3 &p_vec) {
	return p_vec * p_scalar;
}

} // namespace godot
