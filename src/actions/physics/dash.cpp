/*
 * Carries a character body along a straight line for a set time, then zeroes its velocity and
 * finishes. set_off decides whether a dash may start and which way it goes, and dash_on moves the
 * body a step at a time and counts the time used in the work's progress. The direction is worked
 * out once and kept, so turning midway doesn't bend the path. When each body last dashed is held
 * in last_dashes, outside the state, and is written only once a dash has been granted.
 */
#include "base/beside.hpp"
#include "base/carried.hpp"
#include "base/physics_frame.hpp"
#include "character_move.hpp"
#include "toolbox/motion/facing.hpp"

using namespace godot;

// Picks the warning in _warn_dash, so the two must stay in the same order.
enum { NO_CHARACTER, NO_DIRECTION };

class TWDashAction : public CharacterAction {
	TW_KIND(TWDashAction, TWMachineAction,
			"Throw a character a set distance in a straight line, quickly: a dash, a dodge, a lunge or an air dash. It holds the state up until it is there and then stops dead. It moves the body itself, so give it a state of its own, with no Move Character beside or above it, and leave that state on FINISHED.")

	TW_ENUM(Way, THE_WAY_IT_IS_MOVING, THE_WAY_IT_IS_FACING, A_DIRECTION, TOWARD_A_NODE)

	Way way = THE_WAY_IT_IS_MOVING;
	// May hold two numbers or three. fit_for turns either into the kind of vector the body needs.
	Variant direction = Vector2();
	StringName direction_variable;
	NodePath toward_path;
	StringName toward_variable;
	double distance = 4.0;
	StringName distance_variable;
	double seconds = 0.2;
	bool ignores_gravity = true;
	double wait_between = 0.0;
	bool one_until_it_lands = false;
	StringName dashed_event;
	StringName refused_event;

	String summary_default() const override {
		// In the order of Way, as are the cases of way_to_nowhere.
		static constexpr const char *lines[] = { "Dash {far} the way it is going", "Dash {far} ahead",
			"Dash {far} along {direction}", "Dash {far} at {node}" };
		return line_for(way, lines,
				{ { "far", amount_in_line(distance, distance_variable) }, { "node", name_in_line(toward_path) },
						{ "direction", name_or(direction_variable, "a direction") } },
				THE_WAY_IT_IS_MOVING);
	}

	TW_WARNING(_warn_dash, TWMachineBase *m, int32_t index, int32_t which, Object *body) {
		static constexpr Warning warnings[] = {
			"Dash on {machine}: {body} is not a character body, and only a CharacterBody2D or CharacterBody3D can dash.",
			"Dash on {machine}: there is nowhere to dash. It is set to go {way}, and that works out to no direction at all.",
		};
		report_warning(warnings, which, m, index,
				{ { "body", name_or_nothing(Object::cast_to<Node>(body)) }, { "way", way_to_nowhere() } });
	}

	const char *way_to_nowhere() const {
		switch (way) {
			case THE_WAY_IT_IS_MOVING:
				return "the way it is moving, and it is standing still";
			case THE_WAY_IT_IS_FACING:
				return "the way it is facing";
			case A_DIRECTION:
				return "along a direction, and that direction is nothing";
			default:
				return "at a node, and there is no such node";
		}
	}
};

// Whether it may dash.

namespace {

// The clock serves wait_between, and the frame serves one_until_it_lands.
struct LastDash {
	Stopwatch since;
	int64_t frame = 0;
};

} // namespace

// Of each body with each action. The wait between two dashes outlasts the state they are made in.
static Beside<std::map<uint64_t, LastDash>> last_dashes;

// Replaces the entry of the dash before. A refused dash never gets here, so pressing again too
// early doesn't start the wait anew.
static void note_dash(const Work<TWDashAction> &work, const Node &body) {
	last_dashes.of(&body)[work.holder->get_instance_id()] = { Stopwatch(running::GameClock::for_node(&body, true)),
		physics_frame() };
}

