/*
 * Scalar maths in double and float, mostly inline so that the overload chosen by the argument
 * types decides the precision. The standard functions come first, then the comparisons with a
 * tolerance, then conversions, remainders and interpolation. The later groups build on the earlier
 * ones: remap is inverse_lerp followed by lerp, and lerp_angle needs angle_difference, which is
 * only declared here because its body is compiled once elsewhere.
 */
#pragma once

#include <godot_cpp/core/defs.hpp>

#include <cmath>

namespace godot {
namespace Math {

// Overloads for both precisions: sums on float members stay in float, as the engine's do.
#define MATH_BOTH_1(m_name, m_function)                                                                                \
	inline double m_name(double p_x) {                                                                                 \
		return std::m_function(p_x);                                                                                   \
	}                                                                                                                  \
	inline float m_name(float p_x) {                                                                                   \
		return std::m_function(p_x);                                                                                   \
	}
#define MATH_BOTH_2(m_name, m_function)                                                                                \
	inline double m_name(double p_x, double p_y) {                                                                     \
		return std::m_function(p_x, p_y);                                                                              \
	}                                                                                                                  \
	inline float m_name(float p_x, float p_y) {                                                                        \
		return std::m_function(p_x, p_y);                                                                              \
	}

// An integer converts equally well to double and to float, so Math::sin(1) is ambiguous and does
// not compile. Pass 1.0 or 1.0f.
MATH_BOTH_1(sin, sin)
MATH_BOTH_1(cos, cos)
MATH_BOTH_1(tan, tan)
MATH_BOTH_1(sinh, sinh)
MATH_BOTH_1(cosh, cosh)
MATH_BOTH_1(tanh, tanh)
MATH_BOTH_1(atan, atan)
MATH_BOTH_1(asinh, asinh)
MATH_BOTH_1(sqrt, sqrt)
MATH_BOTH_1(floor, floor)
MATH_BOTH_1(ceil, ceil)
MATH_BOTH_1(round, round)
MATH_BOTH_1(log, log)
MATH_BOTH_1(log2, log2)
MATH_BOTH_1(log1p, log1p)
MATH_BOTH_1(exp, exp)
MATH_BOTH_2(atan2, atan2)
MATH_BOTH_2(fmod, fmod)
MATH_BOTH_2(pow, pow)

#undef MATH_BOTH_1
#undef MATH_BOTH_2

// Out of range they give the nearest end instead of NaN.
template <typename T>
inline T asin(T p_x) {
	// NaN fails both comparisons, reaches std::asin and stays NaN. Only numbers past the ends are
	// held back, such as 1.0000001 from a rounded dot product.
	return p_x < -1 ? T(-PI / 2) : (p_x > 1 ? T(PI / 2) : std::asin(p_x));
}
template <typename T>
inline T acos(T p_x) {
	return p_x < -1 ? T(PI) : (p_x > 1 ? T(0) : std::acos(p_x));
}
template <typename T>
inline T acosh(T p_x) {
	return p_x < 1 ? T(0) : std::acosh(p_x);
}
template <typename T>
inline T atanh(T p_x) {
	// The ends themselves are caught too: -1 and 1 give the infinities without calling std::atanh.
	return p_x <= -1 ? T(-INF) : (p_x >= 1 ? T(INF) : std::atanh(p_x));
}

template <typename T>
inline bool is_nan(T p_val) {
	return std::isnan(p_val);
}
template <typename T>
inline bool is_inf(T p_val) {
	return std::isinf(p_val);
}
template <typename T>
inline bool is_finite(T p_val) {
	return std::isfinite(p_val);
}

// For integers and the like. A double or float argument prefers the plain overloads below, which
// also clear the sign of -0.0.
template <typename T>
inline T abs(T p_x) {
	return p_x < 0 ? -p_x : p_x;
}
inline double abs(double p_x) {
	return std::fabs(p_x);
}
inline float abs(float p_x) {
	return std::fabs(p_x);
}

inline bool is_equal_approx(double p_a, double p_b, double p_tolerance) {
	// The exact comparison has to come first: two equal infinities differ by NaN, and NaN is below
	// no tolerance.
	return p_a == p_b || std::fabs(p_a - p_b) < p_tolerance;
}
inline bool is_equal_approx(double p_a, double p_b) {
	// The tolerance grows with p_a but does not sink below CMP_EPSILON: 1000 allows a difference
	// of 0.01, while 0.5 allows 0.00001. Since p_b has no part in it, swapping the arguments can
	// change a result at the very edge.
	const double tolerance = CMP_EPSILON * std::fabs(p_a);
	return is_equal_approx(p_a, p_b, tolerance < CMP_EPSILON ? CMP_EPSILON : tolerance);
}
inline bool is_equal_approx(float p_a, float p_b, float p_tolerance) {
	return p_a == p_b || std::fabs(p_a - p_b) < p_tolerance;
}
inline bool is_equal_approx(float p_a, float p_b) {
	// The constant is cast before it is used, or the product would be computed in double.
	const float tolerance = float(CMP_EPSILON) * std::fabs(p_a);
	return is_equal_approx(p_a, p_b, tolerance < float(CMP_EPSILON) ? float(CMP_EPSILON) : tolerance);
}
inline bool is_zero_approx(double p_s) {
	return std::fabs(p_s) < CMP_EPSILON;
}
inline bool is_zero_approx(float p_s) {
	return std::fabs(p_s) < float(CMP_EPSILON);
}
// Exact, without tolerance, except that NaN counts as the same as NaN. Use it to see whether a
// value has changed; with == alone a NaN would look changed each time.
inline bool is_same(double p_a, double p_b) {
	return p_a == p_b || (std::isnan(p_a) && std::isnan(p_b));
}

inline double deg_to_rad(double p_y) {
	return p_y * (PI / 180.0);
}
inline float deg_to_rad(float p_y) {
	return p_y * float(PI / 180.0);
}
inline double rad_to_deg(double p_y) {
	return p_y * (180.0 / PI);
}
inline float rad_to_deg(float p_y) {
	return p_y * float(180.0 / PI);
}
// The logarithm is the natural one: 10 gives 2.302585 * 8.685890, so 20 dB. Zero gives minus
// infinity, which db_to_linear turns back into 0.
inline double linear_to_db(double p_linear) {
	return std::log(p_linear) * 8.6858896380650365530225783783321;
}
inline double db_to_linear(double p_db) {
	return std::exp(p_db * 0.11512925464970228420089957273422);
}

// The remainder takes the sign of p_y: -1 with 3 gives -1 from fmod, then 2, and 1 with -3 gives
// -2.
inline double fposmod(double p_x, double p_y) {
	double value = std::fmod(p_x, p_y);
	if ((value < 0 && p_y > 0) || (value > 0 && p_y < 0)) {
		value += p_y;
	}
	// Adding 0.0 turns -0.0, which fmod(-3, 3) gives, into plain 0.0.
	return value + 0.0;
}
inline float fposmod(float p_x, float p_y) {
	float value = std::fmod(p_x, p_y);
	if ((value < 0 && p_y > 0) || (value > 0 && p_y < 0)) {
		value += p_y;
	}
	return value + 0.0f;
}
// The smallest number has no remainder with -1 that the processor can give.
inline int64_t posmod(int64_t p_x, int64_t p_y) {
	// Integer division by zero is undefined in C++, so a zero divisor gets the answer 0 here.
	if (p_y == 0 || p_y == -1) {
		return 0;
	}
	const int64_t value = p_x % p_y;
	return (value < 0 && p_y > 0) || (value > 0 && p_y < 0) ? value + p_y : value;
}

// All three arguments must have one type T, so a mixed call such as lerp(0, 10, 0.5) cannot use
// this template and goes to the double overload.
template <typename T>
inline T lerp(T p_from, T p_to, T p_weight) {
	return p_from + (p_to - p_from) * p_weight;
}
inline double lerp(double p_from, double p_to, double p_weight) {
	return p_from + (p_to - p_from) * p_weight;
}
inline float lerp(float p_from, float p_to, float p_weight) {
	return p_from + (p_to - p_from) * p_weight;
}
// The inverse of lerp: 15 between 10 and 20 gives 0.5. The ends must differ, as their distance is
// the divisor. Values outside give weights below 0 or above 1.
inline double inverse_lerp(double p_from, double p_to, double p_value) {
	return (p_value - p_from) / (p_to - p_from);
}
inline float inverse_lerp(float p_from, float p_to, float p_value) {
	return (p_value - p_from) / (p_to - p_from);
}
// 15 in 10..20 becomes the weight 0.5 and so 50 in 0..100. Nothing is clamped, so 25 gives 150.
inline double remap(double p_value, double p_istart, double p_istop, double p_ostart, double p_ostop) {
	return lerp(p_ostart, p_ostop, inverse_lerp(p_istart, p_istop, p_value));
}
inline float remap(float p_value, float p_istart, float p_istop, float p_ostart, float p_ostop) {
	return lerp(p_ostart, p_ostop, inverse_lerp(p_istart, p_istop, p_value));
}
double angle_difference(double p_from, double p_to);
// Goes the short way round, and the result is not wrapped: from 350 to 10 degrees, in radians, it
// ends at 370 and not at 10.
inline double lerp_angle(double p_from, double p_to, double p_weight) {
	return p_from + angle_difference(p_from, p_to) * p_weight;
}
inline float lerp_angle(float p_from, float p_to, float p_weight) {
	// angle_difference works in double, so the sum does too and is narrowed on return.
	return p_from + angle_difference(p_from, p_to) * p_weight;
}
double rotate_toward(double p_from, double p_to, double p_delta);
// Within one step it returns p_to itself, so repeated calls arrive exactly: 8 toward 10 by 3 gives
// 10, not 11. A negative step moves away.
inline double move_toward(double p_from, double p_to, double p_delta) {
	return std::fabs(p_to - p_from) <= p_delta ? p_to : p_from + (p_to > p_from ? p_delta : -p_delta);
}
inline float move_toward(float p_from, float p_to, float p_delta) {
	return std::fabs(p_to - p_from) <= p_delta ? p_to : p_from + (p_to > p_from ? p_delta : -p_delta);
}

double snapped(double p_value, double p_step);
int64_t wrapi(int64_t p_value, int64_t p_min, int64_t p_max);
double wrapf(double p_value, double p_min, double p_max);

// Since floor goes down, the result is not negative for negative input either: -0.25 gives 0.75.
inline double fract(double p_value) {
	return p_value - std::floor(p_value);
}
inline float fract(float p_value) {
	return p_value - std::floor(p_value);
}

} // namespace Math
} // namespace godot
