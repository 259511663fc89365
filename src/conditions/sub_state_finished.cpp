/*
 * Passes on the machine's own word on whether its sub states are finished, and can also wait for
 * the actions of the state itself.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWSubStateFinishedCondition : public TWMachineCondition {
	TW_KIND(TWSubStateFinishedCondition, TWMachineCondition,
			"True once the work inside this state is done. That means the sub state marked as an end state has been reached and completed, or, when the state holds parallel states, every one of them has reached an end state. Put it on a parent state to move on when everything inside it has completed.")

	bool require_own_actions = false;

	String summary_default() const override { return "Sub states completed"; }
};

// The action that asks can't have finished yet, so it doesn't count.
static bool is_finished(Question<TWSubStateFinishedCondition> &question) {
	const TWMachineBase &machine = *question.machine;
	// The sub states have to be finished in either case. With require_own_actions, the slot that
	// asks is left out of the count, or the condition would be waiting for itself and never say
	// yes.
	return machine.sub_state_finished() &&
			(!question->require_own_actions || machine.actions_done_except(machine.asking_slot()));
}

TW_DESCRIBE(TWSubStateFinishedCondition) {
	kind.script("sub_state_completed");
	kind.check<is_finished>();

	TW_SETTING(require_own_actions, "Also wait for the parent's own actions, like the FINISHED event does.");
}