static bool is_too_soon(const Work<TWDashAction> &work, const Node &body) {
	const auto &own = last_dashes.of(&body);
	const auto last = own.find(work.holder->get_instance_id());
	if (last == own.end()) {
		return false;
	}
	// It never runs for a body that was disabled as it dashed.
	const Stopwatch &since = last->second.since;
	// Either rule alone is enough to refuse. With a wait of 1 second, a dash 0.4 seconds after the
	// last is too soon. For the landing rule, a dash noted in frame 500 needs floor contact in
	// frame 501 or later: the <= keeps the floor it set off from from counting as a landing.
	return (since.is_running() && !is_time_over(since.seconds(), work->wait_between)) ||
			(work->one_until_it_lands && last_frame_on_floor(body) <= last->second.frame);
}

// Where to.

static Vector2 fit_for(const CharacterBody2D &, const Variant &way) {
	return as_vector2(way);
}

// A flat direction lies on the ground, or on the screen for a body that is seen from the side.
static Vector3 fit_for(const CharacterBody3D &body, const Variant &way) {
	if (way.get_type() != Variant::VECTOR2) {
		return as_vector3(way);
	}
	const Vector2 flat = way;
	// Y points down in 2D, so (0, -1) becomes (0, 1, 0), up, for a body seen from the side, and
	// (0, 0, -1) for the others.
	return is_side_on(&body) ? Vector3(flat.x, -flat.y, 0) : Vector3(flat.x, 0, flat.y);
}

template <class Body>
static VectorOf<Body> way_it_moves(const Body &body) {
	// Seen from above, both axes are real directions. Otherwise the part along the up direction is
	// taken out, so that a jump or a fall doesn't tilt the dash: (300, 400) with up at (0, -1)
	// becomes (300, 0). A body that only falls has no direction left and is refused.
	const bool is_seen_from_above =
			is_flat<Body> && (body.get_motion_mode() == Body::MOTION_MODE_FLOATING || !is_side_on(&body));
	return is_seen_from_above ? body.get_velocity() : body.get_velocity().slide(body.get_up_direction());
}

template <class Body>
static VectorOf<Body> way_to_node(const Work<TWDashAction> &work, const Body &body) {
	// With neither a variable nor a path set, no node is looked up and there is no goal.
	const bool is_picked = !is_empty(work->toward_variable) || !work->toward_path.is_empty();
	const Node *goal = is_picked ? work.node(work->toward_path, work->toward_variable) : nullptr;
	if (!has_a_place(goal)) {
		return VectorOf<Body>();
	}
	VectorOf<Body> offset = as_vector_of(body, position_of(goal)) - body.get_global_position();
	// Keeps the dash level in 3D: a goal 3 metres along x and 4 up gives (3, 0, 0). One straight
	// overhead gives zero, which set_off refuses.
	if (!is_flat<Body>) {
		offset.y = 0;
	}
	return offset;
}

template <class Body>
static VectorOf<Body> way_to_dash(const Work<TWDashAction> &work, Body &body) {
	switch (work->way) {
		case TWDashAction::THE_WAY_IT_IS_MOVING:
			return way_it_moves(body);
		case TWDashAction::THE_WAY_IT_IS_FACING:
			return fit_for(body, addon::move.call(TW_NAME("facing"), &body));
		case TWDashAction::A_DIRECTION:
			return fit_for(body, work.value(work->direction, work->direction_variable));
		case TWDashAction::TOWARD_A_NODE:
			return way_to_node(work, body);
		default:
			return VectorOf<Body>();
	}
}

// The dash itself.

static bool refuse(const Work<TWDashAction> &work) {
	// The false is handed straight on by set_off, as its own answer.
	work.send(work->refused_event);
	work.finish();
	return false;
}

// False when there is nothing to go on with.
template <class Body>
static bool set_off(const Work<TWDashAction> &work, Body &body) {
	// Comes before the direction is worked out, so a dash refused for the wait gives no warning
	// about where to go.
	if (is_too_soon(work, body)) {
		return refuse(work);
	}
	const VectorOf<Body> way = unit_along(way_to_dash(work, body));
	if (way == VectorOf<Body>()) {
		TW_WARN(work, _warn_dash, NO_DIRECTION, &body);
		return refuse(work);
	}
	// The time and the direction are both stored before the event goes out, so whatever answers it
	// finds the dash already on record.
	note_dash(work, body);
	work.kept() = way;
	return send_and_go_on(work, work->dashed_event, body);
}

