#pragma once

#include "gait.hpp"

namespace godot {

// A walk that is over when it comes to a place, or gets no further: at the edge of a floor, at the end of a path that
// stops short, or at whatever stands in the way.

// Where the body last got on, and how long ago.
struct Headway {
	std::optional<Vector3> from;
	double seconds_since = 0;
};

// As the walk sets out.
void note_setting_out(Headway &last, const Node *body);
// For a second the body hasn't got so far from where it was.
bool is_stuck(Headway &last, const Node *body, const Walker &walker, double headway, double delta);

// One frame of it. The goal is who or what is at the place, if anything.
template <typename T>
Walk walk_as_far_as_possible(const Work<T> &work, const Node *body, const Walker &walker, const Vector3 &place,
		AtEdge at_edge, double headway, double delta, Node *goal = nullptr) {
	const double out_of_reach_by = walker.out_of_reach_by(place, work->arrive_within, goal);
	const Walk walk = walker.steer_to(place, speed_of(work), out_of_reach_by, at_edge);
	if (walk != Walk::GOES_ON || !is_stuck(work.template remembered<Headway>(), body, walker, headway, delta)) {
		return walk;
	}
	walker.stand_still();
	return Walk::IS_HELD_UP;
}

inline bool is_over(Walk walk) {
	return walk != Walk::GOES_ON && walk != Walk::WAITS;
}

} // namespace godot
