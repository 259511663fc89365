/*
 * Stores a quaternion as x, y, z and the scalar w, and does its arithmetic component by component.
 * The length methods all rest on dot(), and the assigning operators on their plain counterparts.
 * The default is the identity rotation, with w at 1.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

class String;

struct Quaternion {
	// Names and indices share one storage, so components[3] is w. The order x, y, z, w must stay
	// the same in both views.
	union {
		struct {
			real_t x;
			real_t y;
			real_t z;
			real_t w;
		};
		real_t components[4] = { 0, 0, 0, 1.0 };
	};

	constexpr Quaternion() : components{ 0, 0, 0, 1 } {}
	constexpr Quaternion(real_t p_x, real_t p_y, real_t p_z, real_t p_w) : components{ p_x, p_y, p_z, p_w } {}

	real_t &operator[](int p_idx) { return components[p_idx]; }
	const real_t &operator[](int p_idx) const { return components[p_idx]; }

	real_t length_squared() const { return dot(*this); }
	real_t length() const { return Math::sqrt(length_squared()); }
	void normalize() { *this = normalized(); }
	// The length must not be zero, as it is divided by. For (0, 0, 3, 4) the squared length is 25
	// and the length 5, which gives (0, 0, 0.6, 0.8).
	Quaternion normalized() const { return *this / length(); }
	// The squared length is 1 exactly when the length is, so no root is needed.
	bool is_normalized() const { return Math::is_equal_approx(length_squared(), real_t(1), real_t(UNIT_EPSILON)); }
	bool is_equal_approx(const Quaternion &p_q) const {
		return Math::is_equal_approx(x, p_q.x) && Math::is_equal_approx(y, p_q.y) && Math::is_equal_approx(z, p_q.z) &&
				Math::is_equal_approx(w, p_q.w);
	}
	bool is_finite() const {
		return Math::is_finite(x) && Math::is_finite(y) && Math::is_finite(z) && Math::is_finite(w);
	}

	// Flipping the vector part undoes a rotation only at unit length. For (0, 0, 0, 2) it returns
	// the same value, while the true inverse has w at 0.5.
	Quaternion inverse() const { return Quaternion(-x, -y, -z, w); }
	real_t dot(const Quaternion &p_q) const { return x * p_q.x + y * p_q.y + z * p_q.z + w * p_q.w; }

	void operator+=(const Quaternion &p_q) { *this = *this + p_q; }
	void operator-=(const Quaternion &p_q) { *this = *this - p_q; }
	void operator*=(real_t p_s) { *this = *this * p_s; }
	void operator/=(real_t p_s) { *this = *this / p_s; }
	Quaternion operator+(const Quaternion &p_q) const { return Quaternion(x + p_q.x, y + p_q.y, z + p_q.z, w + p_q.w); }
	Quaternion operator-(const Quaternion &p_q) const { return Quaternion(x - p_q.x, y - p_q.y, z - p_q.z, w - p_q.w); }
	Quaternion operator-() const { return Quaternion(-x, -y, -z, -w); }
	Quaternion operator*(real_t p_s) const { return Quaternion(x * p_s, y * p_s, z * p_s, w * p_s); }
	Quaternion operator/(real_t p_s) const { return *this * (1.0f / p_s); }

	// Compares the numbers exactly. A quaternion and its negation turn things the same way but
	// count as different here.
	bool operator==(const Quaternion &p_q) const { return x == p_q.x && y == p_q.y && z == p_q.z && w == p_q.w; }
	bool operator!=(const Quaternion &p_q) const { return !(*this == p_q); }

	operator String() const;
};

inline Quaternion operator*(real_t p_real, const Quaternion &p_quaternion) {
	return p_quaternion * p_real;
}

} // namespace godot
