/*
 * Reads how far the mouse moved, scales it, flips the vertical part if asked and stores the result
 * as a Vector2. The class holds the settings, and read does the work on each run without keeping
 * anything between runs. A variable that cannot take the value leads to a warning instead.
 */
#include "kind/kind.hpp"
#include "toolbox/input/pointer.hpp"
#include "toolbox/variables/unfit.hpp"

using namespace godot;

class TWMouseMotionAction : public TWMachineAction {
	TW_KIND(TWMouseMotionAction, TWMachineAction,
			"Put how far the mouse moved this moment into a variable. It can turn a turret, steer a ship, spin a dial or aim a bow with the mouse, when Mouse Look is not the right fit because it only turns a first-person view. Right and down are positive, and it is 0, 0 while the mouse is still. It is how far the mouse moved since the last tick, in pixels on the screen, so it works just as well with the mouse hidden and held in the window by Set Mouse Mode, where the pointer never moves at all. Mouse Position is the one for where the pointer is.")

	StringName store_in = "motion";
	double sensitivity = 1.0;
	bool invert_up_and_down = false;

	// Each reading covers one tick, so a single run would store one small step and then go stale.
	TWMouseMotionAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		// A sensitivity of about 1 is left out of the summary, while 0.1 adds "times 0.1".
		return vformat("%s = how far the mouse moved%s", store_in,
				Math::is_equal_approx(sensitivity, 1.0) ? String() : vformat(" times %s", number(sensitivity)));
	}

	TW_WARNING(_warn_motion, TWMachineBase *m, int32_t index, const StringName &variable, const Variant &now,
			const Variant &value) {
		report_unfit("Mouse Motion", m, index, variable, now, value);
	}
};

static void read(Work<TWMouseMotionAction> &work) {
	SceneTree *tree = work.tree();
	// Returning here leaves the variable with its last value, not with zero.
	if (!tree || is_empty(work->store_in)) {
		return;
	}
	// A movement of (10, -4) at a sensitivity of 0.5 becomes (5, -2), and the inversion below
	// makes that (5, 2).
	Vector2 moved = mouse_moved(tree) * real_t(work->sensitivity);
	if (work->invert_up_and_down) {
		moved.y = -moved.y;
	}
	if (!work.store_fitted(work->store_in, moved)) {
		// Only its kind is told, and one that is the same in every frame is worded once.
		TW_WARN(work, _warn_motion, work->store_in, work.variable(work->store_in), Vector2());
	}
}

TW_DESCRIBE(TWMouseMotionAction) {
	kind.does<read>();

	TW_SETTING(store_in, "The variable the movement goes into, as two numbers, across and down.");
	TW_SETTING(sensitivity,
			"How much each pixel the mouse moves counts for. 1 gives pixels and 0.1 gives a tenth, for a slower turn. A negative number turns it the other way.");
	TW_SETTING(invert_up_and_down,
			"Moving the mouse up gives a positive number (normally it is negative), as some players prefer for aiming.");
}
