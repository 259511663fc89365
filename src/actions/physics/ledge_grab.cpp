/*
 * Carries a character from the wall it is pressed against onto the top of that wall, setting its
 * position directly over a fixed time. go_on gives grab and climb to move_by_itself. grab looks
 * for a top and either keeps the wall, the start and the end in work.kept(), or sends
 * no_ledge_event and finishes. climb works out the position from those places and the progress so
 * far, and at the end settle lets the body find its new floor.
 */
#include "ledge_probe.hpp"

using namespace godot;

class TWLedgeGrabAction : public CharacterAction {
	TW_KIND(TWLedgeGrabAction, TWMachineAction,
			"Catch the top of a wall the character has jumped at, and pull it up onto it. A jump that falls a little short becomes a climb, not a drop. It is a tall step taken slowly. It looks for a top within reach of whatever the character is pressed against, and carries it up and over in the time you give it. While it climbs it holds the state up and nothing else moves the character, so give it a separate state and leave that state on FINISHED. Put it on a CharacterBody2D or a CharacterBody3D. The character has to be against something for there to be a ledge at all, normally because a Move Character in the state before this one was pushing it into the wall.")

	double reach_up = 1.2;
	StringName reach_up_variable;
	double over_the_edge = 0.6;
	double seconds = 0.35;
	StringName grabbed_event;
	StringName no_ledge_event;

	String summary_default() const override {
		return vformat("Climb a ledge up to %s higher", amount_in_line(reach_up, reach_up_variable));
	}

	TW_PLAIN_WARNING_OF(_warn_ledge_grab, Node *body,
			"Ledge Grab on {machine}: {body} is not a character body, and only a CharacterBody2D or CharacterBody3D can climb a ledge.",
			{ "body", name_or_nothing(body) })
};

// The node type with to_local and to_global that matches the body's dimension.
template <typename Body>
using Scenery = std::conditional_t<is_flat<Body>, Node2D, Node3D>;

// Null for a wall that has no place of its own.
template <class Body>
static Scenery<Body> *wall_met_by(Body &body) {
	for (int32_t i = 0; i < body.get_slide_collision_count(); i++) {
		const auto collision = body.get_slide_collision(i);
		// get_wall_normal does not say which collider it belongs to, so the wall is found by
		// comparing normals. No match, or a collider of another type, gives null, and the places
		// are then kept in world coordinates.
		if (collision->get_normal().is_equal_approx(body.get_wall_normal())) {
			return Object::cast_to<Scenery<Body>>(collision->get_collider());
		}
	}
	return nullptr;
}

// False when there is nothing to go on with.
template <class Body>
static bool grab(const Work<TWLedgeGrabAction> &work, Body &body) {
	const double reach = work.number(work->reach_up, work->reach_up_variable);
	// A negative distance over the edge is raised to 0, so the body is not asked to end up short
	// of the ledge.
	const auto top = top_of_wall(body, reach, MAX(work->over_the_edge, 0.0));
	if (!top) {
		work.send(work->no_ledge_event);
		work.finish();
		return false;
	}
	const Scenery<Body> *wall = wall_met_by(body);
	const VectorOf<Body> here = body.get_global_position();
	// The wall may be a lift's, and take the ledge along. Both places are then told as seen from it.
	work.kept() =
			wall ? Array::make(wall, wall->to_local(here), wall->to_local(*top)) : Array::make(Variant(), here, *top);
	body.set_velocity(VectorOf<Body>());
	return send_and_go_on(work, work->grabbed_event, body);
}

// A body that was put somewhere knows of the floor only once it has moved against it.
template <class Body>
static void settle(Body &body, double delta) {
	// The speed is chosen so that one step covers the snap length: 0.1 at a delta of 1/60 gives 6
	// per second downwards. The lower limits keep the push from being zero and the division from
	// being by zero.
	const double way = MAX(double(body.get_floor_snap_length()), 0.001);
	body.set_velocity(-body.get_up_direction() * real_t(way / MAX(delta, an_instant)));
	body.move_and_slide();
	// The push was there just to touch the floor, and must not carry over into the next movement.
	body.set_velocity(VectorOf<Body>());
}

