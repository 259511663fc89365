#pragma once

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

struct Vector3i {
	static const int AXIS_COUNT = 3;

	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
	};

	union {
		struct {
			int32_t x;
			int32_t y;
			int32_t z;
		};
		int32_t coord[3] = { 0 };
	};

	constexpr Vector3i() : coord{ 0, 0, 0 } {}
	constexpr Vector3i(int32_t p_x, int32_t p_y, int32_t p_z) : coord{ p_x, p_y, p_z } {}

	int32_t &operator[](int p_axis) { return coord[p_axis]; }
	const int32_t &operator[](int p_axis) const { return coord[p_axis]; }

	Vector3i::Axis min_axis_index() const { return x < y ? (x < z ? AXIS_X : AXIS_Z) : (y < z ? AXIS_Y : AXIS_Z); }
	Vector3i::Axis max_axis_index() const { return x < y ? (y < z ? AXIS_Z : AXIS_Y) : (x < z ? AXIS_Z : AXIS_X); }

	Vector3i min(const Vector3i &p_v) const { return Vector3i(MIN(x, p_v.x), MIN(y, p_v.y), MIN(z, p_v.z)); }
	Vector3i mini(int32_t p_s) const { return Vector3i(MIN(x, p_s), MIN(y, p_s), MIN(z, p_s)); }
	Vector3i max(const Vector3i &p_v) const { return Vector3i(MAX(x, p_v.x), MAX(y, p_v.y), MAX(z, p_v.z)); }
	Vector3i maxi(int32_t p_s) const { return Vector3i(MAX(x, p_s), MAX(y, p_s), MAX(z, p_s)); }

	int64_t length_squared() const { return x * int64_t(x) + y * int64_t(y) + z * int64_t(z); }
	double length() const { return Math::sqrt(double(length_squared())); }
	double distance_to(const Vector3i &p_to) const { return (p_to - *this).length(); }
	int64_t distance_squared_to(const Vector3i &p_to) const { return (p_to - *this).length_squared(); }

	Vector3i abs() const { return Vector3i(ABS(x), ABS(y), ABS(z)); }
	Vector3i sign() const { return Vector3i(SIGN(x), SIGN(y), SIGN(z)); }
	Vector3i clamp(const Vector3i &p_min, const Vector3i &p_max) const {
		return Vector3i(CLAMP(x, p_min.x, p_max.x), CLAMP(y, p_min.y, p_max.y), CLAMP(z, p_min.z, p_max.z));
	}
	Vector3i clampi(int32_t p_min, int32_t p_max) const {
		return Vector3i(CLAMP(x, p_min, p_max), CLAMP(y, p_min, p_max), CLAMP(z, p_min, p_max));
	}
	Vector3i snapped(const Vector3i &p_step) const {
		return Vector3i(Math::snapped(x, p_step.x), Math::snapped(y, p_step.y), Math::snapped(z, p_step.z));
	}
	Vector3i snappedi(int32_t p_step) const { return snapped(Vector3i(p_step, p_step, p_step)); }

	Vector3i operator+(const Vector3i &p_v) const { return Vector3i(x + p_v.x, y + p_v.y, z + p_v.z); }
	Vector3i &operator+=(const Vector3i &p_v) { return *this = *this + p_v; }
	Vector3i operator-(const Vector3i &p_v) const { return Vector3i(x - p_v.x, y - p_v.y, z - p_v.z); }
	Vector3i &operator-=(const Vector3i &p_v) { return *this = *this - p_v; }
	Vector3i operator*(const Vector3i &p_v) const { return Vector3i(x * p_v.x, y * p_v.y, z * p_v.z); }
	Vector3i operator*(int32_t p_s) const { return Vector3i(x * p_s, y * p_s, z * p_s); }
	Vector3i &operator*=(int32_t p_s) { return *this = *this * p_s; }
	Vector3i operator/(const Vector3i &p_v) const { return Vector3i(x / p_v.x, y / p_v.y, z / p_v.z); }
	Vector3i operator/(int32_t p_s) const { return Vector3i(x / p_s, y / p_s, z / p_s); }
	Vector3i &operator/=(int32_t p_s) { return *this = *this / p_s; }
	Vector3i operator%(const Vector3i &p_v) const { return Vector3i(x % p_v.x, y % p_v.y, z % p_v.z); }
	Vector3i operator%(int32_t p_s) const { return Vector3i(x % p_s, y % p_s, z % p_s); }
	Vector3i &operator%=(int32_t p_s) { return *this = *this % p_s; }
	Vector3i operator-() const { return Vector3i(-x, -y, -z); }

	constexpr bool operator==(const Vector3i &p_v) const { return x == p_v.x && y == p_v.y && z == p_v.z; }
	constexpr bool operator!=(const Vector3i &p_v) const { return !(*this == p_v); }
	bool operator<(const Vector3i &p_v) const { return x == p_v.x ? (y == p_v.y ? z < p_v.z : y < p_v.y) : x < p_v.x; }
	bool operator>(const Vector3i &p_v) const { return p_v < *this; }
	bool operator<=(const Vector3i &p_v) const { return !(p_v < *this); }
	bool operator>=(const Vector3i &p_v) const { return !(*this < p_v); }

	operator String() const;
	operator Vector3() const { return Vector3(x, y, z); }
};

inline Vector3i operator*(int32_t p_scalar, const Vector3i &p_vector) {
	return p_vector * p_scalar;
}
inline Vector3 operator*(float p_scalar, const Vector3i &p_vector) {
	return Vector3(p_vector) * p_scalar;
}
inline Vector3 operator*(double p_scalar, const Vector3i &p_vector) {
	return Vector3(p_vector) * real_t(p_scalar);
}

} // namespace godot
