/*
 * Launches a character body at the speed that just reaches a chosen height, and keeps asking the
 * machine to move it while the action runs. On its first update go_on calls try_to_jump, which
 * launches, waits for the ground or refuses. A launch finishes the action one update later, and a
 * wait tries again on the next update. The body's metadata links it with Move Character: the
 * walking gravity and the hang at the top are read from there, and the cut-short input and launch
 * speed are written there.
 */
#include "character_move.hpp"

using namespace godot;

class TWJumpAction : public CharacterAction {
	TW_KIND(TWJumpAction, TWMachineAction,
			"Make a character body jump. Say how high it should go and the action works out the push from the gravity it is under. A jump is set in units you can see, with no trial and error. It only pushes, and the body is moved by Move Character. A state with a Jump and nothing else works, but a jumping character normally has Move Character running too, on the same state or on the parent state above it, so it can still steer while it is in the air.")

	double height = 2.0;
	StringName height_variable;
	bool only_from_the_floor = true;
	double still_allowed_after_a_ledge = 0.1;
	double waits_to_land_for = 0.1;
	StringName cut_short_input;
	bool off_walls = false;
	double away_from_wall = 6.0;
	StringName jumped_event;
	StringName refused_event;
	bool falls = true;
	double gravity = 0.0;

	// Carries the attempt from one update to the next. is_new asks for the first try, waits for
	// another try, and has_pushed_off for the finish after a launch.
	struct Memory {
		// Until its first update, in which the body can be asked.
		bool is_new = true;
		bool has_pushed_off = false;
		// For the body to land.
		bool waits = false;
		double waited = 0;
	};

	String summary_default() const override {
		return vformat("Jump %s high%s", amount_in_line(height, height_variable), off_walls ? ", off walls too" : "");
	}

	TW_PLAIN_WARNING_OF(_warn_jump, Node *body,
			"Jump on {machine}: {reason}, so nothing jumps. Only a CharacterBody2D or CharacterBody3D can jump, so pick one under Body.",
			{ "reason",
					body ? vformat("%s is a %s, not a character body", body->get_name(), body->get_class())
						 : vformat("there is no node at %s", name_in_line(body_path)) })

	// The speed that carries a body just so high, when only the share `hang` of the pull acts near the top.
	static double launch_speed(double pull, double high, double hang, double top_lasts) {
		// From speed squared = 2 * pull * height: a pull of 10 and a height of 2 give 40, a speed
		// of about 6.32.
		double squared = 2 * pull * high;
		if (pull > 0 && hang > 0 && hang < 1) {
			// The top begins where the rising speed has dropped to top_lasts * pull, and this is
			// the square of that speed. From there only hang * pull acts, so the same speed
			// carries the body 1 / hang times as far, and the launch must be slower by that much.
			// With pull 10, height 2, hang 0.5 and top_lasts 0.1 this is 1, and the square becomes
			// 40 - 1 = 39.
			const double at_the_top = top_lasts * pull * top_lasts * pull;
			// If the result is below at_the_top, the jump never reaches the speed at which the
			// full pull acts, so the weaker pull holds for the whole way. With the same pull, hang
			// and top_lasts but a height of 0.05, squared is 1 and with_float is 0, so 1 * 0.5 =
			// 0.5 is used.
			const double with_float = squared - (1 / hang - 1) * at_the_top;
			// A low jump is all top.
			squared = with_float >= at_the_top ? with_float : squared * hang;
		}
		// A pull or height of zero or less gives no push, and so does a NaN, since it fails the
		// comparison. A speed too large to be finite becomes 0.
		return squared > 0 ? finite_or_zero(std::sqrt(squared)) : 0.0;
	}
	// The metadata in which Move Character tells what it walks the body with.
	TW_BOUND(static StringName, hangs) { return TW_NAME("tarnwick_hangs_at_top"); }
	// jump_gravity reads this metadata by its literal name, so the two must be changed together.
	TW_BOUND(static StringName, walk_gravity) { return TW_NAME("tarnwick_walk_gravity"); }
};

