/*
 * Writes the name of the machine's last event into a variable, once. The write itself reports
 * whether it worked, and a failure ends in a warning, not in a changed variable.
 */
#include "kind/kind.hpp"

using namespace godot;

enum { NO_VARIABLE, NO_TEXT };

class TWGetLastEventAction : public ActionThatEnds {
	TW_KIND(TWGetLastEventAction, TWMachineAction,
			"Put the name of the event that brought the machine into this state into a String variable. The name is the event on the transition that led here, FINISHED when the state before finished its work. A state no event led to (the first state the machine starts in, or one reached by Go To State) gives an empty name.")

	StringName store_in = "event";

	String summary_default() const override { return vformat("%s = the event that led to this state", store_in); }

	// The kind of the present value appears in the NO_TEXT wording alone, so NO_VARIABLE is raised
	// without a value.
	TW_WARNING(_warn_get, TWMachineBase *m, int32_t index, int32_t which, const Variant &now) {
		report_warning(which == NO_VARIABLE
						? "Get Last Event on {machine} has no variable to put the event's name in. Pick one under Store In."
						: "Get Last Event on {machine}: {variable} holds {kind}, and an event's name is a String, so it was not changed. Store it in a String variable.",
				m, index, { { "variable", store_in }, { "kind", kind_in_words(now) } });
	}
};

static void store_name(Work<TWGetLastEventAction> &work) {
	// Tested first, since without a name there is nothing to store under or to look up for the
	// other warning.
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn_get, NO_VARIABLE);
	} else if (!work.store_text(work->store_in, work.machine->last_event())) {
		// The variable's present value goes along so that the warning can say what kind of value
		// is in the way.
		TW_WARN(work, _warn_get, NO_TEXT, work.variable(work->store_in));
	}
}

TW_DESCRIBE(TWGetLastEventAction) {
	kind.does_once<store_name>();

	TW_SETTING(store_in, "The String variable the event's name goes into.");
}
