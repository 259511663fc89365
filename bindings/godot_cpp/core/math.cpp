#include <godot_cpp/core/math.hpp>

namespace godot {

namespace Math {

double angle_difference(double p_from, double p_to) {
	const double difference = std::fmod(p_to - p_from, TAU);
	return std::fmod(2.0 * difference, TAU) - difference;
}
float angle_difference(float p_from, float p_to) {
	const float difference = std::fmod(p_to - p_from, float(TAU));
	return std::fmod(2.0f * difference, float(TAU)) - difference;
}
double rotate_toward(double p_from, double p_to, double p_delta) {
	const double difference = angle_difference(p_from, p_to);
	const double size = std::fabs(difference);
	// A negative step turns away, at most to the opposite angle.
	return p_from + CLAMP(p_delta, size - PI, size) * (difference >= 0.0 ? 1.0 : -1.0);
}

double cubic_interpolate(double p_from, double p_to, double p_pre, double p_post, double p_weight) {
	return 0.5 *
			((p_from * 2.0) + (-p_pre + p_to) * p_weight +
					(2.0 * p_pre - 5.0 * p_from + 4.0 * p_to - p_post) * (p_weight * p_weight) +
					(-p_pre + 3.0 * p_from - 3.0 * p_to + p_post) * (p_weight * p_weight * p_weight));
}

double cubic_interpolate_in_time(double p_from, double p_to, double p_pre, double p_post, double p_weight,
		double p_to_t, double p_pre_t, double p_post_t) {
	const double t = lerp(0.0, p_to_t, p_weight);
	const double a1 = lerp(p_pre, p_from, p_pre_t == 0 ? 0.0 : (t - p_pre_t) / -p_pre_t);
	const double a2 = lerp(p_from, p_to, p_to_t == 0 ? 0.5 : t / p_to_t);
	const double a3 = lerp(p_to, p_post, p_post_t - p_to_t == 0 ? 1.0 : (t - p_to_t) / (p_post_t - p_to_t));
	const double b1 = lerp(a1, a2, p_to_t - p_pre_t == 0 ? 0.0 : (t - p_pre_t) / (p_to_t - p_pre_t));
	const double b2 = lerp(a2, a3, p_post_t == 0 ? 1.0 : t / p_post_t);
	return lerp(b1, b2, p_to_t == 0 ? 0.5 : t / p_to_t);
}

namespace {
// The same angles, each written within half a turn of its neighbour.
struct Unrolled {
	double from, to, pre, post;
	Unrolled(double p_from, double p_to, double p_pre, double p_post) {
		from = std::fmod(p_from, TAU);
		pre = from + angle_difference(from, p_pre);
		to = from + angle_difference(from, p_to);
		post = to + angle_difference(to, p_post);
	}
};
} // namespace

double cubic_interpolate_angle(double p_from, double p_to, double p_pre, double p_post, double p_weight) {
	const Unrolled a(p_from, p_to, p_pre, p_post);
	return cubic_interpolate(a.from, a.to, a.pre, a.post, p_weight);
}
double cubic_interpolate_angle_in_time(double p_from, double p_to, double p_pre, double p_post, double p_weight,
		double p_to_t, double p_pre_t, double p_post_t) {
	const Unrolled a(p_from, p_to, p_pre, p_post);
	return cubic_interpolate_in_time(a.from, a.to, a.pre, a.post, p_weight, p_to_t, p_pre_t, p_post_t);
}

double bezier_interpolate(double p_start, double p_control_1, double p_control_2, double p_end, double p_t) {
	const double left = 1.0 - p_t;
	return p_start * left * left * left + p_control_1 * left * left * p_t * 3.0 + p_control_2 * left * p_t * p_t * 3.0 +
			p_end * p_t * p_t * p_t;
}
double bezier_derivative(double p_start, double p_control_1, double p_control_2, double p_end, double p_t) {
	const double left = 1.0 - p_t;
	return (p_control_1 - p_start) * 3.0 * left * left + (p_control_2 - p_control_1) * 6.0 * left * p_t +
			(p_end - p_control_2) * 3.0 * p_t * p_t;
}

double smoothstep(double p_from, double p_to, double p_s) {
	if (is_equal_approx(p_from, p_to)) {
		return p_from <= p_to ? (p_s <= p_from ? 0.0 : 1.0) : (p_s <= p_to ? 1.0 : 0.0);
	}
	const double s = CLAMP((p_s - p_from) / (p_to - p_from), 0.0, 1.0);
	return s * s * (3.0 - 2.0 * s);
}

double snapped(double p_value, double p_step) {
	return p_step != 0 ? std::floor(p_value / p_step + 0.5) * p_step : p_value;
}

double pingpong(double p_value, double p_length) {
	return p_length != 0.0 ? std::fabs(fract((p_value - p_length) / (p_length * 2.0)) * p_length * 2.0 - p_length) : 0;
}

int64_t wrapi(int64_t p_value, int64_t p_min, int64_t p_max) {
	const int64_t range = p_max - p_min;
	return range == 0 ? p_min : p_min + (((p_value - p_min) % range) + range) % range;
}

double wrapf(double p_value, double p_min, double p_max) {
	const double range = p_max - p_min;
	if (is_zero_approx(range)) {
		return p_min;
	}
	const double result = p_value - range * std::floor((p_value - p_min) / range);
	return is_equal_approx(result, p_max) ? p_min : result;
}

} // namespace Math
} // namespace godot
