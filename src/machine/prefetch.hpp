#pragma once

#include "game_clock.hpp"

#include <array>
#include <cstdint>
#include <utility>
#include <vector>

namespace godot {

namespace running {

constexpr size_t line_of_memory = 64;

// Thousands of machines and bodies lie scattered over the memory, and each would wait for its own to come from there.
// They have their turns in the same order in every frame: so while one works, the processor fetches what the next but
// one will look at. `Lines` tells, for each place that a turn looks at, how much it mostly reads there.
//     static Prefetch<5, 2> upcoming;
//     upcoming.come_to({ this, root });
template <int... Lines>
class Prefetch {
public:
	// Never looked into: whoever was there may be gone.
	using Places = std::array<const void *, sizeof...(Lines)>;

	Prefetch() { order.reserve(64); }

	void come_to(const Places &p_places) {
		if (std::exchange(frame, GameClock::frame()) != GameClock::frame()) {
			place = 0;
		}
		if (place == order.size()) {
			order.emplace_back();
		}
		order[place++] = p_places;
		if (place + 1 < order.size()) {
			const void *const *next = order[place + 1].data();
			(fetch(*next++, Lines), ...);
		}
	}

private:
	std::vector<Places> order;
	size_t place = 0;
	uint64_t frame = 0;

	// Also from nowhere: it does nothing then.
	static void fetch(const void *p_from, int p_lines) {
		for (int i = 0; i < p_lines; i++) {
			__builtin_prefetch(reinterpret_cast<const void *>(uintptr_t(p_from) + i * line_of_memory));
		}
	}
};

} // namespace running

} // namespace godot
