/*
 * Finds a machine, this one or another, and writes the name of its current state into a variable
 * on this machine. machine_asked settles which machine is meant, and ask does the checks, the
 * reading and the storing. The three ways to fail have a warning each, and in none of them is a
 * name stored.
 */
#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/variables/state_name.hpp"

using namespace godot;

// The values double as indexes into the warnings table in _warn_get, so both must keep the same
// order.
enum { NO_VARIABLE, NO_TEXT, NO_MACHINE };

class TWGetStateAction : public TWMachineAction {
	TW_KIND(TWGetStateAction, TWMachineAction,
			"Put the name of the state a machine is in into a String variable. Show what a guard is doing over its head while you test, let a door ask whether the switch's machine is in On, or have a Switch send a different event for each state the boss is in. Leave Machine empty to ask about this machine. The name is the deepest state running, the one inside the others. A machine in Combat, and inside that in Attacking, says Attacking. A machine that is not running is in no state, and gives an empty name. The In State check asks yes or no about one state instead.")

	NodePath machine_path;
	StringName store_in;

	String summary_default() const override {
		return vformat("%s = %s's state", store_in, name_in_line(machine_path, "this machine"));
	}

	TW_WARNING(_warn_get, TWMachineBase *m, int32_t index, int32_t which, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Get State on {machine} has no variable to put the state's name in. Pick one under Store In.",
			"Get State on {machine}: {variable} holds {kind}, and a state's name is a String, so it was not changed. Store it in a String variable.",
			"Get State on {machine}: Machine points at no machine, so there is nothing to ask. Pick a Machine, or a node with one under it.",
		};
		// A number that is neither of the first two becomes NO_MACHINE, so the index can't run
		// past the table.
		report_warning(warnings[which == NO_VARIABLE || which == NO_TEXT ? which : NO_MACHINE], m, index,
				{ { "variable", store_in }, { "kind", kind_in_words(now) } });
	}
};

// Null when the path leads to no machine. An empty path is answered before any lookup and means
// the machine that runs this action.
static TWMachineBase *machine_asked(const Work<TWGetStateAction> &work) {
	if (work->machine_path.is_empty()) {
		return work.machine;
	}
	return TWMachine::machine_of_or_above(node_at(work.machine, work->machine_path));
}

static void ask(Work<TWGetStateAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_get, NO_VARIABLE);
	}
	const TWMachineBase *other = machine_asked(work);
	if (!other) {
		return TW_WARN(work, _warn_get, NO_MACHINE);
	}
	// A machine that isn't running is not asked for its state. A null one is named instead, and
	// the result is stored too, so a name from an earlier run doesn't linger in the variable.
	const String name = name_of_state(other->is_running() ? other->get_current_state() : Ref<Resource>());
	if (!work.store_text(work->store_in, name)) {
		TW_WARN(work, _warn_get, NO_TEXT, work.variable(work->store_in));
	}
}

TW_DESCRIBE(TWGetStateAction) {
	kind.does<ask>();

	TW_SETTING(machine_path,
			"The machine to ask. It can be a Machine node, a node with one under it, or a node inside something with a machine, such as an enemy's hurtbox. Leave empty for this machine.");
	TW_SETTING(store_in, "The String variable the state's name goes into.");
}
