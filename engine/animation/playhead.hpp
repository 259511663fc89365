#pragma once

#include <godot_cpp/classes/animation.hpp>

#include <functional>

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

	// The last move: two stretches when it passed an end of the clip. After a jump there are none, and only the place
	// counts: a key right there, or after a search also the last one before.
	Stretch passed[2];
	int passed_count = 0;
	bool sought = false;

	void jump(double p_place, bool p_sought = false);
	// Calls p_use with each key that the last move passed.
	void each_key(const Animation::Track &p_track, const std::function<void(const Animation::Key &)> &p_use) const;
	// True once it stands at the end of a clip that doesn't loop.
	bool advance(double p_delta);
	// How long it takes to get there, at normal speed; endless for one that loops.
	double get_time_left() const;
};

// A clip at one moment, and how much it counts beside others.
struct AnimationMoment {
	Playhead head;
	float weight = 1.0;
};

} // namespace godot
