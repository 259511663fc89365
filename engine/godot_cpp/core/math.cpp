/*
 * Draws random numbers from one shared generator, and interpolates, eases, snaps and wraps numbers
 * by their arguments alone. rand(), randf(), randfn() and the random() overloads draw on the same
 * sequence, so a call to one affects what the next yields; rand_from_seed() stays outside it.
 * Angles go through angle_difference(), which finds the shorter way round: rotate_toward() steps
 * along it, and the angle interpolations line up their inputs with it before they use the plain
 * cubic functions.
 */
#include <godot_cpp/core/math.hpp>

#include <core/random_pcg.hpp>

#include <chrono>

namespace godot {

void RandomPCG::randomize() {
	const uint64_t now = uint64_t(std::chrono::system_clock::now().time_since_epoch().count());
	// The old state is mixed in, so that two calls within one tick of the clock can still give
	// different seeds. The unsigned arithmetic simply wraps.
	seed((now + state) * 6364136223846793005u + INCREMENT);
}

namespace Math {

// The seed is fixed, so the sequence is the same in each run until seed() or randomize() is
// called.
static RandomPCG generator = [] {
	RandomPCG made;
	made.seed(12047754176567800795u);
	return made;
}();

void randomize() {
	generator.randomize();
}
void seed(uint64_t p_seed) {
	generator.seed(p_seed);
}
// A generator made for this one draw leaves the shared sequence where it was. The seed is read and
// not advanced: the same value gives the same number again.
uint32_t rand_from_seed(uint64_t *p_seed) {
	RandomPCG once;
	once.seed(*p_seed);
	return once.rand();
}
uint32_t rand() {
	return generator.rand();
}
// Both ends can come up: a draw of 0 gives 0.0 and one of UINT32_MAX gives 1.0.
double randf() {
	// From one draw, unlike a RandomNumberGenerator's.
	return float(generator.rand()) / float(UINT32_MAX);
}
double randfn(double p_mean, double p_deviation) {
	return generator.randfn(p_mean, p_deviation);
}
double random(double p_from, double p_to) {
	return generator.random(p_from, p_to);
}
float random(float p_from, float p_to) {
	return generator.random(p_from, p_to);
}
int random(int p_from, int p_to) {
	return generator.random(p_from, p_to);
}

// The result lies within half a turn either way. From 0 to 3/2 PI the difference is 3/2 PI;
// doubled and reduced by TAU it is PI, and PI - 3/2 PI gives -PI/2, the shorter way back.
double angle_difference(double p_from, double p_to) {
	const double difference = std::fmod(p_to - p_from, TAU);
	return std::fmod(2.0 * difference, TAU) - difference;
}
float angle_difference(float p_from, float p_to) {
	const float difference = std::fmod(p_to - p_from, float(TAU));
	return std::fmod(2.0f * difference, float(TAU)) - difference;
}
// The upper bound stops the step at the target: from 0 to 1, a delta of 0.25 gives 0.25 and a
// delta of 5 gives 1.
double rotate_toward(double p_from, double p_to, double p_delta) {
	const double difference = angle_difference(p_from, p_to);
	const double size = std::fabs(difference);
	// A negative step turns away, at most to the opposite angle.
	return p_from + CLAMP(p_delta, size - PI, size) * (difference >= 0.0 ? 1.0 : -1.0);
}

// A Catmull-Rom curve: weight 0 gives p_from and weight 1 gives p_to, while p_pre and p_post only
// shape the slope there.
double cubic_interpolate(double p_from, double p_to, double p_pre, double p_post, double p_weight) {
	return 0.5 *
			((p_from * 2.0) + (-p_pre + p_to) * p_weight +
					(2.0 * p_pre - 5.0 * p_from + 4.0 * p_to - p_post) * (p_weight * p_weight) +
					(-p_pre + 3.0 * p_from - 3.0 * p_to + p_post) * (p_weight * p_weight * p_weight));
}

// Times count from p_from, which is at 0, so p_pre_t is normally negative. Neighbours are blended
// in pairs, then those results again, down to one value. Each span of zero length gets a fixed
// weight in place of a division by zero.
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
		// Measured from the unrolled to, so to must be set first. From 6 to 0.2, for instance, to
		// becomes about 6.483, and the curve moves on by 0.483 and not back by 5.8.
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
	// Edges this close would make the division below blow up, so the curve becomes a plain step,
	// rising or falling by the order of the edges.
	if (is_equal_approx(p_from, p_to)) {
		return p_from <= p_to ? (p_s <= p_from ? 0.0 : 1.0) : (p_s <= p_to ? 1.0 : 0.0);
	}
	const double s = CLAMP((p_s - p_from) / (p_to - p_from), 0.0, 1.0);
	return s * s * (3.0 - 2.0 * s);
}

// Above 1 the curve starts slowly (x 0.5, c 2 gives 0.25), between 0 and 1 quickly (c 0.5 gives
// 0.75). A negative p_c eases at both ends: with -2, x 0.25 gives 0.125 and x 0.75 gives 0.875.
double ease(double p_x, double p_c) {
	const double x = CLAMP(p_x, 0.0, 1.0);
	if (p_c > 0) {
		return p_c < 1.0 ? 1.0 - std::pow(1.0 - x, 1.0 / p_c) : std::pow(x, p_c);
	}
	if (p_c < 0) {
		return x < 0.5 ? std::pow(x * 2.0, -p_c) * 0.5 : (1.0 - std::pow(1.0 - (x - 0.5) * 2.0, -p_c)) * 0.5 + 0.5;
	}
	return 0; // No ease, no movement.
}

// Finds the place of the first decimal that isn't zero: 0.01 gives 2 and 0.25 gives 1. Whole
// numbers, and fractions below the last entry, give 0.
int step_decimals(double p_step) {
	// A hair below each power of ten, so that one that can't be written exactly is still found.
	static const double least[] = { 0.9999, 0.09999, 0.009999, 0.0009999, 0.00009999, 0.000009999, 0.0000009999,
		0.00000009999, 0.000000009999, 0.0000000009999 };
	const double size = std::fabs(p_step);
	const double part = size - std::floor(size);
	for (int i = 0; i < 10; i++) {
		if (part >= least[i]) {
			return i;
		}
	}
	return 0;
}

// Halves go up, also below zero: with a step of 5, 7.5 gives 10 and -2.5 gives 0.
double snapped(double p_value, double p_step) {
	return p_step != 0 ? std::floor(p_value / p_step + 0.5) * p_step : p_value;
}

double pingpong(double p_value, double p_length) {
	return p_length != 0.0 ? std::fabs(fract((p_value - p_length) / (p_length * 2.0)) * p_length * 2.0 - p_length) : 0;
}

// p_max itself is left out. The remainder of a negative number is negative in C++, hence the added
// range: -1 in 0 to 5 becomes -1 + 5 = 4.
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
	// Rounding can land the result on p_max, which is outside the range and means the same as
	// p_min.
	return is_equal_approx(result, p_max) ? p_min : result;
}

} // namespace Math
} // namespace godot
