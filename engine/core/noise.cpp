/*
 * Samples smooth two-dimensional noise and binds it for scripts. Each sample adds five octaves of
 * triangle-lattice noise, every one twice as fine and half as strong as the one before, and
 * divides by the sum of the strengths. The result depends only on seed, frequency and place, so
 * equal inputs give equal ground.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/fast_noise_lite.hpp>

#include <cmath>

namespace godot {

// Which way the ground rises at a corner of the lattice.
static double slope_at(uint32_t p_seed, double p_column, double p_row) {
	uint64_t bits = p_seed;
	for (const double place : { p_column, p_row }) {
		// The remainder keeps the value within what int64_t can hold, however far out the place
		// is. Columns and rows are mixed in turn, so swapping them gives another result.
		bits = (bits ^ uint64_t(int64_t(std::fmod(place, 4294967296.0)))) * 0x9e3779b97f4a7c15 + 1;
		bits ^= bits >> 29;
	}
	return double((bits * 0xbf58476d1ce4e5b9) >> 48) / 65536 * Math::TAU;
}

// The plane is cut into equal triangles, whose corners each raise one side of their surroundings and lower the other.
static double simplex(uint32_t p_seed, double p_x, double p_y) {
	const double skew = (p_x + p_y) * (std::sqrt(3.0) - 1) / 2;
	double height = 0;
	// Tries a block of four by four corners, from one before the cell to two after it.
	for (int corner = 0; corner < 16; corner++) {
		const double column = std::floor(p_x + skew) + corner % 4 - 1;
		const double row = std::floor(p_y + skew) + corner / 4 - 1;
		const double back = (column + row) * (3 - std::sqrt(3.0)) / 6;
		const double x = p_x - (column - back);
		const double y = p_y - (row - back);
		// A corner reaches about 0.82 far, the root of 2/3. The fourth power below lets its share
		// fade to nothing there, so no edge shows.
		const double nearness = 2.0 / 3 - x * x - y * y;
		if (nearness > 0) {
			const double slope = slope_at(p_seed, column, row);
			height += std::pow(nearness, 4) * (x * std::cos(slope) + y * std::sin(slope));
		}
	}
	constexpr double to_about_one = 18.24;
	return height * to_about_one;
}

float FastNoiseLite::sample(float p_x, float p_y) const {
	double sum = 0;
	double weights = 0;
	for (int octave = 0; octave < 5; octave++) {
		const double fineness = 1 << octave;
		sum += simplex(uint32_t(seed) + octave, p_x * fineness * frequency, p_y * fineness * frequency) / fineness;
		// The weights add up to 1 + 1/2 + 1/4 + 1/8 + 1/16 = 1.9375.
		weights += 1 / fineness;
	}
	return float(sum / weights);
}

void Noise::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_noise_2d", "x", "y"), &Noise::get_noise_2d);
}

void FastNoiseLite::_bind_methods() {
	Binder<FastNoiseLite> bind;
	bind.field("seed", &FastNoiseLite::seed);
	bind.field("frequency", &FastNoiseLite::frequency);
}

} // namespace godot