template <class Body>
static void dash_on(const Work<TWDashAction> &work, Body &body, double delta) {
	// At least an instant, so that a dash of zero seconds still has a step to make and nothing is
	// divided by zero.
	const double left = MAX(work->seconds - work.progress(), an_instant);
	const double step = MIN(delta, left);
	// A frame without any time in it can't end the dash.
	const bool is_last = step > 0 && work.is_over(delta, left);

	// For 4 metres in 0.2 seconds this is 20 metres a second. If a frame lasts 0.15 seconds, the
	// first covers 3 metres. The second has 0.05 due, a third of the frame, so it goes at 6.67 and
	// covers the last metre.
	double speed = work.number(work->distance, work->distance_variable) / MAX(work->seconds, an_instant);
	if (delta > 0) {
		// The last step covers only what is still due.
		speed *= step / delta;
	}
	const bool falls = !work->ignores_gravity;
	// Only downward speed is carried on. A body that was rising loses its rise as it dashes, and
	// one falling at 3 goes on at 3.
	const real_t fall = falls ? MIN(rising_speed(body), real_t(0)) : real_t(0);
	const VectorOf<Body> way = as_vector_of(body, work.kept());
	body.set_velocity(way * real_t(finite_or_zero(speed)) + body.get_up_direction() * fall);
	if (!move_alone(*work.machine, body, falls, delta) && !is_carried(&body)) {
		// It was walked before in the frame in which it sets off.
		return;
	}
	// Reached only when the frame's move counts, so a frame that is skipped above takes nothing
	// off the distance.
	work.progress() += step;
	if (is_last) {
		// Before finishing, so the next state doesn't inherit the speed of the dash.
		body.set_velocity(VectorOf<Body>());
		work.finish();
	}
}

static void go_on(Work<TWDashAction> &work, double delta) {
	// Both lambdas take auto, so the same steps are built for 2D and 3D bodies.
	const auto begin = [&](auto &body) { return set_off(work, body); };
	if (!move_by_itself(work, begin, [&](auto &body) { dash_on(work, body, delta); })) {
		TW_GIVE_UP(work, _warn_dash, NO_CHARACTER, work.node(work->body_path));
	}
}

static void stop(Work<TWDashAction> &work) {
	// Runs on leaving the state, so a dash that is cut short midway also gives up its hold on the
	// body.
	with_character(work.node(work->body_path), [](Node &body) { end_moving_alone(body); });
}

TW_DESCRIBE(TWDashAction) {
	kind.update<go_on>();
	kind.exit<stop>();

	TW_SETTING(body_path, "The character body that dashes. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(way, "Which way it dashes. The way is taken as it sets off, and kept to the end.");
	TW_SETTING(direction,
			"The direction to dash in. Its length doesn't count. In 3D two numbers lie along the ground, or on the screen for a character seen from the side.")
			.declared(Variant::VECTOR2)
			.shown_for<&self_type::way, A_DIRECTION>();
	TW_SETTING(direction_variable,
			"Read the direction from this variable instead, such as the one Get Input Vector fills in.")
			.shown_for<&self_type::way, A_DIRECTION>();
	TW_SETTING(toward_path, "The node to dash at. In 3D it dashes level, however high the node is.")
			.shown_for<&self_type::way, TOWARD_A_NODE>();
	TW_SETTING(toward_variable, "Dash at the node held in this variable instead.")
			.shown_for<&self_type::way, TOWARD_A_NODE>();
	TW_SETTING(distance, "How far it goes, in metres in 3D or pixels in 2D.").metres();
	TW_SETTING(distance_variable, "Read the distance from this variable instead.");
	TW_SETTING(seconds, "How long it takes, in seconds. Zero covers the whole distance in one step.").seconds();
	TW_SETTING(ignores_gravity, "It doesn't fall while it dashes, so it can cross a gap. Off, it goes on falling.");
	TW_SETTING(wait_between, "Seconds from the start of one dash until it may dash again. Zero allows it at once.")
			.seconds();
	TW_SETTING(one_until_it_lands, "After a dash it has to touch the floor before it may dash again.");
	TW_SETTING(dashed_event, "Event sent as it sets off. Empty sends nothing.");
	TW_SETTING(refused_event,
			"Event sent instead when it is too soon for another dash, or there is no way to go. Empty sends nothing.");
}