// A gravity set on the action wins. At zero, or nearly so, the one noted on the body is taken, or
// 0 when there is no such note.
static double jump_gravity(const Work<TWJumpAction> &work, const Node &body) {
	const double own = work->gravity;
	return Math::is_zero_approx(own) ? double(body.get_meta(TW_NAME("tarnwick_walk_gravity"), 0.0)) : own;
}

// For how many physics frames after it has left a floor or a wall it may still jump off that. Below 0 for none.
static double grace(const Work<TWJumpAction> &work) {
	// Written as a negated comparison so that a NaN also means no grace. -1 is below even a count
	// of 0 frames.
	if (!work->only_from_the_floor || !(work->still_allowed_after_a_ledge > 0)) {
		return -1;
	}
	const int32_t rate = Engine::get_singleton()->get_physics_ticks_per_second();
	// Rounded up, so the shortest positive time still gives one frame: at 60 ticks a second 0.1
	// seconds is 6 frames and 0.01 seconds is 1. MAX keeps a rate of 0 from cancelling the grace.
	return std::ceil(work->still_allowed_after_a_ledge * MAX(rate, 1));
}

// The limit itself still counts: with a grace of 6, a body last on the floor 6 frames ago may
// jump, and one at 7 may not.
static bool has_just_left_the_floor(const Work<TWJumpAction> &work, const Node &body) {
	return double(frames_lived_since(last_frame_on_floor(body), &body)) <= grace(work);
}

static Vector2 off_the_wall(const CharacterBody2D &, const Vector2 &wall) {
	return wall;
}

// Takes out the part of the normal that points along up, so a leaning wall pushes the body
// sideways and does not change how high it goes.
static Vector3 off_the_wall(const CharacterBody3D &body, const Vector3 &wall) {
	return unit_along(wall.slide(body.get_up_direction()));
}

// `wall` is nil for a jump off the floor or in mid-air.
template <class Body>
static void launch(const Work<TWJumpAction> &work, Body &body, const Variant &wall) {
	// A negative height, which a variable can supply, becomes 0 and so gives no upward push.
	const double height = MAX(work.number(work->height, work->height_variable), 0.0);
	// Without the hang metadata the share is 1.0, for which launch_speed uses the plain formula.
	const double speed = TWJumpAction::launch_speed(gravity_for(&body, jump_gravity(work, body)), height,
			body.get_meta(TWJumpAction::hangs(), 1.0), top_of_a_jump);
	set_rising_speed(body, speed);
	if (wall.get_type() != Variant::NIL) {
		const real_t push = real_t(finite_or_zero(work->away_from_wall));
		addon::move.call(TW_NAME("add_push"), &body, off_the_wall(body, as_vector_of(body, wall)) * push);
		// Nor is that grace good for another.
		forget_wall(body);
	}
	if (!is_empty(work->cut_short_input)) {
		body.set_meta(TW_NAME("tarnwick_cut_short"), work->cut_short_input);
		body.set_meta(TW_NAME("tarnwick_cut_from"), speed);
	}
	// The grace after a ledge is good for one jump. The motion step notes no floor under a body that rises.
	forget_floor(body);
}

// Ends in a jump, a wait or a refusal. With only_from_the_floor off the first branch is always
// taken, so neither a wait nor a refusal can follow.
template <class Body>
static void try_to_jump(const Work<TWJumpAction> &work, Body &body) {
	const bool has_floor = body.is_on_floor() || has_just_left_the_floor(work, body);
	Variant wall;
	// The floor goes before a wall, so a body standing in a corner jumps without being pushed
	// aside. A wall it touches now goes before one it has recently left.
	if (work->off_walls && !has_floor) {
		wall = body.is_on_wall() ? Variant(body.get_wall_normal()) : wall_of_late(body, grace(work));
	}
	if (has_floor || wall.get_type() != Variant::NIL || !work->only_from_the_floor) {
		launch(work, body, wall);
		// It finishes a frame later, so that the next state finds the body off the floor.
		work.own().has_pushed_off = true;
		// Sent after the memory is written, because what listens may end this run. go_on asks
		// still_here for that reason.
		work.send(work->jumped_event);
	} else if (!work.is_over(work.own().waited, work->waits_to_land_for)) {
		// go_on clears this before each try, so it must be set anew for the wait to last another
		// update.
		work.own().waits = true;
	} else {
		work.send(work->refused_event);
		work.finish();
	}
}

