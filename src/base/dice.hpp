#pragma once

#include <godot_cpp/variant/utility_functions.hpp>

namespace godot {

// The game's dice, which a seed makes fall the same way again. They aren't rolled where there is nothing to choose: an
// extra of 0 would change all that comes after it.

inline double roll_up_to(double most) {
	return most == 0 ? 0.0 : UtilityFunctions::randf() * most;
}
inline double roll_between(double one, double other) {
	return one == other ? other : UtilityFunctions::randf_range(one, other);
}
inline int64_t roll_whole(int64_t lowest, int64_t highest) {
	return lowest == highest ? lowest : UtilityFunctions::randi_range(lowest, highest);
}
// Which of so many. There has to be one.
inline int64_t roll_place(int64_t count) {
	return count == 1 ? 0 : UtilityFunctions::randi() % count;
}
// From 0 for never to 1 for always.
inline bool roll_chance(double chance) {
	return chance > 0 && (chance >= 1 || chance > UtilityFunctions::randf());
}

// Dice of its own for what is only seen or heard, which changes nothing about the game.
double roll_for_show(double lowest, double highest);

} // namespace godot
