/*
 * Changes how strongly gravity pulls on one character or rigid body, or which way up that body is.
 * set_gravity finds the node, and change_gravity checks its kind and either sets the weight or
 * calls turn_over; both write through the small `change` function. With `reset_on_exit` on, these
 * writes become Claims kept in the action's Memory until put_back ends them as the state is left,
 * and otherwise they are made for good. Scripts come in through apply_to, which takes the lasting
 * route.
 */
#include "character_move.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/physics/rigid_bodies.hpp"
#include "weight.hpp"

using namespace godot;

enum { NO_NODE, NO_BODY };

class TWSetGravityAction : public TWMachineAction {
	TW_KIND(TWSetGravityAction, TWMachineAction,
			"Change gravity for one character or physics body. Make it lighter on the moon, heavier underwater, or turn the world upside down so it falls to the ceiling and walks on it. Jump and Move Character follow the change by themselves, so a jump is still as high as it says.")

	TW_ENUM(Change, GRAVITY_SCALE, UPSIDE_DOWN, RIGHT_WAY_UP, FLIP)

	NodePath node_path;
	Change change = FLIP;
	double strength = 1.0;
	bool turn_picture = true;
	bool reset_on_exit = false;

	// Filled only when `reset_on_exit` is on, and emptied by put_back.
	struct Memory {
		std::vector<Claim> claims;
	};

	String summary_default() const override {
		// One line for each Change, in the order of the enum.
		static constexpr const char *lines[] = { "Gravity for {who} at {strength} times usual{until}",
			"{who} falls up{until}", "{who} falls down{until}", "Flip gravity for {who}{until}" };
		return line_for(change, lines,
				{ { "who", name_in_line(node_path) }, { "strength", number(strength) },
						{ "until", reset_on_exit ? ", until the state ends" : "" } });
	}

	TW_WARNING(_warn_set_gravity, TWMachineBase *m, int32_t index, int32_t which, Node *body) {
		static constexpr Warning warnings[] = {
			"Set Gravity on {machine}: Node points at nothing, so no gravity is changed. Pick a character or physics body under Node.",
			{ "Set Gravity: {body} is not a character or physics body.", Told::EVERY_TIME },
		};
		// The first text names the machine and the second the body, so each is told only when the
		// one it names is there. apply_to relies on this, as it has a body but no machine.
		if (which == NO_NODE ? m != nullptr : body != nullptr) {
			report_warning(warnings, which, m, index, { { "body", body } });
		}
	}

	// For scripts: changes any body as the settings say, at once and for good.
	TW_BOUND(void, apply, Node *body);

	bool turns_over(bool is_upside_down) const {
		// FLIP turns whatever it finds. The other two turn only a body that is the wrong way up:
		// for UPSIDE_DOWN an upright body is compared with UPSIDE_DOWN and turns, while one
		// already over is compared with RIGHT_WAY_UP and stays.
		return change == FLIP || change == (is_upside_down ? RIGHT_WAY_UP : UPSIDE_DOWN);
	}
};

// They last for good, or until the state is left.
using UntilExit = std::vector<Claim>;

static void change(Node *body, const StringName &quality, const Variant &value, Claim::How how, UntilExit *claims) {
	if (claims) {
		claims->emplace_back(body, quality, value, how);
	} else {
		change_for_good(body, quality, value);
	}
}

static bool is_downward(const Variant &up) {
	// Y grows downward in 2D and upward in 3D, so an up of (0, 1) points down in 2D while (0, 1,
	// 0) is upright in 3D. Anything else is read as a number, upside down when negative.
	return up.get_type() == Variant::VECTOR2	? Vector2(up).y > 0
			: up.get_type() == Variant::VECTOR3 ? Vector3(up).y < 0
												: double(up) < 0;
}

