/*
 * Each update drives the character at right angles to the line to its target, adds a push inward
 * or outward when a radius is set, and then moves it once and turns it to the target. The way
 * round and the seconds until the next reversal lie in Memory, which start() fills and way_round()
 * counts down. Without a target the character stands still, and a body that isn't a character only
 * gets a warning.
 */
#include "base/dice.hpp"
#include "dealt_with.hpp"

using namespace godot;

class TWStrafeAroundAction : public DealingAction {
	TW_KIND(TWStrafeAroundAction, TWMachineAction,
			"Keep circling what it is dealing with. Two enemies circling opposite ways look like a pack hunting for an opening. Put it beside Keep Distance. That one decides how far away, and this one decides where round. It never holds a state up.")

	TWStrafeAroundAction() : DealingAction(2.5) {}

	TW_ENUM(Way, EITHER, CLOCKWISE, ANTICLOCKWISE)

	Way way = EITHER;
	double radius = 0.0;
	double change_direction_every = 3.0;
	double random_extra = 2.0;

	struct Memory {
		// 1 for clockwise, -1 for the other way.
		double way_round = 0;
		double seconds_left = 0;
	};

	String summary_default() const override {
		return vformat("Circle it at %s", radius > 0 ? vformat("%s out", number(radius)) : number(speed));
	}
};

// With the defaults of 3 and 2 this is between 3 and 5 seconds, rolled afresh for each stretch.
static double time_to_turn_round(const TWStrafeAroundAction &strafe) {
	return strafe.change_direction_every + roll_up_to(strafe.random_extra);
}

static void start(Work<TWStrafeAroundAction> &work) {
	// Only EITHER gets as far as the dice: CLOCKWISE is settled by the first test, and
	// ANTICLOCKWISE fails both.
	const bool is_clockwise = work->way == TWStrafeAroundAction::CLOCKWISE ||
			(work->way != TWStrafeAroundAction::ANTICLOCKWISE && roll_chance(0.5));
	work.own() = { is_clockwise ? 1.0 : -1.0, time_to_turn_round(*work) };
}

// This also counts the time down, so it must be called no more than once a step, or the character
// would turn round too early.
static real_t way_round(const Work<TWStrafeAroundAction> &work, double delta) {
	auto &own = work.own();
	// With a time of zero the countdown isn't touched at all and the first way round stays for
	// good.
	if (work->change_direction_every > 0 && (own.seconds_left -= delta) <= 0) {
		own = { -own.way_round, time_to_turn_round(*work) };
	}
	return real_t(own.way_round);
}

// A quarter turn that keeps the length. In 2D (1, 0) becomes (0, -1): with the target to the right
// the character goes up the screen, which is clockwise. In 3D the height is dropped, so that the
// sidestep stays level.
static Vector3 across(const Vector3 &way, bool in_2d) {
	return in_2d ? Vector3(way.y, -way.x, 0) : Vector3(way.z, 0, -way.x);
}

static void strafe(Work<TWStrafeAroundAction> &work, double delta) {
	Node *body = work.node(work->body_path);
	const Node *target = dealt_with_in_the_world(work, body);
	if (!body || !body->is_inside_tree()) {
		return;
	}
	const Walker walker(work, body, delta);
	if (!target) {
		return walker.stand_still();
	}
	if (!walker.is_character()) {
		return TW_WARN(work, _warn_not_character, body);
	}
	const Vector3 toward = walker.direction_to(Place::of(target).at);
	const double speed = speed_of(work);
	walker.drive_along(across(toward * way_round(work, delta), walker.is_in_2d()), speed);
	if (work->radius > 0) {
		// Slower and slower for the last of the way, and never past the ring.
		const double too_far = distance_between(body, target) - work->radius;
		// Beyond the ring too_far is positive and pushes toward the target, inside it is negative
		// and pushes away. At a speed of 2.5 and 0.4 too far out the push is 2.5 * 0.4 = 1. The
		// limit is the speed that would close the gap in exactly this step, and with no time
		// passed it is 0, which also avoids a division by zero.
		const double fastest = delta > 0 ? Math::abs(too_far) / delta : 0;
		walker.drive_along(toward, CLAMP(speed * CLAMP(too_far, -1.0, 1.0), -fastest, fastest));
	}
	// Comes after both drives, so that the sidestep and the push go into the same move.
	walker.move();
	walker.face(toward);
}

TW_DESCRIBE(TWStrafeAroundAction) {
	kind.does_once<start>();
	kind.update<strafe>();

	TW_SETTING(body_path, "The character. Leave empty for Self, the node this Machine works on.");
	declare_target(kind, "Circle whatever is in this variable instead of what the Perception node found.");
	TW_SETTING(way, "Which way round.");
	TW_SETTING(radius,
			"How far out to circle. Zero keeps whatever distance it is already at, so use 0 beside Keep Distance.")
			.amount();
	declare_speed(kind, "How fast it sidesteps.");
	TW_SETTING(change_direction_every,
			"Turn round and circle the other way every so many seconds, so it does not orbit like a moon. Zero keeps going one way.")
			.seconds();
	TW_SETTING(random_extra,
			"Up to this many extra seconds before turning round, picked at random, so a pack does not turn in step.")
			.seconds();
	declare_turning_and_falling(kind, "Keep facing what it is circling.", falls_help);

	TW_METHOD(_warn_not_character, "m", "index", "body");
}
