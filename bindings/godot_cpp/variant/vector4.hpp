#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

class String;
struct Vector4i;

struct Vector4 {
	static const int AXIS_COUNT = 4;

	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
		AXIS_W,
	};

	union {
		struct {
			real_t x;
			real_t y;
			real_t z;
			real_t w;
		};
		real_t coord[4] = { 0 };
	};

	constexpr Vector4() : coord{ 0, 0, 0, 0 } {}
	constexpr Vector4(real_t p_x, real_t p_y, real_t p_z, real_t p_w) : coord{ p_x, p_y, p_z, p_w } {}

	real_t &operator[](int p_axis) { return coord[p_axis]; }
	const real_t &operator[](int p_axis) const { return coord[p_axis]; }

	Vector4::Axis min_axis_index() const;
	Vector4::Axis max_axis_index() const;

	Vector4 min(const Vector4 &p_v) const {
		return Vector4(MIN(x, p_v.x), MIN(y, p_v.y), MIN(z, p_v.z), MIN(w, p_v.w));
	}
	Vector4 minf(real_t p_s) const { return min(Vector4(p_s, p_s, p_s, p_s)); }
	Vector4 max(const Vector4 &p_v) const {
		return Vector4(MAX(x, p_v.x), MAX(y, p_v.y), MAX(z, p_v.z), MAX(w, p_v.w));
	}
	Vector4 maxf(real_t p_s) const { return max(Vector4(p_s, p_s, p_s, p_s)); }

	real_t length_squared() const { return x * x + y * y + z * z + w * w; }
	real_t length() const { return Math::sqrt(length_squared()); }
	void normalize() { *this = normalized(); }
	Vector4 normalized() const;
	bool is_normalized() const { return Math::is_equal_approx(length_squared(), real_t(1), real_t(UNIT_EPSILON)); }

	real_t distance_to(const Vector4 &p_to) const { return (p_to - *this).length(); }
	real_t distance_squared_to(const Vector4 &p_to) const { return (p_to - *this).length_squared(); }
	Vector4 direction_to(const Vector4 &p_to) const { return (p_to - *this).normalized(); }

	Vector4 abs() const { return Vector4(Math::abs(x), Math::abs(y), Math::abs(z), Math::abs(w)); }
	Vector4 sign() const { return Vector4(SIGN(x), SIGN(y), SIGN(z), SIGN(w)); }
	Vector4 floor() const { return Vector4(Math::floor(x), Math::floor(y), Math::floor(z), Math::floor(w)); }
	Vector4 ceil() const { return Vector4(Math::ceil(x), Math::ceil(y), Math::ceil(z), Math::ceil(w)); }
	Vector4 round() const { return Vector4(Math::round(x), Math::round(y), Math::round(z), Math::round(w)); }
	Vector4 lerp(const Vector4 &p_to, real_t p_weight) const { return *this + (p_to - *this) * p_weight; }
	Vector4 cubic_interpolate(
			const Vector4 &p_b, const Vector4 &p_pre_a, const Vector4 &p_post_b, real_t p_weight) const;
	Vector4 cubic_interpolate_in_time(const Vector4 &p_b, const Vector4 &p_pre_a, const Vector4 &p_post_b,
			real_t p_weight, real_t p_b_t, real_t p_pre_a_t, real_t p_post_b_t) const;

	Vector4 posmod(real_t p_mod) const { return posmodv(Vector4(p_mod, p_mod, p_mod, p_mod)); }
	Vector4 posmodv(const Vector4 &p_modv) const {
		return Vector4(Math::fposmod(x, p_modv.x), Math::fposmod(y, p_modv.y), Math::fposmod(z, p_modv.z),
				Math::fposmod(w, p_modv.w));
	}
	Vector4 snapped(const Vector4 &p_step) const {
		return Vector4(Math::snapped(x, p_step.x), Math::snapped(y, p_step.y), Math::snapped(z, p_step.z),
				Math::snapped(w, p_step.w));
	}
	Vector4 snappedf(real_t p_step) const { return snapped(Vector4(p_step, p_step, p_step, p_step)); }
	Vector4 clamp(const Vector4 &p_min, const Vector4 &p_max) const {
		return Vector4(CLAMP(x, p_min.x, p_max.x), CLAMP(y, p_min.y, p_max.y), CLAMP(z, p_min.z, p_max.z),
				CLAMP(w, p_min.w, p_max.w));
	}
	Vector4 clampf(real_t p_min, real_t p_max) const {
		return clamp(Vector4(p_min, p_min, p_min, p_min), Vector4(p_max, p_max, p_max, p_max));
	}

	Vector4 inverse() const { return Vector4(1.0f / x, 1.0f / y, 1.0f / z, 1.0f / w); }
	real_t dot(const Vector4 &p_v) const { return x * p_v.x + y * p_v.y + z * p_v.z + w * p_v.w; }

	bool is_equal_approx(const Vector4 &p_v) const {
		return Math::is_equal_approx(x, p_v.x) && Math::is_equal_approx(y, p_v.y) && Math::is_equal_approx(z, p_v.z) &&
				Math::is_equal_approx(w, p_v.w);
	}
	bool is_zero_approx() const {
		return Math::is_zero_approx(x) && Math::is_zero_approx(y) && Math::is_zero_approx(z) && Math::is_zero_approx(w);
	}
	bool is_finite() const {
		return Math::is_finite(x) && Math::is_finite(y) && Math::is_finite(z) && Math::is_finite(w);
	}

	Vector4 operator+(const Vector4 &p_v) const { return Vector4(x + p_v.x, y + p_v.y, z + p_v.z, w + p_v.w); }
	void operator+=(const Vector4 &p_v) { *this = *this + p_v; }
	Vector4 operator-(const Vector4 &p_v) const { return Vector4(x - p_v.x, y - p_v.y, z - p_v.z, w - p_v.w); }
	void operator-=(const Vector4 &p_v) { *this = *this - p_v; }
	Vector4 operator*(const Vector4 &p_v) const { return Vector4(x * p_v.x, y * p_v.y, z * p_v.z, w * p_v.w); }
	Vector4 operator*(real_t p_s) const { return Vector4(x * p_s, y * p_s, z * p_s, w * p_s); }
	void operator*=(real_t p_s) { *this = *this * p_s; }
	Vector4 operator/(const Vector4 &p_v) const { return Vector4(x / p_v.x, y / p_v.y, z / p_v.z, w / p_v.w); }
	Vector4 operator/(real_t p_s) const { return Vector4(x / p_s, y / p_s, z / p_s, w / p_s); }
	void operator/=(real_t p_s) { *this = *this / p_s; }
	Vector4 operator-() const { return Vector4(-x, -y, -z, -w); }

	constexpr bool operator==(const Vector4 &p_v) const { return x == p_v.x && y == p_v.y && z == p_v.z && w == p_v.w; }
	constexpr bool operator!=(const Vector4 &p_v) const { return !(*this == p_v); }
	bool operator<(const Vector4 &p_v) const;
	bool operator>(const Vector4 &p_v) const { return p_v < *this; }
	bool operator<=(const Vector4 &p_v) const { return *this == p_v || *this < p_v; }
	bool operator>=(const Vector4 &p_v) const { return p_v <= *this; }

	operator String() const;
	operator Vector4i() const;
};

inline Vector4 operator*(real_t p_scalar, const Vector4 &p_vec) {
	return p_vec * p_scalar;
}

} // namespace godot
