#pragma once

#include <godot_cpp/classes/animation.hpp>

namespace godot {

// A place in a clip that moves through it.
struct Playhead {
	// A way from one time to another, in either direction. Keys at its start lie behind it already.
	struct Stretch {
		double from;
		double to;
	};

	Ref<Animation> clip;
	double place = 0.0;
	// Turns round where a clip plays to and fro.
	double speed = 1.0;

	// The last move: two stretches when it passed an end of the clip. After a jump there are none, and what counts is
	// the place alone.
	Stretch passed[2];
	int passed_count = 0;

	void jump(double p_place);
	// True once it stands at the end of a clip that doesn't loop.
	bool advance(double p_delta);
	// How long it takes to get there, at normal speed; endless for one that loops.
	double get_time_left() const;
};

} // namespace godot
