/*
 * Draws a random number between two limits and stores it. The whole or the fractional draw is
 * chosen by the setting and by the type of the target variable, and the limits may be given in
 * either order for whole numbers.
 */
#include "base/dice.hpp"
#include "kind/kind.hpp"

using namespace godot;

class TWRandomNumberAction : public TWMachineAction {
	TW_KIND(TWRandomNumberAction, TWMachineAction,
			"Put a random number into a variable, such as a dice roll or the damage of a hit. An int variable gets a whole number.")

	double minimum = 0;
	double maximum = 1;
	bool whole_numbers = false;
	StringName store_in;

	String summary_default() const override {
		return vformat("%s = random %s to %s", store_in, number(minimum), number(maximum));
	}

	TW_PLAIN_WARNING(_warn_no_store,
			"Random Number on {machine}: no variable is picked to put the number in, so it was lost. Pick a float or int variable beside Store In.")
};

static int64_t whole_between(double minimum, double maximum) {
	// Both limits are rounded inwards, so 1.2 to 3.8 draws from 2 and 3.
	const int64_t lowest = to_whole(std::ceil(MIN(minimum, maximum)));
	const int64_t highest = to_whole(std::floor(MAX(minimum, maximum)));
	// No whole number lies between the limits, as with 1.2 and 1.8, where lowest is 2 and highest
	// is 1.
	if (lowest > highest) {
		return to_whole(minimum);
	}
	// The engine draws whole numbers in 32 bits.
	if (lowest < INT32_MIN || highest > INT32_MAX) {
		// Half a unit more on each side gives the end numbers as wide a share as the others, and
		// the clamp catches a draw that rounds past them.
		return CLAMP(to_whole(UtilityFunctions::randf_range(lowest - 0.5, highest + 0.5)), lowest, highest);
	}
	return roll_whole(lowest, highest);
}

static void draw(Work<TWRandomNumberAction> &work) {
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn_no_store);
	} else if (work->whole_numbers || holds_whole(work.machine, work->store_in)) {
		// An int variable gets a whole draw even when Whole Numbers is off.
		work.store(work->store_in, whole_between(work->minimum, work->maximum));
	} else {
		work.store(work->store_in, roll_between(work->minimum, work->maximum));
	}
}

TW_DESCRIBE(TWRandomNumberAction) {
	kind.does_once<draw>();

	TW_SETTING(minimum, "The lowest it can be.");
	TW_SETTING(maximum, "The highest it can be.");
	TW_SETTING(whole_numbers, "Pick a whole number, each one from the lowest to the highest as likely as the others.");
	TW_SETTING(store_in, "The variable it goes into.");
}