static void go_on(Work<TWJumpAction> &work, double delta) {
	auto &own = work.own();
	// Cleared as it is read, so finish is called once per launch. The update still goes on to move
	// the body below.
	if (std::exchange(own.has_pushed_off, false)) {
		work.finish();
	}
	// What had finished when the game was saved isn't done again.
	const bool is_new = std::exchange(own.is_new, false) && !work.machine->is_finished(work.index);
	// After a launch neither flag is set, and later updates just move the body.
	if (std::exchange(own.waits, false) || is_new) {
		// Counts from the first try, which sees 0. At 60 updates a second the next one sees about
		// 0.017.
		own.waited = is_new ? 0 : own.waited + delta;
		Node *node = work.node(work->body_path);
		if (!with_character(node, [&](auto &body) { try_to_jump(work, body); })) {
			return TW_GIVE_UP(work, _warn_jump, node);
		}
		// The event sent by try_to_jump may have ended this run, and then the body is no longer
		// this action's to move.
		if (!work.still_here()) {
			return;
		}
	}
	// Also runs while waiting, so the body keeps falling towards the ground it waits for. The
	// gravity comes from jump_gravity just as for the launch, since a different pull would make
	// the jump miss its height. The node is looked up again because an event may have come in
	// between.
	with_character_in_scene(work.node(work->body_path), [&](Node &body) {
		work.machine->move_character(&body, action_falls(work, &body), jump_gravity(work, body), delta);
	});
}

TW_DESCRIBE(TWJumpAction) {
	kind.update<go_on>();

	TW_SETTING(body_path, "The character body to push. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(height, "How high it should reach, in metres in 3D or pixels in 2D.").metres();
	TW_SETTING(height_variable, "Read the height from this variable instead, so a held button can jump higher.");
	TW_SETTING(only_from_the_floor,
			"Refuse to jump unless it is standing on something. Turn it off for a double jump, and count the jumps yourself with a variable.");
	TW_SETTING(still_allowed_after_a_ledge,
			"Still allow the jump this long after it walks off a ledge, in seconds. A player who presses a moment too late still jumps and never notices the extra time. Zero allows a jump only while it is really standing on something. Only while Only From The Floor is on.")
			.seconds()
			.shown_for<&self_type::only_from_the_floor, true>();
	TW_SETTING(waits_to_land_for,
			"When a jump is pressed just before it lands, wait this long for the ground, in seconds, and jump as soon as it touches down. A jump pressed a few hundredths too early is then not swallowed. Zero refuses straight away. Only while Only From The Floor is on.")
			.seconds()
			.shown_for<&self_type::only_from_the_floor, true>();
	TW_SETTING(cut_short_input,
			"The button that makes it jump. Let go of it while still rising and the jump is cut short, so a tap is a hop and a held press goes the whole height. Empty always jumps the whole height.");
	TW_SETTING(off_walls, "Jump off a wall it is sliding down as well as off the floor, pushed away from the wall.");
	TW_SETTING(away_from_wall,
			"How hard a jump off a wall pushes it away from the wall, in metres per second in 3D or pixels per second in 2D.")
			.metres()
			.shown_for<&self_type::off_walls, true>();
	TW_SETTING(jumped_event, "Event sent when it jumps. Empty sends nothing.");
	TW_SETTING(refused_event,
			"Event sent when it could not jump because it was not on the floor, so the template can do something else. Only while Only From The Floor is on, because with that off nothing is ever refused.")
			.shown_for<&self_type::only_from_the_floor, true>();
	TW_SETTING(falls,
			"Pulled down by gravity afterwards. Off would leave it rising for ever, so turn it off only in a game with no gravity at all. A 2D body whose Motion Mode is Floating is seen from above and never falls, even with this ticked.");
	TW_SETTING(gravity,
			"The gravity it is jumping against. The push is worked out from it. Zero uses the Gravity of the Move Character walking it, or the project's own setting when that is zero too.")
			.amount();

	TW_METHOD(launch_speed, "pull", "high", "hang", "top_lasts", DEFVAL(top_of_a_jump));
}
