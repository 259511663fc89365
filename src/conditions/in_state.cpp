/*
 * Answers whether a machine is in a named state, and keeps a plain no apart from a question that
 * has no sensible answer. is_in_state settles which machine is asked and tries for a yes first.
 * Only after that fails does has_state search for the name, and a name found there makes it an
 * ordinary no. Whatever is left goes through TW_REFUSE with a cause number, which the warning
 * turns into words.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/state_name.hpp"

using namespace godot;

enum { NO_MACHINE, NO_SUCH_STATE };

class TWInStateCondition : public TWMachineCondition {
	TW_KIND(TWInStateCondition, TWMachineCondition,
			"Is a machine in a state? A door that opens only while the switch's machine is in On, an enemy that only attacks while the player's machine is in Vulnerable, a light that stays lit while this machine is in Alarm. Leave Machine empty to ask about this machine. A state counts while anything inside it is running too. A machine in Combat, and inside that in Attacking, is in Combat and in Attacking. A parallel state running beside the others counts as well. A machine that is not running is in no state. Get State puts the name of the state it is in into a variable instead.")

	NodePath machine_path;
	StringName state_name;

	String summary_default() const override {
		return vformat("%s is in %s", name_in_line(machine_path, "This machine"), state_name);
	}

	TW_WARNING(_warn_in_state, TWMachineBase *m, int32_t which, Object *other) {
		if (which == NO_MACHINE) {
			report_warning(
					"In State on {machine}: Machine points at no machine, so the answer is no. Pick a Machine, or a node with one under it.",
					m);
			return;
		}
		const TWMachine *asked = Object::cast_to<TWMachine>(other);
		// A machine is named after its target when it has one, since that is the node people know.
		// Otherwise the node's own name is used.
		const Node *named = asked && asked->get_target() ? asked->get_target() : Object::cast_to<Node>(other);
		const Variant who =
				asked && asked == m ? Variant("this machine") : Variant(named ? String(named->get_name()) : String());
		report_warning(
				"In State on {machine}: {other} has no state called {state}, so the answer is always no. Pick the state from the list beside State Name.",
				m, { { "other", who }, { "state", name_or(state_name, "(none picked)") } });
	}
};

static bool has_state(TWMachine *machine, const StringName &name) {
	// A running machine looks the state up itself. A stopped one is searched by hand, through its
	// template's states when it has a template and through its own when it has none.
	if (machine->is_running()) {
		return machine->find_state(name).is_valid();
	}
	const Array states =
			machine->get_template().is_valid() ? Array(machine->get_template()->all_states()) : machine->all_states();
	for (int64_t i = 0; i < states.size(); i++) {
		const Ref<Resource> state = states[i];
		if (state.is_valid() && is_same(state_name_in(**state), name)) {
			return true;
		}
	}
	return false;
}

static bool is_in_state(Question<TWInStateCondition> &question) {
	TWMachine *here = question.machine->as_machine_node();
	// The path is resolved from this machine's own node, so without that node even a filled-in
	// path ends as NO_MACHINE.
	TWMachine *asked = here && !question->machine_path.is_empty()
			? TWMachine::machine_of_or_above(here->node_at(question->machine_path))
			: here;
	const StringName &name = question->state_name;
	// A machine that isn't running is in no state.
	if (asked && !is_empty(name) && asked->is_running() && asked->is_in_one_named(name)) {
		return true;
	}
	// With states Idle and Attack and Idle running, asking for Attack stops here with a quiet no.
	// Asking for Atack goes on to the warning, and so does an empty name.
	if (asked && !is_empty(name) && has_state(asked, name)) {
		return false;
	}
	return TW_REFUSE(question, _warn_in_state, asked ? NO_SUCH_STATE : NO_MACHINE, asked);
}

TW_DESCRIBE(TWInStateCondition) {
	kind.check<is_in_state>();

	TW_SETTING(machine_path,
			"The machine to ask about. It can be a Machine node, a node with one under it, or a node inside something with a machine, such as an enemy's hurtbox. Leave empty for this machine.");
	TW_SETTING(state_name, "The state asked about, picked from the states of that machine's template.");
}
