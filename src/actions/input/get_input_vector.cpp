/*
 * Reads four inputs as one direction and stores it, with its length in a second variable if
 * wanted. Each run of read first makes sure that at least one pair of opposite inputs is known,
 * and warns if not. The direction is then stored, unless the last one is to be kept.
 */
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"

using namespace godot;

class TWGetInputVectorAction : public TWMachineAction {
	TW_KIND(TWGetInputVectorAction, TWMachineAction,
			"Put the direction the player is holding into a variable, from the arrow keys, WASD or a stick. Another action can then use it to move something, so a machine can drive a character without any code.")

	StringName left_action = "ui_left";
	StringName right_action = "ui_right";
	StringName up_action = "ui_up";
	StringName down_action = "ui_down";
	StringName store_in = "move";
	StringName store_strength_in;
	bool keep_last_direction = false;

	struct Memory {
		// Once true it stays true, so the inputs are no longer looked up and no later run warns.
		bool has_directions = false;
	};

	TWGetInputVectorAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		return vformat("%s = the direction held%s", store_in, keep_last_direction ? ", kept when let go" : "");
	}

	TW_PLAIN_WARNING(_warn_no_directions,
			"Get Input Vector on {machine} has no directions filled in, so nothing can ever be held. Fill in Left and Right, or Up and Down, or all four.")
};

// Both ends must be known for a pair to count: Left without Right is not enough.
static bool are_known(const StringName &back, const StringName &forward) {
	return !is_empty(input_action_for(back)) && !is_empty(input_action_for(forward));
}

static void read(Work<TWGetInputVectorAction> &work) {
	bool &has_directions = work.own().has_directions;
	has_directions = has_directions || are_known(work->left_action, work->right_action) ||
			are_known(work->up_action, work->down_action);
	if (!has_directions) {
		// It doesn't return here, so the variables are still written.
		TW_WARN(work, _warn_no_directions);
	}
	const Vector2 direction =
			input_direction(work->left_action, work->right_action, work->up_action, work->down_action);
	const StringName variable = work->store_in;
	// A variable that held nothing yet starts with no direction at all.
	const bool keeps_last = work->keep_last_direction && direction.is_zero_approx() &&
			work.variable(variable).get_type() != Variant::NIL;
	// Keeping the last direction skips only the first store. If the stick was at (1, 0) and is let
	// go, the variable stays (1, 0) while the strength goes to 0. If storing the direction fails,
	// the strength isn't stored either.
	if (keeps_last || work.store(variable, direction)) {
		work.store(work->store_strength_in, direction.length());
	}
}

TW_DESCRIBE(TWGetInputVectorAction) {
	kind.script("input_axis");
	kind.does<read>();

	TW_SETTING(left_action,
			"Going left, with a key, a mouse button, a gamepad push or an input action from Project Settings.");
	TW_SETTING(right_action, "Going right.");
	TW_SETTING(up_action, "Going forward, or up in a 2D game.");
	TW_SETTING(down_action, "Going back, or down in a 2D game.");
	TW_SETTING(store_in, "The variable the direction goes into, as a flat direction from -1 to 1 each way.");
	TW_SETTING(store_strength_in, "Also store its length, 0 when nothing is held.");
	TW_SETTING(keep_last_direction,
			"Keep the last direction held when nothing is held any more, for aiming with a stick. Let go, and the aim stays where it was. The length stored is still 0 while nothing is held.");
}
