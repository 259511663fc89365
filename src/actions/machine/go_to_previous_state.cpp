/*
 * Sends the machine back to the state it came from. go_back compares that state with the one
 * running now, and either moves the machine or warns and leaves it where it is. It keeps nothing
 * of its own, as both states are read from the machine when it runs.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/state_name.hpp"

using namespace godot;

enum { FROM_NOWHERE, FROM_ITSELF };

class TWGoToPreviousStateAction : public ActionThatEnds {
	TW_KIND(TWGoToPreviousStateAction, TWMachineAction,
			"Go back to the state the machine came from, without a transition naming it. This is for a Pause menu that goes back to whatever was running when the game was paused, a Back button on an options screen that can be reached from several places, or a guard that returns to Patrolling or Guarding, whichever it was doing, once a Stunned state is over. For a state inside another, it goes back to the innermost state that was running, and enters whatever holds it on the way. The first state the machine starts in came from nowhere, so there it stays put and prints a warning.")

	String summary_default() const override { return "Go back to the state the machine came from"; }

	TW_WARNING(_warn_go_back, TWMachineBase *m, int32_t index, int32_t which, const Ref<Resource> &state) {
		report_warning(which == FROM_NOWHERE
						? "Go To Previous State on {machine}: {state} is the state the machine started in, so there is no state to go back to, and it stays where it is."
						: "Go To Previous State on {machine}: {state} came from itself, so going back leaves it where it is.",
				m, index, { { "state", name_of_state(state, which == FROM_NOWHERE ? "this" : "") } });
	}
};

// Patrolling to Stunned gives previous = Patrolling and here = Stunned, so the machine goes to
// Patrolling. Stunned entered from Stunned gives the same resource twice, which counts as
// FROM_ITSELF and causes no move.
static void go_back(Work<TWGoToPreviousStateAction> &work) {
	const Ref<Resource> previous = work.machine->previous_state();
	const Ref<Resource> here = work.machine->running_state();
	if (previous.is_null() || previous == here) {
		// Null is tested again to choose the cause, since the condition above lets both cases in.
		TW_WARN(work, _warn_go_back, previous.is_null() ? FROM_NOWHERE : FROM_ITSELF, here);
	} else {
		work.machine->go_to_state(previous);
	}
}

TW_DESCRIBE(TWGoToPreviousStateAction) {
	kind.finishes_and_does<go_back>();
}
