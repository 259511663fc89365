#include "dice.hpp"

#include <random>

double godot::roll_for_show(double lowest, double highest) {
	static std::minstd_rand dice;
	const double share = double(dice() - dice.min()) / double(dice.max() - dice.min());
	return lowest + (highest - lowest) * share;
}
