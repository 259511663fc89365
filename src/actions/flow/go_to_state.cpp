/*
 * Looks up a state by name in the running machine and moves the machine there. When the name finds
 * nothing, or finds the current state, the machine is left alone and a warning is reported.
 */
#include "kind/kind.hpp"

using namespace godot;

enum { ALREADY_THERE, NO_SUCH_STATE };

class TWGoToStateAction : public TWMachineAction {
	TW_KIND(TWGoToStateAction, TWMachineAction,
			"Jump straight to another state, without waiting for a transition. Useful at the end of a sequence, or from a state that has worked out where to go next.")

	StringName state_name;

	String summary_default() const override { return vformat("Go to %s", state_name); }

	// Told once for each action, wherever it stands.
	TW_BOUND(void, _warn_go_to, TWMachineBase *m, int32_t which) const {
		// The two cases are reported under different keys, each with this action's instance id, so
		// one doesn't pass for the other.
		if (which == ALREADY_THERE) {
			report_warning(
					"Go To State on {machine}: the machine is already in {state}, so it stays as it is. To start {state} again from the top, use a transition from it back to itself.",
					m, vformat("goto-here:%d", get_instance_id()), { { "state", state_name } });
		} else {
			const String wanted = name_or(state_name, "(none picked)");
			report_warning(
					"Go To State on {machine}: there is no state called {state}, so the machine stays where it is. Pick the state from the list.",
					m, vformat("goto:%d", get_instance_id()), { { "state", wanted } });
		}
	}
};

static void go(Work<TWGoToStateAction> &work) {
	const Ref<Resource> state = work.machine->find_state(work->state_name);
	// Null is checked first here and again for the message, so a missing state is reported as
	// missing even when the machine has no current state.
	if (state.is_null() || state == work.machine->get_current_state()) {
		TW_CALL(work, _warn_go_to, work.machine, state.is_null() ? NO_SUCH_STATE : ALREADY_THERE);
	} else {
		work.machine->go_to_state(state);
	}
}

TW_DESCRIBE(TWGoToStateAction) {
	kind.finishes_and_does<go>();

	TW_SETTING(state_name, "The state to go to.");
}
