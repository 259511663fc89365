/*
 * Seeds one generator from the clock on first use and scales each draw onto the range, both ends
 * included.
 */
#include "dice.hpp"

#include <chrono>
#include <random>

double godot::roll_for_show(double lowest, double highest) {
	static std::minstd_rand dice(uint32_t(std::chrono::system_clock::now().time_since_epoch().count()));
	const double share = double(dice() - dice.min()) / double(dice.max() - dice.min());
	return lowest + (highest - lowest) * share;
}
