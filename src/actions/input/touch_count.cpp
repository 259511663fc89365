/*
 * Writes the number of fingers on the screen into a variable, every frame unless the run mode is
 * changed. On entry start asks for touches to be tracked and then runs count_fingers. That takes
 * the mouse out of the number when it isn't to count, and stores the rest in the number type the
 * variable already holds. A variable with any other kind of value keeps it, and a warning is
 * reported.
 */
#include "kind/kind.hpp"
#include "toolbox/input/fingers.hpp"

using namespace godot;

enum { NO_VARIABLE, UNFIT_VARIABLE };

class TWTouchCountAction : public TWMachineAction {
	TW_KIND(TWTouchCountAction, TWMachineAction,
			"Put how many fingers are on the screen into a variable. Two fingers down can open a map, three can pause, a boost can last while a thumb stays on the glass, or it can be a lift-off check before a round starts. On a computer the left mouse button counts as a finger, so the game can be tried without a phone.")

	StringName store_in = "fingers";
	bool mouse_counts = true;

	TWTouchCountAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		return store_in.is_empty() ? String("Count the fingers on the screen (pick a variable)")
								   : vformat("%s = the number of fingers on the screen", store_in);
	}

	TW_WARNING(_warn_touch_count, TWMachineBase *m, int32_t index, int32_t which, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Touch Count on {machine} has no variable to put the number of fingers in. Pick one under Store In.",
			"Touch Count on {machine}: {variable} holds {held}, and the number of fingers is an int, so it was not changed. Store it in an int variable.",
		};
		// Whatever isn't NO_VARIABLE picks the second text, so the index stays within the two
		// entries.
		report_warning(warnings[which == NO_VARIABLE ? NO_VARIABLE : UNFIT_VARIABLE], m, index,
				{ { "variable", store_in }, { "held", kind_in_words(now) } });
	}
};

static void count_fingers(Work<TWTouchCountAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_touch_count, NO_VARIABLE);
	}
	// Without a tree the variable keeps its last number and isn't set to 0.
	SceneTree *tree = work.tree();
	if (!tree) {
		return;
	}
	const Dictionary fingers = fingers_down(tree);
	// The bracket is worth 1 or 0. With two fingers and the mouse button down the size is 3, and
	// with mouse_counts off that gives 2.
	const int64_t down = fingers.size() - (!work->mouse_counts && fingers.has(mouse_finger));
	const Variant held = work.variable(work->store_in);
	// A float variable gets the number as a float, so storing doesn't turn it into an int. One
	// that holds nothing yet becomes an int.
	if (held.get_type() == Variant::FLOAT) {
		work.store(work->store_in, double(down));
	} else if (held.get_type() == Variant::INT || holds_nothing(held)) {
		work.store(work->store_in, down);
	} else {
		TW_WARN(work, _warn_touch_count, UNFIT_VARIABLE, held);
	}
}

static void start(Work<TWTouchCountAction> &work) {
	track_fingers(work.tree());
	Kind<TWTouchCountAction>::do_first<count_fingers>(work);
}

TW_DESCRIBE(TWTouchCountAction) {
	kind.does<count_fingers>();
	kind.enter<start>();

	TW_SETTING(store_in, "The variable the number of fingers down goes into, 0 when none are.");
	TW_SETTING(mouse_counts, "Count the left mouse button as a finger, so the game can be tried on a computer.");
}
