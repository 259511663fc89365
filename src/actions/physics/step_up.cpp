#include "ledge_probe.hpp"

using namespace godot;

class TWStepUpAction : public CharacterAction {
	TW_KIND(TWStepUpAction, TWMachineAction,
			"Let a walking character climb a step that would otherwise stop it dead. A kerb, a stair, the lip of a doorway, a low crate. Without this a character body treats all of them as a wall, and a player who has to jump over a kerb reads the game as broken long before they can say why. Put it in the same state as the Move Character that is walking the character, above it in the list so the step is climbed before the walk is taken. It only ever works while the character is standing on something and actually moving into something, so it costs nothing while it walks in the open. It works in 2D and 3D. Anything taller than the step it is given is still a wall, and the character cannot stroll up the scenery.")

	double tallest_step = 0.3;
	StringName tallest_step_variable;
	StringName stepped_event;

	struct Memory {
		// While it is held over a step: where, and the way that it was going.
		Variant from;
		Variant ahead;
	};

	String summary_default() const override {
		return vformat("Step up onto anything %s or lower", amount_in_line(tallest_step, tallest_step_variable));
	}

	TW_PLAIN_WARNING_OF(_warn_step_up, Node *body,
			"Step Up on {machine}: {body} is not a character body, and only a CharacterBody2D or CharacterBody3D can be helped up a step.",
			{ "body", name_or_nothing(body) })
};

// The motion step then notes the speed that the body had before a step stopped it.
static void mark_body(Work<TWStepUpAction> &work) {
	with_character(work.node(work->body_path), [](Node &body) { body.set_meta(TW_NAME("tarnwick_steps_up"), true); });
}

// A round foot would slip off the edge again before the walk has brought it over the step. So the body is held at that
// height until it rests there, as long as it walks on and the step is there. False when there is nothing to hold.
template <class Body>
static bool hold_up(Body &body, TWStepUpAction::Memory &own) {
	constexpr real_t jumps = 0.01;
	if (holds_nothing(own.from)) {
		return false;
	}
	const VectorOf<Body> up = body.get_up_direction();
	const VectorOf<Body> here = body.get_global_position();
	const VectorOf<Body> from = as_vector_of(body, own.from);
	const VectorOf<Body> held = here + up * (from - here).dot(up);
	const VectorOf<Body> ahead = as_vector_of(body, own.ahead);
	const auto is_over_step = [&](const VectorOf<Body> &way) {
		return body.test_move(body.get_global_transform().translated(held - here + way), up * -a_little<Body>);
	};
	if (body.is_on_floor() || rising_speed(body) > jumps || (here - from).dot(ahead) <= 0 ||
			!is_as_high_as_it_went(body, own.from) || !(is_over_step(ahead) || is_over_step(VectorOf<Body>()))) {
		own.from = Variant();
		return false;
	}
	body.set_global_position(held);
	set_rising_speed(body, 0);
	own.from = held;
	return true;
}

template <class Body>
static void step_up(const Work<TWStepUpAction> &work, Body &body) {
	// Less is a seam in the floor.
	constexpr real_t least_rise = 0.01;
	// Whoever doesn't rise the engine sets back on the floor that it has just left.
	constexpr real_t leaves_the_floor = 0.001;
	auto &own = work.own();
	if (hold_up(body, own)) {
		return;
	}
	const double tallest = work.number(work->tallest_step, work->tallest_step_variable);
	const auto top = body.is_on_floor() ? top_of_wall(body, tallest, tallest) : std::nullopt;
	if (!top) {
		return;
	}
	const VectorOf<Body> up = body.get_up_direction();
	const real_t rise = (*top - body.get_global_position()).dot(up);
	if (rise <= least_rise) {
		return;
	}
	// Only up: the walk carries it onto the step.
	const VectorOf<Body> raised = body.get_global_position() + up * rise;
	own = { raised, body.get_wall_normal() * real_t(-tallest) };
	body.set_global_position(raised);
	const real_t rising = MAX(rising_speed(body), leaves_the_floor);
	if (body.has_meta(TW_NAME("tarnwick_asked_speed"))) {
		body.set_velocity(as_vector_of(body, body.get_meta(TW_NAME("tarnwick_asked_speed"))));
	}
	set_rising_speed(body, rising);
	work.send(work->stepped_event);
}

static void go_on(Work<TWStepUpAction> &work, double) {
	Node *node = work.node(work->body_path);
	if (!with_character_in_scene(node, [&](auto &body) { step_up(work, body); })) {
		TW_WARN(work, _warn_step_up, node);
	}
}

TW_DESCRIBE(TWStepUpAction) {
	kind.does_once<mark_body>();
	kind.update<go_on>();

	TW_SETTING(body_path, "The character body to help up. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(tallest_step,
			"The tallest thing it can step up onto, in metres in 3D or pixels in 2D. Anything above this is still a wall. Keep it below what the character can jump, or there is nothing left for jumping to do.")
			.metres();
	TW_SETTING(tallest_step_variable,
			"Read the tallest step from this variable instead, so a bigger character can take a bigger step.");
	TW_SETTING(stepped_event,
			"Event sent each time it steps up onto something, for a footstep sound. Empty sends nothing.");
}