// Also what is the wanted way up already is held so, in case that something else lets it go meanwhile.
static void turn_over(const TWSetGravityAction &settings, Node *body, UntilExit *claims) {
	const Variant up = its_way_up.read(body);
	// Worked out before the first write, because `turns` also decides about the speed and the
	// picture below, and the way up may read differently by then.
	const bool turns = settings.turns_over(is_downward(up));
	const Claim::How how = settings.change == TWSetGravityAction::FLIP ? Claim::OPPOSITE : Claim::STEADY;
	change(body, its_way_up, turns ? worked_out(up, Variant::OP_MULTIPLY, -1) : up, how, claims);
	with_character(body, [&](auto &character) {
		if (turns) {
			// Speed along Y gathered under the old gravity is dropped, and sideways speed is kept.
			auto velocity = character.get_velocity();
			velocity.y = 0;
			character.set_velocity(velocity);
		}
		if (is_flat<std::decay_t<decltype(character)>> && settings.turn_picture) {
			// Works as an exclusive or: a picture already turned over goes back when the body
			// turns, as true != true is false. Without a turn it is written as it was.
			change(body, its_picture, as_truth(its_picture.read(body)) != turns, how, claims);
		}
	});
}

// False for what is no body.
static bool change_gravity(const TWSetGravityAction &settings, Node *body, UntilExit *claims) {
	if (!is_rigid_body(body) && !with_character(body, [](auto &) {})) {
		return false;
	}
	if (settings.change == TWSetGravityAction::GRAVITY_SCALE) {
		// The sign is dropped, so -2 counts as 2. Which way the body falls is left to turn_over.
		change(body, its_weight, std::abs(finite_or_zero(settings.strength)), Claim::STEADY, claims);
	} else if (is_any_of(settings.change, TWSetGravityAction::UPSIDE_DOWN, TWSetGravityAction::RIGHT_WAY_UP,
					   TWSetGravityAction::FLIP)) {
		turn_over(settings, body, claims);
	}
	return true;
}

static void set_gravity(Work<TWSetGravityAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node) {
		return TW_WARN(work, _warn_set_gravity, NO_NODE, node);
	}
	if (!change_gravity(*work, node, work->reset_on_exit ? &work.own().claims : nullptr)) {
		TW_WARN(work, _warn_set_gravity, NO_BODY, node);
	}
}

static void put_back(Work<TWSetGravityAction> &work) {
	// The list is emptied before the first claim ends, so leaving the state again finds nothing to
	// undo.
	for (Claim &claim : std::exchange(work.own().claims, {})) {
		claim.end();
	}
}

static void apply_to(Object *action, Node *body) {
	ERR_FAIL_NULL(action);
	ERR_FAIL_NULL(body);
	// No list of claims is passed, so `reset_on_exit` has no say here.
	if (!change_gravity(*as_kind<TWSetGravityAction>(action).ptr(), body, nullptr) &&
			action->has_method(TW_NAME("_warn_set_gravity"))) {
		action->call(TW_NAME("_warn_set_gravity"), Variant(), 0, int64_t(NO_BODY), body);
	}
}

static const NativeHelperEntry apply_entry("set_gravity_apply", helper_of<&apply_to>);

void TWSetGravityAction::apply(Node *body) {
	apply_to(this, body);
}

TW_DESCRIBE(TWSetGravityAction) {
	kind.does_once<set_gravity>();
	kind.exit<put_back>();

	TW_SETTING(node_path, "The character or physics body. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(change, "What to change.");
	TW_SETTING(strength,
			"How strong gravity is for it, for Gravity Scale. 1 is usual, and 0 floats. A number below 0 counts as the same above it, because Upside Down is what makes it fall up.")
			.range("0,10,0.01,or_greater,hide_slider")
			.shown_for<&self_type::change, GRAVITY_SCALE>();
	TW_SETTING(turn_picture,
			"Also turn its picture upside down, so a character on the ceiling stands on its feet. 2D only.")
			.only_in_2d()
			.hidden_for<&self_type::change, GRAVITY_SCALE>();
	TW_SETTING(reset_on_exit,
			"When the state ends, put its gravity back the way it was before. This suits a glide, a hover, a magnet's hold or a room with less gravity, which last only while the state does.");
}
