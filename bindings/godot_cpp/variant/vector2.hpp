#pragma once

#include <godot_cpp/core/math.hpp>

#include <functional>

namespace godot {

class String;
struct Vector2i;

struct Vector2 {
	static const int AXIS_COUNT = 2;

	enum Axis {
		AXIS_X,
		AXIS_Y,
	};

	union {
		struct {
			union {
				real_t x;
				real_t width;
			};
			union {
				real_t y;
				real_t height;
			};
		};
		real_t coord[2] = { 0 };
	};

	constexpr Vector2() : coord{ 0, 0 } {}
	constexpr Vector2(real_t p_x, real_t p_y) : coord{ p_x, p_y } {}

	real_t &operator[](int p_axis) { return coord[p_axis]; }
	const real_t &operator[](int p_axis) const { return coord[p_axis]; }

	Vector2::Axis min_axis_index() const { return x < y ? AXIS_X : AXIS_Y; }
	Vector2::Axis max_axis_index() const { return x < y ? AXIS_Y : AXIS_X; }

	void normalize() { *this = normalized(); }
	Vector2 normalized() const;
	bool is_normalized() const { return Math::is_equal_approx(length_squared(), real_t(1), real_t(UNIT_EPSILON)); }

	real_t length() const { return Math::sqrt(x * x + y * y); }
	real_t length_squared() const { return x * x + y * y; }
	Vector2 limit_length(real_t p_len = 1.0) const;

	Vector2 min(const Vector2 &p_vector2) const { return Vector2(MIN(x, p_vector2.x), MIN(y, p_vector2.y)); }
	Vector2 minf(real_t p_scalar) const { return Vector2(MIN(x, p_scalar), MIN(y, p_scalar)); }
	Vector2 max(const Vector2 &p_vector2) const { return Vector2(MAX(x, p_vector2.x), MAX(y, p_vector2.y)); }
	Vector2 maxf(real_t p_scalar) const { return Vector2(MAX(x, p_scalar), MAX(y, p_scalar)); }

	real_t distance_to(const Vector2 &p_vector2) const { return (p_vector2 - *this).length(); }
	real_t distance_squared_to(const Vector2 &p_vector2) const { return (p_vector2 - *this).length_squared(); }
	real_t angle_to(const Vector2 &p_vector2) const { return Math::atan2(cross(p_vector2), dot(p_vector2)); }
	real_t angle_to_point(const Vector2 &p_vector2) const { return (p_vector2 - *this).angle(); }
	Vector2 direction_to(const Vector2 &p_to) const { return (p_to - *this).normalized(); }

	real_t dot(const Vector2 &p_other) const { return x * p_other.x + y * p_other.y; }
	real_t cross(const Vector2 &p_other) const { return x * p_other.y - y * p_other.x; }
	Vector2 posmod(real_t p_mod) const { return Vector2(Math::fposmod(x, p_mod), Math::fposmod(y, p_mod)); }
	Vector2 posmodv(const Vector2 &p_modv) const {
		return Vector2(Math::fposmod(x, p_modv.x), Math::fposmod(y, p_modv.y));
	}
	Vector2 project(const Vector2 &p_to) const { return p_to * (dot(p_to) / p_to.length_squared()); }

	Vector2 lerp(const Vector2 &p_to, real_t p_weight) const {
		return Vector2(Math::lerp(x, p_to.x, p_weight), Math::lerp(y, p_to.y, p_weight));
	}
	Vector2 slerp(const Vector2 &p_to, real_t p_weight) const;
	Vector2 cubic_interpolate(
			const Vector2 &p_b, const Vector2 &p_pre_a, const Vector2 &p_post_b, real_t p_weight) const;
	Vector2 cubic_interpolate_in_time(const Vector2 &p_b, const Vector2 &p_pre_a, const Vector2 &p_post_b,
			real_t p_weight, real_t p_b_t, real_t p_pre_a_t, real_t p_post_b_t) const;
	Vector2 bezier_interpolate(
			const Vector2 &p_control_1, const Vector2 &p_control_2, const Vector2 &p_end, real_t p_t) const;
	Vector2 bezier_derivative(
			const Vector2 &p_control_1, const Vector2 &p_control_2, const Vector2 &p_end, real_t p_t) const;
	Vector2 move_toward(const Vector2 &p_to, real_t p_delta) const;

