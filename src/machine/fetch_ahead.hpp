#pragma once

#include "interpreter.hpp"

#include <utility>
#include <vector>

namespace godot {

namespace running {

// Thousands of machines lie scattered over the memory, and each would wait for its own to come from there. They get
// their frames in the same order again and again: so while one works, the processor fetches what the next but one will
// look at.
class Ahead {
public:
	Ahead() { order.reserve(64); }

	void come_to(const Interpreter &p_interpreter) {
		if (std::exchange(frame, GameClock::frame()) != GameClock::frame()) {
			place = 0;
		}
		if (place == order.size()) {
			order.emplace_back();
		}
		order[place++] = { &p_interpreter, p_interpreter.root, p_interpreter.machine };
		if (place + 1 < order.size()) {
			const Places &next = order[place + 1];
			// As many lines of memory as a frame mostly reads there.
			fetch(next.interpreter, 5);
			fetch(next.run, 2);
			fetch(next.machine, 1);
		}
	}

private:
	// Never looked into: whoever was there may be gone.
	struct Places {
		const void *interpreter;
		const void *run;
		const void *machine;
	};
	std::vector<Places> order;
	size_t place = 0;
	uint64_t frame = 0;

	static void fetch(const void *p_from, int p_lines) {
		constexpr int line = 64;
		for (int i = 0; i < p_lines; i++) {
			__builtin_prefetch(static_cast<const char *>(p_from) + i * line);
		}
	}
};

} // namespace running

} // namespace godot
