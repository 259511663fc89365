#pragma once

#include "toolbox/motion/gait.hpp"
#include "toolbox/motion/walking.hpp"

namespace godot {

// A walk that is over when it comes to a place, or gets no further: at the edge of a floor, at the end of a path that
// stops short, or at whatever stands in the way.

// Where the body last got on, and how long ago. Nowhere between two walks.
struct Headway {
	std::optional<Vector3> from;
	double seconds_since = 0;
};

// One frame of it. The goal is who or what is at the place, if anything. It is held up when for a second it hasn't got
// so far from where it was.
template <typename T>
Walk walk_as_far_as_possible(const Work<T> &work, Node *body, const Walker &walker, const Vector3 &place,
		AtEdge at_edge, double headway, double delta, Node *goal = nullptr) {
	Headway &last = work.template remembered<Headway>();
	const double out_of_reach_by = walker.out_of_reach_by(place, work->arrive_within, goal);
	// As the last frame has left it: once it moves, the engine has to be asked again where it is.
	const bool got_on = !last.from || walker.distance_to(*last.from) >= headway;
	const Walk walk = walker.steer_to(place, speed_of(work), out_of_reach_by, at_edge);
	// Nothing stands in the way of what is moved by its position.
	const bool may_be_held_up = walk == Walk::GOES_ON && with_character(body, [&](const auto &own) {
		if (last.from) {
			// What he stands on may go another way.
			*last.from += in_3d(own.get_platform_velocity()) * real_t(delta);
		}
	});
	if (!may_be_held_up) {
		last = {};
	} else if (got_on) {
		// Also who is to get nowhere, by a speed of 0.
		last = { Place::of(body).at };
	} else if ((last.seconds_since += delta) >= 1) {
		last = {};
		walker.stand_still();
		return Walk::IS_HELD_UP;
	}
	return walk;
}

inline bool is_over(Walk walk) {
	return walk != Walk::GOES_ON && walk != Walk::WAITS;
}

} // namespace godot
