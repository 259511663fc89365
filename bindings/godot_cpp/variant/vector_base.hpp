/*
 * Builds the vector types in layers, so that each operation is written once for all sizes. Axes
 * stores the numbers, VectorBase works on them axis by axis, and RealVector and WholeVector add
 * what suits fractions or integers. SpatialVector adds geometry for two and three axes. Each layer
 * is told the final type V and returns it, so results keep their full type without virtual calls.
 */
#pragma once

#include <godot_cpp/core/math.hpp>

namespace godot {

// What vectors have in common, whatever their numbers and however many.

template <typename T, int N>
struct Axes;

template <typename T>
struct Axes<T, 2> {
	enum Axis {
		AXIS_X,
		AXIS_Y,
	};

	// The names and the array share the same memory: writing x changes coord[0].
	union {
		struct {
			union {
				T x;
				T width;
			};
			union {
				T y;
				T height;
			};
		};
		T coord[2];
	};

	// Sets the array and not the names. In a constant expression only the member that was set may
	// be read, so comparisons go through coord too.
	constexpr Axes() : coord{ 0, 0 } {}
	constexpr Axes(T p_x, T p_y) : coord{ p_x, p_y } {}
};

template <typename T>
struct Axes<T, 3> {
	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
	};

	union {
		struct {
			T x;
			T y;
			T z;
		};
		T coord[3];
	};

	constexpr Axes() : coord{ 0, 0, 0 } {}
	constexpr Axes(T p_x, T p_y, T p_z) : coord{ p_x, p_y, p_z } {}
};

template <typename T>
struct Axes<T, 4> {
	enum Axis {
		AXIS_X,
		AXIS_Y,
		AXIS_Z,
		AXIS_W,
	};

	union {
		struct {
			T x;
			T y;
			T z;
			T w;
		};
		T coord[4];
	};

	constexpr Axes() : coord{ 0, 0, 0, 0 } {}
	constexpr Axes(T p_x, T p_y, T p_z, T p_w) : coord{ p_x, p_y, p_z, p_w } {}
};

// V must be the very type that derives from this, since self() casts to it without a check.
template <typename V, typename T, int N>
struct VectorBase : Axes<T, N> {
	using Axes<T, N>::Axes;
	using Axes<T, N>::coord;
	using typename Axes<T, N>::Axis;
	static const int AXIS_COUNT = N;

	// The axis isn't checked: it must lie between 0 and N - 1.
	T &operator[](int p_axis) { return coord[p_axis]; }
	const T &operator[](int p_axis) const { return coord[p_axis]; }

	// The last of several that are as small, and the first of several that are as large.
	Axis min_axis_index() const {
		int index = 0;
		for (int i = 1; i < N; i++) {
			// With <= a tie moves on, so (2, 1, 1) gives Z. The > below stays at the first, so (3,
			// 3, 1) gives X.
			index = coord[i] <= coord[index] ? i : index;
		}
		return Axis(index);
	}
	Axis max_axis_index() const {
		int index = 0;
		for (int i = 1; i < N; i++) {
			index = coord[i] > coord[index] ? i : index;
		}
		return Axis(index);
	}

	V min(const V &p_v) const {
		return by_axis([&](int i) { return MIN(coord[i], p_v[i]); });
	}
	V max(const V &p_v) const {
		return by_axis([&](int i) { return MAX(coord[i], p_v[i]); });
	}
	V clamp(const V &p_min, const V &p_max) const {
		return by_axis([&](int i) { return CLAMP(coord[i], p_min[i], p_max[i]); });
	}
	V abs() const {
		return by_axis([&](int i) { return Math::abs(coord[i]); });
	}
	V sign() const {
		return by_axis([&](int i) { return SIGN(coord[i]); });
	}
	V snapped(const V &p_step) const {
		return by_axis([&](int i) { return Math::snapped(coord[i], p_step[i]); });
	}

