#pragma once

#include "base/enrolled.hpp"

#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/node.hpp>

namespace godot {

class TWMachineBase;

// A node works by its own process mode, or by that of the nearest above it that has one. This is that node: null when
// none has, for then it works while the game isn't paused.
Node *decides_for(Node *node);
// Whether it works while the game is paused.
bool runs_through_pause(const Node *node);
// False while the game's pause, a disabled node above or whoever has paused the machine itself keeps it from going on.
bool goes_on(const TWMachineBase *machine);

// How many physics frames a node has gone on for since the one with this number. The engine counts on while the game is
// paused and most nodes stand still: so whatever is remembered from one frame to a later one is measured by this, and
// physics_frame() only tells what was done in the same. Without a node these are the steps that the physics has done.
//     known.met_wall_in = physics_frame();
//     return frames_lived_since(known.met_wall_in, &body) <= frames ? known.wall : Variant();
int64_t frames_lived_since(int64_t p_frame, const Node *p_node = nullptr);

// How long the frame has taken the game: for whoever is called in one, but isn't told.
double frame_seconds();

// Sums of frames come out a little wrong: six sixtieths of a second are a little less than a tenth.
constexpr double rounding_of_time = 0.000001;
// Whoever counts a time that something has to wait for asks Work::is_over(), which also carries over what is left.
inline bool is_time_over(double p_passed, double p_seconds) {
	return p_passed >= p_seconds - rounding_of_time;
}

// The machine that runs the design of which this one works through a part, or itself. They go on and stand still
// together.
TWMachineBase *whole_around(TWMachineBase *machine);

// What comes from outside, as a press of the player's does, comes between two frames. It is heard in the next process
// frame and in the next physics step.
struct Moment {
	// None yet.
	int64_t frame = -1;
	int64_t step = -1;

	static Moment now();
	// Grows with every frame, process or physics, and is at least 1.
	int64_t number() const { return frame + step; }
	// Whether what came then is heard in the frame that asks.
	bool is_now() const;
};

// When the player last pressed something, let go of it or turned the wheel. Actions that wait for it are updated then,
// whatever their interval: see TWMachineBase::hear_player().
extern Moment player_acted;

// Whether a machine stood still when this came: paused with the game or by itself, switched off, out of the tree, or
// not begun yet.
bool stood_still_at(const TWMachineBase *machine, const Moment &moment);
bool has_begun_since(const TWMachineBase *machine, const Moment &moment);

// Looks in every process frame, also in a pause, from the first machine on.
struct EachFrame : Enrolled<EachFrame> {
	explicit EachFrame(void (*p_look)(), bool p_in_physics_too = false) :
			look(p_look), in_physics_too(p_in_physics_too) {}

	void (*const look)();
	const bool in_physics_too;
};

// Counts seconds of a clock from now on.
class Stopwatch {
public:
	// Null stands still.
	explicit Stopwatch(const double *p_clock = nullptr) : clock(p_clock), since(p_clock ? *p_clock : 0.0) {}
	bool is_running() const { return clock; }
	double seconds() const { return clock ? *clock - since : 0.0; }

private:
	const double *clock;
	double since;
};

namespace running {

// The game's time in its ways of running.
class GameClock {
public:
	// Counts the frames of this tree from now on.
	static void follow(SceneTree *p_tree);
	// The clock that runs whenever this node does; null while it is disabled. It follows the time scale.
	static const double *for_node(const Node *p_node, bool p_physics);
	// Another number for every frame, process or physics, that the game has come to; 0 before the first.
	static uint64_t frame() { return frames; }
	// The seconds from the frame before to the one that the game has come to, at the speed that it has by now.
	static double delta(bool p_physics) { return deltas[p_physics] * change_of_speed; }
	// The same as the engine tells them, tweens too: at the speed that the frame began with.
	static double told(bool p_physics) { return deltas[p_physics]; }
	// Whoever sets the time scale says so.
	static void follow_speed();
	// Since the frame began. The engine goes on at the speed from before until the next process frame has come, which
	// can be longer than a hit stop.
	static bool has_new_speed() { return change_of_speed != 1.0; }
	// The speed that the process frame, and the physics frames before it, began with.
	static inline double speed_before = 1.0;
	// How long that time of the game's takes the player, whose hand is no quicker in fast forward.
	static double for_player(double p_seconds) { return speed_before > 0.0 ? p_seconds / speed_before : 0.0; }
	// How much of a tween that begins now passes at once: the engine tells tweens of a frame after all others, and of
	// the whole of it.
	static double told_at_once(bool p_physics);
	// One has ended, so the others have been told as well.
	static void tweens_are_told() { tweens_told_in = frames; }

private:
	static inline uint64_t frames = 0;
	static inline uint64_t tweens_told_in = 0;
	static inline double deltas[2] = {};
	static inline double change_of_speed = 1.0;

	static void advance(bool p_physics);
	static void hear_player(const Ref<InputEvent> &p_event);
	static void read_delta(const SceneTree *p_tree, bool p_physics);
};

// What is looked at once in a frame, for all who ask in it.
template <typename T>
class OnceAFrame {
public:
	template <typename F>
	const T &get(F look) {
		const uint64_t now = GameClock::frame();
		if (now == 0 || frame != now) {
			// Looking may lead to the same question.
			const T seen = look();
			known = seen;
			frame = now;
		}
		return known;
	}
	void forget() { frame = 0; }

private:
	T known = {};
	uint64_t frame = 0;
};

// Seconds that a machine has run. While it is updated every frame it counts its own frames, and while it sleeps
// it lends its time from the game's clock.
class MachineClock {
public:
	double now() const { return counted + lent.seconds(); }
	void advance(double p_delta) { counted += p_delta; }
	bool is_lent() const { return lent.is_running(); }
	// Null stands still.
	void lend(const double *p_clock) {
		counted = now();
		lent = Stopwatch(p_clock);
	}

private:
	double counted = 0.0;
	Stopwatch lent;
};

} // namespace running

} // namespace godot
