#include "kind/kind.hpp"
#include "kind/warning.hpp"
#include "toolbox/input/input.hpp"

namespace godot {

class TWGetInputVectorAction : public TWMachineAction {
	TW_KIND(TWGetInputVectorAction, TWMachineAction)

public:
	StringName left_action = "ui_left";
	StringName right_action = "ui_right";
	StringName up_action = "ui_up";
	StringName down_action = "ui_down";
	StringName store_in = "move";
	StringName store_strength_in;
	bool keep_last_direction = false;

	TWGetInputVectorAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		return vformat("%s = the direction held%s", store_in, keep_last_direction ? ", kept when let go" : "");
	}

	void _warn_no_directions(Node *m, int32_t index) const;
};

void TWGetInputVectorAction::_warn_no_directions(Node *m, int32_t index) const {
	static constexpr Warning no_directions = {
		"Get Input Vector on {machine} has no directions filled in, so nothing can ever be held. Fill in Left and "
		"Right, or Up and Down, or all four."
	};
	report_warning(no_directions, m, index);
}

static bool are_known(const StringName &back, const StringName &forward) {
	return !input_action_for(back).is_empty() && !input_action_for(forward).is_empty();
}

static void read(Work<TWGetInputVectorAction> &held) {
	if (!are_known(held->left_action, held->right_action) && !are_known(held->up_action, held->down_action)) {
		TW_WARN(held, _warn_no_directions);
	}
	const Vector2 direction =
			input_direction(held->left_action, held->right_action, held->up_action, held->down_action);
	const StringName variable = held->store_in;
	// A variable that held nothing yet starts with no direction at all.
	const bool keeps_last = held->keep_last_direction && direction.is_zero_approx() &&
			held.machine->get_value(variable).get_type() != Variant::NIL;
	if (keeps_last || held.store(variable, direction)) {
		held.store(held->store_strength_in, direction.length());
	}
}

TW_DESCRIBE(TWGetInputVectorAction) {
	kind.category("input");
	kind.script("input_axis");
	kind.help("Put the direction the player is holding into a variable, from the arrow keys, WASD or a stick. Another "
			  "action can then use it to move something, so a machine can drive a character without any code.");
	kind.does<read>();

	TW_SETTING(left_action)
			.help("Going left, with a key, a mouse button, a gamepad push or an input action from Project Settings.");
	TW_SETTING(right_action).help("Going right.");
	TW_SETTING(up_action).help("Going forward, or up in a 2D game.");
	TW_SETTING(down_action).help("Going back, or down in a 2D game.");
	TW_SETTING(store_in).help("The variable the direction goes into, as a flat direction from -1 to 1 each way.");
	TW_SETTING(store_strength_in).help("Also store its length, 0 when nothing is held.");
	TW_SETTING(keep_last_direction)
			.help("Keep the last direction held when nothing is held any more, for aiming with a stick. Let go, and the "
				  "aim stays where it was. The length stored is still 0 while nothing is held.");

	ClassDB::bind_method(D_METHOD("_warn_no_directions", "m", "index"), &TWGetInputVectorAction::_warn_no_directions);
}

} // namespace godot
