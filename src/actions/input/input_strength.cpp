/*
 * Stores how far one input is pressed in a variable each time the action runs, which is every
 * frame unless the run mode is changed. It remembers nothing between runs, so the variable simply
 * follows the input.
 */
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"

using namespace godot;

class TWGetActionStrengthAction : public TWMachineAction {
	TW_KIND(TWGetActionStrengthAction, TWMachineAction,
			"Put how far an input is pressed into a variable, from 0 to 1. It reads how far a trigger is pulled for the accelerator or how far a stick is pushed one way. For a key it is 1 while it is held and 0 when it is not.")

	StringName input_action = "Pad: Right Trigger";
	StringName store_in = "strength";

	TWGetActionStrengthAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override { return vformat("%s = %s, 0 to 1", store_in, input_action); }
};

static void read(Work<TWGetActionStrengthAction> &work) {
	// Without a variable to fill, the input isn't read at all.
	if (!is_empty(work->store_in)) {
		work.store(work->store_in, input_strength(work->input_action));
	}
}

TW_DESCRIBE(TWGetActionStrengthAction) {
	kind.script("input_strength");
	kind.does<read>();

	TW_SETTING(input_action,
			"What to read. This can be a key, a mouse button, a gamepad input or an input action from Project Settings.");
	TW_SETTING(store_in, "The variable the amount goes into, from 0 to 1.");
}