	Vector2 slide(const Vector2 &p_normal) const { return *this - p_normal * dot(p_normal); }
	Vector2 bounce(const Vector2 &p_normal) const { return -reflect(p_normal); }
	Vector2 reflect(const Vector2 &p_normal) const { return p_normal * real_t(2) * dot(p_normal) - *this; }

	bool is_equal_approx(const Vector2 &p_v) const {
		return Math::is_equal_approx(x, p_v.x) && Math::is_equal_approx(y, p_v.y);
	}
	bool is_zero_approx() const { return Math::is_zero_approx(x) && Math::is_zero_approx(y); }
	bool is_finite() const { return Math::is_finite(x) && Math::is_finite(y); }

	Vector2 operator+(const Vector2 &p_v) const { return Vector2(x + p_v.x, y + p_v.y); }
	void operator+=(const Vector2 &p_v) { *this = *this + p_v; }
	Vector2 operator-(const Vector2 &p_v) const { return Vector2(x - p_v.x, y - p_v.y); }
	void operator-=(const Vector2 &p_v) { *this = *this - p_v; }
	Vector2 operator*(const Vector2 &p_v) const { return Vector2(x * p_v.x, y * p_v.y); }
	Vector2 operator*(real_t p_s) const { return Vector2(x * p_s, y * p_s); }
	void operator*=(real_t p_s) { *this = *this * p_s; }
	void operator*=(const Vector2 &p_v) { *this = *this * p_v; }
	Vector2 operator/(const Vector2 &p_v) const { return Vector2(x / p_v.x, y / p_v.y); }
	Vector2 operator/(real_t p_s) const { return Vector2(x / p_s, y / p_s); }
	void operator/=(real_t p_s) { *this = *this / p_s; }
	void operator/=(const Vector2 &p_v) { *this = *this / p_v; }
	Vector2 operator-() const { return Vector2(-x, -y); }

	constexpr bool operator==(const Vector2 &p_v) const { return x == p_v.x && y == p_v.y; }
	constexpr bool operator!=(const Vector2 &p_v) const { return x != p_v.x || y != p_v.y; }
	bool operator<(const Vector2 &p_v) const { return x == p_v.x ? y < p_v.y : x < p_v.x; }
	bool operator>(const Vector2 &p_v) const { return p_v < *this; }
	bool operator<=(const Vector2 &p_v) const { return x == p_v.x ? y <= p_v.y : x < p_v.x; }
	bool operator>=(const Vector2 &p_v) const { return p_v <= *this; }

	real_t angle() const { return Math::atan2(y, x); }
	static Vector2 from_angle(real_t p_angle) { return Vector2(Math::cos(p_angle), Math::sin(p_angle)); }

	Vector2 abs() const { return Vector2(Math::abs(x), Math::abs(y)); }
	Vector2 rotated(real_t p_by) const;
	Vector2 orthogonal() const { return Vector2(y, -x); }

	Vector2 sign() const { return Vector2(SIGN(x), SIGN(y)); }
	Vector2 floor() const { return Vector2(Math::floor(x), Math::floor(y)); }
	Vector2 ceil() const { return Vector2(Math::ceil(x), Math::ceil(y)); }
	Vector2 round() const { return Vector2(Math::round(x), Math::round(y)); }
	Vector2 snapped(const Vector2 &p_by) const { return Vector2(Math::snapped(x, p_by.x), Math::snapped(y, p_by.y)); }
	Vector2 snappedf(real_t p_by) const { return snapped(Vector2(p_by, p_by)); }
	Vector2 clamp(const Vector2 &p_min, const Vector2 &p_max) const {
		return Vector2(CLAMP(x, p_min.x, p_max.x), CLAMP(y, p_min.y, p_max.y));
	}
	Vector2 clampf(real_t p_min, real_t p_max) const { return Vector2(CLAMP(x, p_min, p_max), CLAMP(y, p_min, p_max)); }
	real_t aspect() const { return width / height; }

	operator String() const;
	operator Vector2i() const;
};

inline Vector2 operator*(real_t p_scalar, const Vector2 &p_vec) {
	return p_vec * p_scalar;
}

typedef Vector2 Size2;
typedef Vector2 Point2;

} // namespace godot
