#pragma once

#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

namespace godot {

// A seed of 0 asks for a new one, short enough for a player to pass on.
inline int64_t seed_or_new(int64_t seed) {
	return seed != 0 ? seed : UtilityFunctions::randi_range(1, 999999);
}

// What is drawn from it, and in which order, is part of every world that players have a seed of.
inline Ref<RandomNumberGenerator> generator_from(uint64_t seed) {
	Ref<RandomNumberGenerator> generator;
	generator.instantiate();
	generator->set_seed(seed);
	return generator;
}

} // namespace godot
