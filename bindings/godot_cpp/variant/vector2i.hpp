#pragma once

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

struct Vector2i {
	static const int AXIS_COUNT = 2;

	enum Axis {
		AXIS_X,
		AXIS_Y,
	};

	union {
		struct {
			union {
				int32_t x;
				int32_t width;
			};
			union {
				int32_t y;
				int32_t height;
			};
		};
		int32_t coord[2] = { 0 };
	};

	constexpr Vector2i() : coord{ 0, 0 } {}
	constexpr Vector2i(int32_t p_x, int32_t p_y) : coord{ p_x, p_y } {}

	int32_t &operator[](int p_axis) { return coord[p_axis]; }
	const int32_t &operator[](int p_axis) const { return coord[p_axis]; }

	Vector2i::Axis min_axis_index() const { return x < y ? AXIS_X : AXIS_Y; }
	Vector2i::Axis max_axis_index() const { return x < y ? AXIS_Y : AXIS_X; }

	Vector2i min(const Vector2i &p_v) const { return Vector2i(MIN(x, p_v.x), MIN(y, p_v.y)); }
	Vector2i mini(int32_t p_scalar) const { return Vector2i(MIN(x, p_scalar), MIN(y, p_scalar)); }
	Vector2i max(const Vector2i &p_v) const { return Vector2i(MAX(x, p_v.x), MAX(y, p_v.y)); }
	Vector2i maxi(int32_t p_scalar) const { return Vector2i(MAX(x, p_scalar), MAX(y, p_scalar)); }

	double distance_to(const Vector2i &p_to) const { return (p_to - *this).length(); }
	int64_t distance_squared_to(const Vector2i &p_to) const { return (p_to - *this).length_squared(); }
	int64_t length_squared() const { return x * int64_t(x) + y * int64_t(y); }
	double length() const { return Math::sqrt(double(length_squared())); }

	Vector2i operator+(const Vector2i &p_v) const { return Vector2i(x + p_v.x, y + p_v.y); }
	void operator+=(const Vector2i &p_v) { *this = *this + p_v; }
	Vector2i operator-(const Vector2i &p_v) const { return Vector2i(x - p_v.x, y - p_v.y); }
	void operator-=(const Vector2i &p_v) { *this = *this - p_v; }
	Vector2i operator*(const Vector2i &p_v) const { return Vector2i(x * p_v.x, y * p_v.y); }
	Vector2i operator*(int32_t p_s) const { return Vector2i(x * p_s, y * p_s); }
	void operator*=(int32_t p_s) { *this = *this * p_s; }
	Vector2i operator/(const Vector2i &p_v) const { return Vector2i(x / p_v.x, y / p_v.y); }
	Vector2i operator/(int32_t p_s) const { return Vector2i(x / p_s, y / p_s); }
	void operator/=(int32_t p_s) { *this = *this / p_s; }
	Vector2i operator%(const Vector2i &p_v) const { return Vector2i(x % p_v.x, y % p_v.y); }
	Vector2i operator%(int32_t p_s) const { return Vector2i(x % p_s, y % p_s); }
	void operator%=(int32_t p_s) { *this = *this % p_s; }
	Vector2i operator-() const { return Vector2i(-x, -y); }

	constexpr bool operator==(const Vector2i &p_v) const { return x == p_v.x && y == p_v.y; }
	constexpr bool operator!=(const Vector2i &p_v) const { return x != p_v.x || y != p_v.y; }
	bool operator<(const Vector2i &p_v) const { return x == p_v.x ? y < p_v.y : x < p_v.x; }
	bool operator>(const Vector2i &p_v) const { return p_v < *this; }
	bool operator<=(const Vector2i &p_v) const { return x == p_v.x ? y <= p_v.y : x < p_v.x; }
	bool operator>=(const Vector2i &p_v) const { return p_v <= *this; }

	real_t aspect() const { return width / real_t(height); }
	Vector2i sign() const { return Vector2i(SIGN(x), SIGN(y)); }
	Vector2i abs() const { return Vector2i(ABS(x), ABS(y)); }
	Vector2i clamp(const Vector2i &p_min, const Vector2i &p_max) const {
		return Vector2i(CLAMP(x, p_min.x, p_max.x), CLAMP(y, p_min.y, p_max.y));
	}
	Vector2i clampi(int32_t p_min, int32_t p_max) const {
		return Vector2i(CLAMP(x, p_min, p_max), CLAMP(y, p_min, p_max));
	}
	Vector2i snapped(const Vector2i &p_step) const {
		return Vector2i(Math::snapped(x, p_step.x), Math::snapped(y, p_step.y));
	}
	Vector2i snappedi(int32_t p_step) const { return snapped(Vector2i(p_step, p_step)); }

	operator String() const;
	operator Vector2() const { return Vector2(x, y); }
};

inline Vector2i operator*(int32_t p_scalar, const Vector2i &p_vector) {
	return p_vector * p_scalar;
}
inline Vector2 operator*(float p_scalar, const Vector2i &p_vector) {
	return Vector2(p_vector) * p_scalar;
}
inline Vector2 operator*(double p_scalar, const Vector2i &p_vector) {
	return Vector2(p_vector) * real_t(p_scalar);
}

typedef Vector2i Size2i;
typedef Vector2i Point2i;

} // namespace godot
