/*
 * Slows a character's fall along a wall by capping its falling speed and lifting it back by
 * whatever it dropped too far. Each frame go_on hands the body to cling, which asks may_cling
 * whether it holds, sends an event when that answer changes, and calls slide_down while it does.
 * The time held, the tiredness and the last position in Memory link the frames. Walking and
 * falling are left to whoever else moves the body.
 */
#include "character_move.hpp"
#include "toolbox/input/input.hpp"

using namespace godot;

class TWWallClingAction : public CharacterAction {
	TW_KIND(TWWallClingAction, TWMachineAction,
			"Catch a character falling past a wall. It slides down slowly, or stops on the wall altogether. With a Jump set to go off walls it is the other half of wall jumping, and on its own it turns a shaft into something a player can climb. Put it on a CharacterBody2D or a CharacterBody3D, beside the Move Character that is already walking it. It never holds the state up. It works for as long as the state runs, and does nothing at all while the character is on the ground or nowhere near a wall.")

	double slide_speed = 1.5;
	StringName slide_speed_variable;
	StringName only_while_held;
	double lets_go_after = 0.0;
	StringName clinging_event;
	StringName let_go_event;

	struct Memory {
		bool is_holding = false;
		double held_for = 0;
		// Who has run out of time is tired until it lands, leaves the wall or lets the control go.
		bool is_tired = false;
		// In the frame before. Nil as it begins to hold.
		Variant was_at;
	};

	String summary_default() const override {
		const String held = only_while_held.is_empty() ? String() : vformat(" while %s is held", only_while_held);
		return slide_speed_variable.is_empty() && slide_speed <= 0
				? vformat("Cling to walls%s", held)
				: vformat("Cling to walls, sliding %s%s", amount_in_line(slide_speed, slide_speed_variable), held);
	}

	TW_PLAIN_WARNING_OF(_warn_wall_cling, Node *body,
			"Wall Cling on {machine}: {body} is not a character body, and only a CharacterBody2D or CharacterBody3D can cling to a wall.",
			{ "body", name_or_nothing(body) })
};

// Besides answering, this advances the timer and the tiredness, so it should run once a frame.
template <class Body>
static bool may_cling(const Work<TWWallClingAction> &work, const Body &body, double delta) {
	auto &own = work.own();
	constexpr real_t rises = 0.001;
	const bool is_at_wall = !body.is_on_floor() && body.is_on_wall() &&
			(is_empty(work->only_while_held) || input_held(work->only_while_held));
	// Tiredness lasts only while the body stays at the wall. With a limit of 2 seconds, it lets go
	// after 2 and cannot catch again until one frame finds it off the wall, landed or with the
	// control released.
	own.is_tired = own.is_tired && is_at_wall;
	// A body still going up, as after a jump, is not caught. The small margin lets one that hangs
	// still count as falling.
	if (!is_at_wall || rising_speed(body) > rises) {
		return false;
	}
	// Time counts only from the frame after the catch, since is_holding is set later, in cling.
	if (own.is_holding && work->lets_go_after > 0) {
		own.held_for += delta;
		own.is_tired = own.is_tired || work.is_over(own.held_for, work->lets_go_after);
	}
	return !own.is_tired;
}

template <class Body>
static void slide_down(const Work<TWWallClingAction> &work, Body &body, double delta) {
	const double speed = MAX(work.number(work->slide_speed, work->slide_speed_variable), 0.0);
	// Caps the fall without starting one: a slower body keeps its speed, and a slide speed of 0
	// stops it.
	if (rising_speed(body) < -speed) {
		set_rising_speed(body, -speed);
	}
	// Whoever moves the body adds a frame's gravity first. What that has dropped it by is taken back.
	Variant &was_at = work.own().was_at;
	if (was_at.get_type() != Variant::NIL && is_as_high_as_it_went(body, was_at)) {
		const VectorOf<Body> up = body.get_up_direction();
		// If the body dropped 3 since the last frame, at a slide speed of 50 and a step of 0.02 it
		// was allowed 1, so it goes back up by 2.
		const double too_far = (as_vector_of(body, was_at) - body.get_global_position()).dot(up) - speed * delta;
		if (too_far > 0) {
			body.move_and_collide(up * real_t(too_far));
		}
	}
	// Recorded after the lift, so the next frame measures from the corrected height.
	was_at = body.get_global_position();
}

template <class Body>
static void cling(const Work<TWWallClingAction> &work, Body &body, double delta) {
	auto &own = work.own();
	const bool holds = may_cling(work, body, delta);
	if (holds != own.is_holding) {
		// The new state is stored before the event goes out, and the timer and position start
		// afresh both on catching and on letting go.
		own.is_holding = holds;
		own.held_for = 0;
		own.was_at = Variant();
		if (!send_and_go_on(work, holds ? work->clinging_event : work->let_go_event, body)) {
			return;
		}
	}
	if (holds) {
		slide_down(work, body, delta);
	}
}

static void go_on(Work<TWWallClingAction> &work, double delta) {
	Node *node = work.node(work->body_path);
	if (!with_character_in_scene(node, [&](auto &body) { cling(work, body, delta); })) {
		TW_WARN(work, _warn_wall_cling, node);
	}
}

TW_DESCRIBE(TWWallClingAction) {
	kind.goes_on<go_on>();

	TW_SETTING(body_path, "The character body to catch. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(slide_speed,
			"How fast it slides down the wall, in metres per second in 3D or pixels per second in 2D. Zero sticks to the wall and does not slide at all.")
			.metres();
	TW_SETTING(
			slide_speed_variable, "Read the sliding speed from this variable instead, so a better grip can be earned.");
	TW_SETTING(only_while_held,
			"Only cling while this control is held, so a player has to press into the wall to hold on and lets go by letting go. Empty clings whenever it touches a wall.");
	TW_SETTING(lets_go_after,
			"Let go by itself after this many seconds on the wall, however long the state runs, so a wall is no place to rest. It takes hold again only after leaving the wall or landing. Zero holds on for as long as the state does.")
			.seconds();
	TW_SETTING(clinging_event, "Event sent the moment it catches the wall. Empty sends nothing.");
	TW_SETTING(let_go_event,
			"Event sent the moment it comes off, because it landed, left the wall, let the control go, or ran out of time. Empty sends nothing.");
}
