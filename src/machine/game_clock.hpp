#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

namespace running {

// The game's time in its four ways of running, kept for machines that sleep.
class GameClock {
public:
	// Counts the frames of this tree from now on.
	static void follow(SceneTree *p_tree);
	// The clock that runs whenever this node does; null while it is disabled.
	static const double *for_node(const Node *p_node, bool p_physics);
	// Another number for every frame, process or physics, that the game has come to; 0 before the first.
	static uint64_t frame() { return frames; }
	static void release();

private:
	static inline uint64_t frames = 0;

	static void advance(bool p_physics);
};

// Seconds that a machine has run. While it is updated every frame it counts its own frames, and while it sleeps
// it lends its time from the game's clock.
class MachineClock {
public:
	double now() const { return counted + (lent ? *lent - lent_since : 0.0); }
	void advance(double p_delta) { counted += p_delta; }
	bool is_lent() const { return lent; }
	// Null stands still.
	void lend(const double *p_clock) {
		counted = now();
		lent = p_clock;
		lent_since = p_clock ? *p_clock : 0.0;
	}

private:
	double counted = 0.0;
	double lent_since = 0.0;
	const double *lent = nullptr;
};

} // namespace running

} // namespace godot
