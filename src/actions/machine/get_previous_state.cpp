/*
 * Asks the machine for the state it was in before, turns that into a name and writes it into a
 * variable, once. A missing variable name or a refused write ends in a warning.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/state_name.hpp"

using namespace godot;

enum { NO_VARIABLE, NO_TEXT };

class TWGetPreviousStateAction : public ActionThatEnds {
	TW_KIND(TWGetPreviousStateAction, TWMachineAction,
			"Put the name of the state the machine came from into a String variable. It is the state the machine was in just before it moved into this one. For a state inside another, it is the innermost state that was running. The first state the machine starts in came from nowhere, and gives an empty name.")

	StringName store_in = "previous";

	String summary_default() const override { return vformat("%s = the state the machine came from", store_in); }

	TW_WARNING(_warn_get, TWMachineBase *m, int32_t index, int32_t which, const Variant &now) {
		report_warning(which == NO_VARIABLE
						? "Get Previous State on {machine} has no variable to put the state's name in. Pick one under Store In."
						: "Get Previous State on {machine}: {variable} holds {kind}, and a state's name is a String, so it was not changed. Store it in a String variable.",
				m, index, { { "variable", store_in }, { "kind", kind_in_words(now) } });
	}
};

// The previous state can be null, as it is when the machine has just started. That is no failure
// here: the result of name_of_state is stored like any other name, and no warning is given.
static void store_name(Work<TWGetPreviousStateAction> &work) {
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn_get, NO_VARIABLE);
	} else if (!work.store_text(work->store_in, name_of_state(work.machine->previous_state()))) {
		// Reached when store_text refuses. The value still in the variable is passed on so that
		// the warning can name its kind.
		TW_WARN(work, _warn_get, NO_TEXT, work.variable(work->store_in));
	}
}

TW_DESCRIBE(TWGetPreviousStateAction) {
	kind.does_once<store_name>();

	TW_SETTING(store_in, "The String variable the state's name goes into.");
}
