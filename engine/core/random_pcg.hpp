#pragma once

#include <cmath>
#include <cstdint>

namespace godot {

// The engine's generator: a permuted congruential one with 32 bits a draw. Each call below draws as often as the
// engine's does, so that a seed repeats a whole game.
class RandomPCG {
	uint64_t state = 0;
	uint64_t current_seed = 0;

	static constexpr uint64_t INCREMENT = (uint64_t(1442695040888963407) << 1) | 1;

	static int leading_zeros(uint32_t p_value) { return __builtin_clz(p_value); }

public:
	void seed(uint64_t p_seed) {
		current_seed = p_seed;
		state = 0;
		rand();
		state += p_seed;
		rand();
	}
	uint64_t get_seed() const { return current_seed; }
	void set_state(uint64_t p_state) { state = p_state; }
	uint64_t get_state() const { return state; }
	void randomize();

	uint32_t rand() {
		const uint64_t old = state;
		state = old * 6364136223846793005u + INCREMENT;
		const uint32_t mixed = uint32_t(((old >> 18) ^ old) >> 27);
		const uint32_t turn = uint32_t(old >> 59);
		return (mixed >> turn) | (mixed << ((32 - turn) & 31));
	}
	// Below p_bound, each as likely.
	uint32_t rand(uint32_t p_bound) {
		const uint32_t threshold = (0 - p_bound) % p_bound;
		for (;;) {
			const uint32_t drawn = rand();
			if (drawn >= threshold) {
				return drawn % p_bound;
			}
		}
	}

	// Uniform also among the very small numbers: the first draw gives the exponent.
	double randd() {
		const uint32_t exponent = rand();
		if (exponent == 0) {
			return 0;
		}
		const uint64_t high = rand();
		return std::ldexp(double((high << 32) | rand() | 0x8000000000000001u), -64 - leading_zeros(exponent));
	}
	float randf() {
		const uint32_t exponent = rand();
		if (exponent == 0) {
			return 0;
		}
		return std::ldexp(float(rand() | 0x80000001u), -32 - leading_zeros(exponent));
	}
	double randfn(double p_mean, double p_deviation) {
		double first = randd();
		if (first < 0.00001) {
			first += 0.00001; // The logarithm of 0 would spoil the result.
		}
		return p_mean +
				p_deviation * (std::cos(6.2831853071795864769252867666 * randd()) * std::sqrt(-2.0 * std::log(first)));
	}

	double random(double p_from, double p_to) { return randd() * (p_to - p_from) + p_from; }
	float random(float p_from, float p_to) { return randf() * (p_to - p_from) + p_from; }
	// Both ends included.
	int random(int p_from, int p_to) {
		if (p_from == p_to) {
			return p_from;
		}
		const int64_t low = p_from < p_to ? p_from : p_to;
		const uint32_t span = uint32_t((p_from < p_to ? p_to : p_from) - low);
		return int(span == UINT32_MAX ? int32_t(rand()) : low + rand(span + 1));
	}
};

} // namespace godot
