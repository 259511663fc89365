/*
 * Holds the tolerances and mathematical constants that the maths code compares and computes with.
 */
#pragma once

#include <limits>

namespace godot {

// These are doubles whatever real_t is. Float code has to cast them, as is_zero_approx does, or
// the whole expression is computed in double.
constexpr double CMP_EPSILON = 0.00001;
constexpr double CMP_EPSILON2 = CMP_EPSILON * CMP_EPSILON;
constexpr double CMP_NORMALIZE_TOLERANCE = 0.000001;
constexpr double CMP_POINT_IN_PLANE_EPSILON = 0.00001;
constexpr double UNIT_EPSILON = 0.001;

namespace Math {
constexpr double SQRT12 = 0.7071067811865475244008443621048490;
constexpr double SQRT2 = 1.4142135623730950488016887242;
constexpr double LN2 = 0.6931471805599453094172321215;
constexpr double PI = 3.1415926535897932384626433833;
constexpr double TAU = 6.2831853071795864769252867666;
constexpr double E = 2.7182818284590452353602874714;
constexpr double INF = std::numeric_limits<double>::infinity();
constexpr double NaN = std::numeric_limits<double>::quiet_NaN();
} // namespace Math

// Code written with real_t follows this one choice of precision.
typedef float real_t;

} // namespace godot