// Straight up in the first half of the time, across in the second.
template <class Body>
static void climb(const Work<TWLedgeGrabAction> &work, Body &body, double delta) {
	using Vector = VectorOf<Body>;
	const Array way_up = work.kept();
	const auto *wall = way_up.is_empty() ? nullptr : Object::cast_to<Scenery<Body>>(object_in(way_up[0]));
	// A wall kept as nil is fine, as the places are then in the world. One kept as an object that
	// can't be found any more has been freed, and places told as seen from it mean nothing, so the
	// climb ends. So does one without its three kept values.
	if (way_up.size() != 3 || (!wall && way_up[0].get_type() == Variant::OBJECT)) {
		return work.finish();
	}
	// Converted anew on each update, so the whole path follows a wall that moves or turns.
	const auto in_the_world = [&](const Variant &place) {
		const Vector told = as_vector_of(body, place);
		return wall ? wall->to_global(told) : told;
	};
	// Keeps a time of zero or less from dividing by zero. Progress is capped at the same value, so
	// share stops at exactly 1.
	const double duration = MAX(work->seconds, an_instant);
	work.progress() = MIN(work.progress() + delta, duration);
	const real_t share = real_t(work.progress() / duration);
	const Vector from = in_the_world(way_up[1]);
	const Vector way = in_the_world(way_up[2]) - from;
	// Splits the way into the part across and, by subtraction, the part along up.
	const Vector across = way.slide(body.get_up_direction());
	// For a ledge 1.2 up and 0.6 across, a share of 0.25 gives 0.6 up and 0 across, and 0.75 gives
	// 1.2 up and 0.3 across. Setting the position checks no collisions, so going up first is what
	// takes the body round the edge and not through the wall.
	body.set_global_position(
			from + (way - across) * MIN(2 * share, real_t(1)) + across * MAX(2 * share - 1, real_t(0)));
	body.set_velocity(Vector());
	// settle needs the final position, so it comes after the last placement and before the state
	// can move on.
	if (share >= 1) {
		settle(body, delta);
		work.finish();
	}
}

static void go_on(Work<TWLedgeGrabAction> &work, double delta) {
	const auto begin = [&](auto &body) { return grab(work, body); };
	// A false result is taken to mean that body_path leads to no character body, and the action
	// gives up with its warning.
	if (!move_by_itself(work, begin, [&](auto &body) { climb(work, body, delta); })) {
		TW_GIVE_UP(work, _warn_ledge_grab, work.node(work->body_path));
	}
}

TW_DESCRIBE(TWLedgeGrabAction) {
	kind.update<go_on>();

	TW_SETTING(body_path, "The character body to pull up. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(reach_up,
			"The highest top it can pull itself onto, measured up from where the character is, in metres in 3D or pixels in 2D. Anything above this is out of reach and stays a wall.")
			.metres();
	TW_SETTING(
			reach_up_variable, "Read the reach from this variable instead, so a stronger character can climb higher.");
	TW_SETTING(over_the_edge,
			"How far over the edge it ends up, in metres in 3D or pixels in 2D. Enough for it to stand on the ledge, not teeter on the lip.")
			.metres();
	TW_SETTING(seconds, "How long the pull-up takes, in seconds. Longer reads as an effort, shorter as a vault.")
			.seconds();
	TW_SETTING(grabbed_event,
			"Event sent as it catches the ledge, for a grunt or a change of animation. Empty sends nothing.");
	TW_SETTING(no_ledge_event,
			"Event sent instead when there is no ledge within reach, so the template can go back to falling. Empty sends nothing, and the action finishes right away either way.");
}
