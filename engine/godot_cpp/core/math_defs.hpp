/*
 * Holds the tolerances for comparing floating-point numbers and the mathematical constants, these
 * both as macros and as typed values in Math.
 */
#pragma once

#include <limits>

namespace godot {

constexpr double CMP_EPSILON = 0.00001;
// For comparing squared lengths, which spares the square root.
constexpr double CMP_EPSILON2 = CMP_EPSILON * CMP_EPSILON;
constexpr double CMP_NORMALIZE_TOLERANCE = 0.000001;
constexpr double CMP_POINT_IN_PLANE_EPSILON = 0.00001;
constexpr double UNIT_EPSILON = 0.001;

#define Math_SQRT12 0.7071067811865475244008443621048490
#define Math_SQRT2 1.4142135623730950488016887242
#define Math_LN2 0.6931471805599453094172321215
#define Math_TAU 6.2831853071795864769252867666
#define Math_PI 3.1415926535897932384626433833
#define Math_E 2.7182818284590452353602874714
#define Math_INF (std::numeric_limits<double>::infinity())
#define Math_NAN (std::numeric_limits<double>::quiet_NaN())

namespace Math {
constexpr double SQRT12 = Math_SQRT12;
constexpr double SQRT2 = Math_SQRT2;
constexpr double LN2 = Math_LN2;
constexpr double PI = Math_PI;
constexpr double TAU = Math_TAU;
constexpr double E = Math_E;
constexpr double INF = std::numeric_limits<double>::infinity();
constexpr double NaN = std::numeric_limits<double>::quiet_NaN();
} // namespace Math

// The constants above are double, so real_t arithmetic with them is done in double unless they are
// cast first, as angle_difference() does with float(TAU).
typedef float real_t;

} // namespace godot
