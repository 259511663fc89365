/*
 * Wraps one PCG generator per object, so draws from one do not disturb another. The constructor
 * randomizes it; call set_seed afterwards for a repeatable sequence.
 */
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/packed_arrays.hpp>

#include <core/random_pcg.hpp>

namespace godot {

class RandomNumberGenerator : public RefCounted {
	GDCLASS(RandomNumberGenerator, RefCounted)

	RandomPCG generator;

protected:
	static void _bind_methods();

public:
	void set_seed(uint64_t p_seed) { generator.seed(p_seed); }
	uint64_t get_seed() const { return generator.get_seed(); }
	void set_state(uint64_t p_state) { generator.set_state(p_state); }
	uint64_t get_state() const { return generator.get_state(); }
	uint32_t randi() { return generator.rand(); }
	double randf() { return generator.randf(); }
	// The bounds are narrowed to float first, so 16777217 becomes 16777216.
	double randf_range(double p_from, double p_to) { return generator.random(float(p_from), float(p_to)); }
	double randfn(double p_mean = 0.0, double p_deviation = 1.0) { return generator.randfn(p_mean, p_deviation); }
	// Integer arguments pick the generator's integer overload, unlike the floats above.
	int32_t randi_range(int32_t p_from, int32_t p_to) { return int32_t(generator.random(p_from, p_to)); }
	void randomize() { generator.randomize(); }

	RandomNumberGenerator() { randomize(); }
};

} // namespace godot
