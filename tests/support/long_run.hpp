#pragma once

#include "time_limit.hpp"

#include <chrono>
#include <cstdint>
#include <cstdlib>

namespace test {

// What the environment asks of a test that draws its cases: TARNWICK_SOAK_SEED to begin elsewhere, and
// TARNWICK_SOAK_SECONDS to go on after the cases that every run has.
class LongRun {
public:
	const uint64_t first_seed = asked("TARNWICK_SOAK_SEED", 1);

	LongRun() {
		if (seconds > 0) {
			limit_time(unsigned(seconds) + 120);
		}
	}
	bool goes_on() const { return std::chrono::steady_clock::now() < end; }

private:
	const uint64_t seconds = asked("TARNWICK_SOAK_SECONDS", 0);
	const std::chrono::steady_clock::time_point end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);

	static uint64_t asked(const char *p_name, uint64_t p_otherwise) {
		const char *text = getenv(p_name);
		return text ? strtoull(text, nullptr, 10) : p_otherwise;
	}
};

} // namespace test
