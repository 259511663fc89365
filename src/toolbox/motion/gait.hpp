#pragma once

#include "fast_lane.hpp"
#include "lane_settings.hpp"
#include "steering.hpp"

#include "kind/kind.hpp"

namespace godot {

// What all actions have in common that walk a character. How fast it goes at first is each one's own.
class WalkingAction : public PhysicsAction {
public:
	NodePath body_path;
	double speed;
	StringName speed_variable;
	bool turn_to_face = true;
	double turn_speed = 10;
	bool falls = true;

	explicit WalkingAction(double p_speed) : speed(p_speed) {}
};

inline constexpr const char *falls_on_the_way_help =
		"Pulled down by gravity on the way. Turn it off for a top-down game. A 2D body whose Motion Mode is Floating is seen from above and never falls, even with this ticked.";
inline constexpr const char *falls_help =
		"Pulled down by gravity. Turn it off for a top-down game. A 2D body whose Motion Mode is Floating is seen from above and never falls, even with this ticked.";

template <typename T>
void declare_speed(Kind<T> &kind, const char *help) {
	kind.template setting<&T::speed>("speed", help).metres();
	kind.template setting<&T::speed_variable>("speed_variable", "Read the speed from this variable instead.");
}

template <typename T>
void declare_turning_and_falling(Kind<T> &kind, const char *turning, const char *falling = falls_on_the_way_help) {
	kind.template setting<&T::turn_to_face>("turn_to_face", turning);
	kind.template setting<&T::turn_speed>("turn_speed",
				"How quickly it turns to face the way it goes. Higher is quicker. 10 has it round in about a fifth of a second, and 2 is a slow, heavy turn of about a second.")
			.range("0,30,0.1,or_greater,hide_slider");
	kind.template setting<&T::falls>("falls", falling);
}

template <typename T>
double speed_of(const Work<T> &work) {
	return work.number(work->speed, work->speed_variable);
}

// The lane only puts plain nodes from place to place, in every frame and by settings that don't change.
template <typename T>
bool suits_the_lane(const Work<T> &work, const Node *body, LaneSettings &known) {
	if (work->turn_to_face || work->get_update_interval() > 0 || !known.say_all_of(*work)) {
		return false;
	}
	const bool is_plain = Object::cast_to<Node2D>(body)
			? !Object::cast_to<PhysicsBody2D>(body)
			: Object::cast_to<Node3D>(body) && !Object::cast_to<PhysicsBody3D>(body);
	return is_plain && !nav_agent_of(body);
}

// The slot gets no more updates. False when there is no lane.
template <typename T>
bool hand_to_the_lane(const Work<T> &work, Node *body, fast_lane::Task job) {
	TWFastLane *lane = TWFastLane::of(work.machine);
	if (lane) {
		note_moved_by_position(body);
		work.machine->rest_in_lane(work.index, lane, lane->add(true, work.machine, body, std::move(job), work.index));
	}
	return lane;
}

} // namespace godot
