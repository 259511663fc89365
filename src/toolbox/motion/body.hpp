#pragma once

#include "toolbox/nodes/dimensions.hpp"

#include "base/addon_scripts.hpp"
#include "kind/work.hpp"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>

namespace godot {

// Calls `then` with a node as the character body that it is. False for any other node, and for none.
//     with_character(node, [&](auto &body) { body.set_velocity(body.get_up_direction() * speed); });
template <typename F>
bool with_character(Object *node, F then) {
	return with_2d_or_3d<CharacterBody2D, CharacterBody3D>(node, then);
}

template <typename Body>
using CollisionOf = std::conditional_t<is_flat<Body>, KinematicCollision2D, KinematicCollision3D>;

// What a body would meet first on a straight way, if it began there. Null when it is free.
template <typename Body, typename Transform>
Ref<CollisionOf<Body>> met_from(Body &body, const Transform &start, const VectorOf<Body> &way) {
	Ref<CollisionOf<Body>> met;
	met.instantiate();
	return body.test_move(start, way, met) ? met : Ref<CollisionOf<Body>>();
}

// Against gravity: below 0 for a body that falls.
template <typename Body>
real_t rising_speed(const Body &body) {
	return body.get_velocity().dot(body.get_up_direction());
}

template <typename Body>
void set_rising_speed(Body &body, double speed) {
	body.set_velocity(body.get_velocity().slide(body.get_up_direction()) + body.get_up_direction() * real_t(speed));
}

// Whether a machine moves it, though perhaps only at intervals.
bool is_walked(const Node &body);
// The physics frame in which the motion step last found it on a floor. Long ago for one that it never did.
int64_t last_frame_on_floor(const Node &body);
void forget_floor(const Node &body);
// Straight out of the wall at which the motion step last found it in mid-air. Nil when that is more frames ago.
Variant wall_of_late(const Node &body, double frames);
void forget_wall(const Node &body);

// TWMachineBase::move_character() for whoever has a body to itself: until it has missed its next update nobody else
// moves it. False when somebody did before, in this frame.
bool move_alone(TWMachineBase &machine, Node &body, bool falls, double delta);
void end_moving_alone(const Node &body);
// The same for whoever leaves it to others where the body goes. While nobody says so, it stands.
void move_undriven(const TWMachineBase &machine, Node &body, bool falls, double delta);
// For whoever sets its velocity and has others move it.
void note_driven(const TWMachineBase &machine, const Node &body);
// For whatever shows a 2D body from several sides. In 3D they turn.
void note_heading(const Node &body, const Vector3 &velocity);
// It goes on with this until it lands, whoever walks it.
void note_thrown(const Node &body, const Variant &velocity);
// The first of the node's children that is a navigation agent.
Node *nav_agent_of(const Node *node);

// The project's, for a body that isn't told its own.
double default_gravity(bool in_2d);
double gravity_or_default(const Object *body, double gravity);
// What really pulls on the body, which may be light or heavy.
double gravity_for(const Object *body, double gravity);

// Whether a character walks or stands, for whatever shows it. Each of these takes null for a node.

// Of a character body, however it is moved, or of any node with such a property. Nil for the rest.
Variant velocity_of(Node *node);
// In 3D up and down don't count. Nothing for a node without a velocity.
std::optional<double> ground_speed_of(Node *node);
// Faster than it drifts when it stands, in pixels or in metres a second.
bool counts_as_moving(const Node *node, double speed);

// A 2D body that floats is seen from above, where nothing falls. Says so, as whoever ticked Falls expects it to.
bool can_fall(TWMachineBase *machine, Object *action, const Node *body);
// For every action with a setting `falls`.
template <typename T>
bool action_falls(const Work<T> &work, const Node *body) {
	return work->falls && can_fall(work.machine, work.holder, body);
}

} // namespace godot