	V operator+(const V &p_v) const {
		return by_axis([&](int i) { return coord[i] + p_v[i]; });
	}
	V operator-(const V &p_v) const {
		return by_axis([&](int i) { return coord[i] - p_v[i]; });
	}
	V operator*(const V &p_v) const {
		return by_axis([&](int i) { return coord[i] * p_v[i]; });
	}
	V operator/(const V &p_v) const {
		return by_axis([&](int i) { return coord[i] / p_v[i]; });
	}
	V operator*(T p_s) const {
		return by_axis([&](int i) { return coord[i] * p_s; });
	}
	V operator/(T p_s) const {
		return by_axis([&](int i) { return coord[i] / p_s; });
	}
	V operator-() const {
		return by_axis([&](int i) { return -coord[i]; });
	}
	// The right side is computed into a new vector before anything is assigned, so v *= v reads
	// only old numbers.
	V &operator+=(const V &p_v) { return self() = self() + p_v; }
	V &operator-=(const V &p_v) { return self() = self() - p_v; }
	V &operator*=(const V &p_v) { return self() = self() * p_v; }
	V &operator/=(const V &p_v) { return self() = self() / p_v; }
	V &operator*=(T p_s) { return self() = self() * p_s; }
	V &operator/=(T p_s) { return self() = self() / p_s; }
	// Lets the number stand on the left.
	friend V operator*(T p_s, const V &p_v) { return p_v * p_s; }

	// Compares exactly; is_equal_approx() is the one that allows for rounding.
	constexpr bool operator==(const V &p_v) const { return first_other(p_v) == N; }
	constexpr bool operator!=(const V &p_v) const { return first_other(p_v) != N; }
	// By the first number that differs.
	bool operator<(const V &p_v) const {
		const int i = first_other(p_v);
		// The test against N comes first, because for equal vectors there is no axis left to read.
		// (1, 5) is less than (2, 0): the first axis decides.
		return i < N && coord[i] < p_v[i];
	}
	bool operator<=(const V &p_v) const {
		const int i = first_other(p_v);
		return i == N || coord[i] < p_v[i];
	}
	bool operator>(const V &p_v) const { return p_v < self(); }
	bool operator>=(const V &p_v) const { return p_v <= self(); }

protected:
	V &self() { return static_cast<V &>(*this); }
	const V &self() const { return static_cast<const V &>(*this); }
	template <typename F>
	static V by_axis(F p_function) {
		V result;
		for (int i = 0; i < N; i++) {
			// Brings the result back to the type of the axes, as the helper functions may return a
			// wider one.
			result.coord[i] = T(p_function(i));
		}
		return result;
	}
	static V filled(T p_s) {
		return by_axis([&](int) { return p_s; });
	}

private:
	// Gives the first axis where the two differ, or N if there is none. The comparisons above all
	// rest on it.
	constexpr int first_other(const V &p_v) const {
		int i = 0;
		while (i < N && coord[i] == p_v.coord[i]) {
			i++;
		}
		return i;
	}
};

template <typename V, int N>
struct RealVector : VectorBase<V, real_t, N> {
	using Base = VectorBase<V, real_t, N>;
	using Base::Base;
	using Base::coord;

	real_t dot(const V &p_v) const {
		real_t sum = 0;
		for (int i = 0; i < N; i++) {
			sum += coord[i] * p_v[i];
		}
		return sum;
	}
	// Needs no root, so prefer it where lengths are only compared.
	real_t length_squared() const { return dot(self()); }
	real_t length() const { return Math::sqrt(length_squared()); }
	V normalized() const {
		const real_t squared = length_squared();
		// A zero vector has no direction and stays zero instead of being divided by zero.
		return squared == 0 ? V() : self() / Math::sqrt(squared);
	}
	void normalize() { self() = self().normalized(); }
	// Tests the squared length, which is 1 exactly when the length is.
	bool is_normalized() const { return Math::is_equal_approx(length_squared(), real_t(1), real_t(UNIT_EPSILON)); }

	real_t distance_to(const V &p_to) const { return (p_to - self()).length(); }
	real_t distance_squared_to(const V &p_to) const { return (p_to - self()).length_squared(); }
	V direction_to(const V &p_to) const { return (p_to - self()).normalized(); }

	V minf(real_t p_s) const { return this->min(filled(p_s)); }
	V maxf(real_t p_s) const { return this->max(filled(p_s)); }
	V clampf(real_t p_min, real_t p_max) const { return this->clamp(filled(p_min), filled(p_max)); }
	V snappedf(real_t p_step) const { return this->snapped(filled(p_step)); }
	V posmod(real_t p_mod) const { return posmodv(filled(p_mod)); }
	V posmodv(const V &p_modv) const {
		// The result takes the sign of the divisor, so -1 by 3 gives 2, where a plain remainder
		// would give -1.
		return by_axis([&](int i) { return Math::fposmod(coord[i], p_modv[i]); });
	}
	V floor() const {
		return by_axis([&](int i) { return Math::floor(coord[i]); });
	}
	V ceil() const {
		return by_axis([&](int i) { return Math::ceil(coord[i]); });
	}
	V round() const {
		return by_axis([&](int i) { return Math::round(coord[i]); });
	}

