/*
 * Measures how far a change of some property moves a character, and leaves the velocity of that
 * step in the character's KnownBody. change() compares the place before and after, and note()
 * divides the way by the time.
 */
#include "stride.hpp"

#include "body.hpp"
#include "known_body.hpp"
#include "placing.hpp"

#include "base/physics_frame.hpp"
#include "toolbox/nodes/claims.hpp"

using namespace godot;

void Stride::change(Object *p_object, const StringName &p_property, const Variant &p_value, const Variant &p_goal,
		double p_seconds) const {
	Node *body = nullptr;
	with_character(p_object, [&](Node &character) { body = character.is_inside_tree() ? &character : nullptr; });
	if (!body) {
		return change_or_move_for_good(p_object, p_property, p_value);
	}
	const HeldNode held(body);
	const NudgesOff bare(body);
	const Vector3 from = Place::of(body).at;
	change_or_move_for_good(p_object, p_property, p_value);
	if (held.get() && body->is_inside_tree()) {
		// The step that reaches the goal is noted with 0 seconds, so note() keeps the velocity of
		// the step before it and only starts the stopwatch anew.
		note(body, Place::of(body).at - from, p_value == p_goal ? 0 : p_seconds);
	}
}

void Stride::note(Node *p_body, const Vector3 &p_way, double p_seconds) const {
	if (p_seconds > 0) {
		last->velocity = p_way / real_t(p_seconds);
		last->seconds = MAX(last->seconds, p_seconds);
	}
	if (last->velocity != Vector3() && with_character(p_body, [](auto &) {})) {
		last->body = p_body->get_instance_id();
		last->since = Stopwatch(running::GameClock::for_node(p_body, is_physics_frame()));
		KnownBody::of(*p_body).stride = last;
		note_heading(*p_body, last->velocity);
	}
}
