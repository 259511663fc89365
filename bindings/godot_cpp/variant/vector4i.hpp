#pragma once

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/vector4.hpp>

namespace godot {

struct Vector4i {
	static const int AXIS_COUNT = 4;

	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
		AXIS_W,
	};

	union {
		struct {
			int32_t x;
			int32_t y;
			int32_t z;
			int32_t w;
		};
		int32_t coord[4] = { 0 };
	};

	constexpr Vector4i() : coord{ 0, 0, 0, 0 } {}
	constexpr Vector4i(int32_t p_x, int32_t p_y, int32_t p_z, int32_t p_w) : coord{ p_x, p_y, p_z, p_w } {}

	int32_t &operator[](int p_axis) { return coord[p_axis]; }
	const int32_t &operator[](int p_axis) const { return coord[p_axis]; }

	Vector4i::Axis min_axis_index() const;
	Vector4i::Axis max_axis_index() const;

	Vector4i min(const Vector4i &p_v) const {
		return Vector4i(MIN(x, p_v.x), MIN(y, p_v.y), MIN(z, p_v.z), MIN(w, p_v.w));
	}
	Vector4i mini(int32_t p_s) const { return min(Vector4i(p_s, p_s, p_s, p_s)); }
	Vector4i max(const Vector4i &p_v) const {
		return Vector4i(MAX(x, p_v.x), MAX(y, p_v.y), MAX(z, p_v.z), MAX(w, p_v.w));
	}
	Vector4i maxi(int32_t p_s) const { return max(Vector4i(p_s, p_s, p_s, p_s)); }

	int64_t length_squared() const { return x * int64_t(x) + y * int64_t(y) + z * int64_t(z) + w * int64_t(w); }
	double length() const { return Math::sqrt(double(length_squared())); }
	double distance_to(const Vector4i &p_to) const { return (p_to - *this).length(); }
	int64_t distance_squared_to(const Vector4i &p_to) const { return (p_to - *this).length_squared(); }

	Vector4i abs() const { return Vector4i(ABS(x), ABS(y), ABS(z), ABS(w)); }
	Vector4i sign() const { return Vector4i(SIGN(x), SIGN(y), SIGN(z), SIGN(w)); }
	Vector4i clamp(const Vector4i &p_min, const Vector4i &p_max) const {
		return Vector4i(CLAMP(x, p_min.x, p_max.x), CLAMP(y, p_min.y, p_max.y), CLAMP(z, p_min.z, p_max.z),
				CLAMP(w, p_min.w, p_max.w));
	}
	Vector4i clampi(int32_t p_min, int32_t p_max) const {
		return clamp(Vector4i(p_min, p_min, p_min, p_min), Vector4i(p_max, p_max, p_max, p_max));
	}
	Vector4i snapped(const Vector4i &p_step) const {
		return Vector4i(Math::snapped(x, p_step.x), Math::snapped(y, p_step.y), Math::snapped(z, p_step.z),
				Math::snapped(w, p_step.w));
	}
	Vector4i snappedi(int32_t p_step) const { return snapped(Vector4i(p_step, p_step, p_step, p_step)); }

	Vector4i operator+(const Vector4i &p_v) const { return Vector4i(x + p_v.x, y + p_v.y, z + p_v.z, w + p_v.w); }
	Vector4i operator-(const Vector4i &p_v) const { return Vector4i(x - p_v.x, y - p_v.y, z - p_v.z, w - p_v.w); }
	Vector4i operator*(const Vector4i &p_v) const { return Vector4i(x * p_v.x, y * p_v.y, z * p_v.z, w * p_v.w); }
	Vector4i operator*(int32_t p_s) const { return Vector4i(x * p_s, y * p_s, z * p_s, w * p_s); }
	Vector4i operator/(const Vector4i &p_v) const { return Vector4i(x / p_v.x, y / p_v.y, z / p_v.z, w / p_v.w); }
	Vector4i operator/(int32_t p_s) const { return Vector4i(x / p_s, y / p_s, z / p_s, w / p_s); }
	Vector4i operator%(const Vector4i &p_v) const { return Vector4i(x % p_v.x, y % p_v.y, z % p_v.z, w % p_v.w); }
	Vector4i operator%(int32_t p_s) const { return Vector4i(x % p_s, y % p_s, z % p_s, w % p_s); }
	Vector4i operator-() const { return Vector4i(-x, -y, -z, -w); }

	constexpr bool operator==(const Vector4i &p_v) const {
		return x == p_v.x && y == p_v.y && z == p_v.z && w == p_v.w;
	}
	constexpr bool operator!=(const Vector4i &p_v) const { return !(*this == p_v); }
	bool operator<(const Vector4i &p_v) const;
	bool operator>(const Vector4i &p_v) const { return p_v < *this; }
	bool operator<=(const Vector4i &p_v) const { return !(p_v < *this); }
	bool operator>=(const Vector4i &p_v) const { return !(*this < p_v); }

	operator String() const;
	operator Vector4() const { return Vector4(x, y, z, w); }
};

inline Vector4i operator*(int32_t p_scalar, const Vector4i &p_vector) {
	return p_vector * p_scalar;
}

} // namespace godot