	V lerp(const V &p_to, real_t p_weight) const {
		// Weight 0 gives this vector and 1 gives p_to. The weight isn't clamped, so others go
		// beyond the two.
		return by_axis([&](int i) { return Math::lerp(coord[i], p_to[i], p_weight); });
	}

	bool is_equal_approx(const V &p_v) const {
		return is_each([&](int i) { return Math::is_equal_approx(coord[i], p_v[i]); });
	}
	bool is_zero_approx() const {
		return is_each([&](int i) { return Math::is_zero_approx(coord[i]); });
	}
	bool is_finite() const {
		return is_each([&](int i) { return Math::is_finite(coord[i]); });
	}

protected:
	using Base::by_axis;
	using Base::filled;
	using Base::self;

private:
	// Stops at the first axis that fails.
	template <typename F>
	static bool is_each(F p_is_so) {
		int i = 0;
		while (i < N && p_is_so(i)) {
			i++;
		}
		return i == N;
	}
};

// In a plane or in space.
template <typename V, int N>
struct SpatialVector : RealVector<V, N> {
	using Base = RealVector<V, N>;
	using Base::Base;
	using Base::coord;

	V limit_length(real_t p_len = 1.0) const {
		const real_t length = this->length();
		// Shorter vectors and zero are returned unchanged, so the division is never by zero. (3,
		// 4) has length 5 and is cut to (0.6, 0.8) for a limit of 1.
		return length > 0 && p_len < length ? self() / length * p_len : self();
	}
	V move_toward(const V &p_to, real_t p_delta) const {
		const V way = p_to - self();
		const real_t length = way.length();
		// Lands on p_to when the rest of the way is no longer than the step, so it doesn't
		// overshoot. From (0, 0) towards (10, 0) by 3 gives (3, 0). A tiny distance also ends
		// there, which avoids dividing by almost nothing.
		return length <= p_delta || length < real_t(CMP_EPSILON) ? p_to : self() + way / length * p_delta;
	}
	// p_to needn't have length 1 but must not be zero. (3, 4) onto (2, 0) gives a factor of 6 / 4
	// and so (3, 0).
	V project(const V &p_to) const { return p_to * (this->dot(p_to) / p_to.length_squared()); }
	// This and the next two need a normal of length 1. With (0, 1) as normal, (3, -4) slides to
	// (3, 0).
	V slide(const V &p_normal) const { return self() - p_normal * this->dot(p_normal); }
	// Keeps the part along the normal and turns the rest round: (3, -4) with normal (0, 1) gives
	// (-3, -4). bounce() negates that to (3, 4), as a ball leaves the floor.
	V reflect(const V &p_normal) const { return p_normal * real_t(2) * this->dot(p_normal) - self(); }
	V bounce(const V &p_normal) const { return -reflect(p_normal); }

protected:
	using Base::by_axis;
	using Base::self;
};

template <typename V, int N>
struct WholeVector : VectorBase<V, int32_t, N> {
	using Base = VectorBase<V, int32_t, N>;
	using Base::Base;
	using Base::coord;

	int64_t length_squared() const {
		int64_t sum = 0;
		// Widens each number before it is multiplied: 100000 squared is already too large for 32
		// bits.
		for (const int64_t number : coord) {
			sum += number * number;
		}
		return sum;
	}
	double length() const { return Math::sqrt(double(length_squared())); }
	double distance_to(const V &p_to) const { return (p_to - self()).length(); }
	// The subtraction still runs in 32 bits, so the difference on each axis must fit in them.
	int64_t distance_squared_to(const V &p_to) const { return (p_to - self()).length_squared(); }

	V mini(int32_t p_s) const { return this->min(filled(p_s)); }
	V maxi(int32_t p_s) const { return this->max(filled(p_s)); }
	V clampi(int32_t p_min, int32_t p_max) const { return this->clamp(filled(p_min), filled(p_max)); }
	V snappedi(int32_t p_step) const { return this->snapped(filled(p_step)); }

	V operator%(const V &p_v) const {
		// The remainder takes the sign of the left number, so -1 % 3 is -1. No axis of the divisor
		// may be zero.
		return by_axis([&](int i) { return coord[i] % p_v[i]; });
	}
	V operator%(int32_t p_s) const { return self() % filled(p_s); }
	V &operator%=(const V &p_v) { return self() = self() % p_v; }
	V &operator%=(int32_t p_s) { return self() = self() % p_s; }

protected:
	using Base::by_axis;
	using Base::filled;
	using Base::self;
};

} // namespace godot
