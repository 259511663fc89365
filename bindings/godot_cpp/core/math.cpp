/*
 * Turns, snapping and wrapping, each computed from its arguments alone. rotate_toward takes its
 * signed turn from angle_difference, and the wraps share one idea: measure from the lower end,
 * drop whole ranges, then add the end back.
 */
#include <godot_cpp/core/math.hpp>

namespace godot {

namespace Math {

// Gives the shortest signed turn. From 0 to 3*PI/2 the first remainder is 3*PI/2; doubled and
// reduced it is PI, and PI - 3*PI/2 leaves -PI/2.
double angle_difference(double p_from, double p_to) {
	const double difference = std::fmod(p_to - p_from, TAU);
	return std::fmod(2.0 * difference, TAU) - difference;
}
double rotate_toward(double p_from, double p_to, double p_delta) {
	const double difference = angle_difference(p_from, p_to);
	const double size = std::fabs(difference);
	// A negative step turns away, at most to the opposite angle.
	return p_from + CLAMP(p_delta, size - PI, size) * (difference >= 0.0 ? 1.0 : -1.0);
}

// Halves go up, also below zero: -2.5 with step 1 gives -2.
double snapped(double p_value, double p_step) {
	return p_step != 0 ? std::floor(p_value / p_step + 0.5) * p_step : p_value;
}

int64_t wrapi(int64_t p_value, int64_t p_min, int64_t p_max) {
	const int64_t range = p_max - p_min;
	// C++ remainders keep the sign of the left side, so the range is added once more: -1 in 0..3
	// gives -1, then 2.
	return range == 0 ? p_min : p_min + (((p_value - p_min) % range) + range) % range;
}

double wrapf(double p_value, double p_min, double p_max) {
	const double range = p_max - p_min;
	if (is_zero_approx(range)) {
		return p_min;
	}
	const double result = p_value - range * std::floor((p_value - p_min) / range);
	// Rounding can land the result on the upper end, which does not belong to the range.
	return is_equal_approx(result, p_max) ? p_min : result;
}

} // namespace Math
} // namespace godot
