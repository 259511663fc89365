#include "kind/kind.hpp"
#include "kind/warning.hpp"
#include "kind/wording.hpp"
#include "machine/machine.hpp"
#include "toolbox/variables/results.hpp"
#include "toolbox/variables/state_name.hpp"

namespace godot {

class TWGetStateAction : public TWMachineAction {
	TW_KIND(TWGetStateAction, TWMachineAction)

public:
	NodePath machine_path;
	StringName store_in;

	String summary_default() const override {
		return vformat("%s = %s's state", store_in, name_in_line(machine_path, "this machine"));
	}

	void _warn_get(Node *m, int32_t index, int32_t which, const Variant &now) const;
};

void TWGetStateAction::_warn_get(Node *m, int32_t index, int32_t which, const Variant &now) const {
	static constexpr Warning warnings[] = {
		{ "Get State on {machine} has no variable to put the state's name in. Pick one under Store In." },
		{ "Get State on {machine}: {variable} holds {kind}, and a state's name is a String, so it was not changed. Store it in a String variable." },
		{ "Get State on {machine}: Machine points at no machine, so there is nothing to ask. Pick a Machine, or a node with one under it." },
	};
	report_warning(warnings[which == 0 || which == 1 ? which : 2], m, index,
			{ { "variable", store_in }, { "kind", kind_in_words(now) } });
}

static TWMachineBase *machine_asked(const Work<TWGetStateAction> &question) {
	if (question->machine_path.is_empty()) {
		return question.machine;
	}
	return TWMachine::machine_of_or_above(question.machine->get_node_or_null(question->machine_path));
}

static void ask(Work<TWGetStateAction> &question) {
	const StringName variable = question->store_in;
	if (variable.is_empty()) {
		TW_WARN(question, _warn_get, 0, Variant());
		return;
	}
	const TWMachineBase *other = machine_asked(question);
	if (!other) {
		TW_WARN(question, _warn_get, 2, Variant());
		return;
	}
	const String name = name_of_state(other->is_running() ? other->get_current_state() : Ref<Resource>());
	if (!store_text(question.machine, variable, name)) {
		TW_WARN(question, _warn_get, 1, question.machine->get_value(variable));
	}
}

TW_DESCRIBE(TWGetStateAction) {
	kind.category("machine");
	kind.help(
			"Put the name of the state a machine is in into a String variable. Show what a guard is doing over its head while you test, let a door ask whether the switch's machine is in On, or have a Switch send a different event for each state the boss is in. Leave Machine empty to ask about this machine. The name is the deepest state running, the one inside the others. A machine in Combat, and inside that in Attacking, says Attacking. A machine that is not running is in no state, and gives an empty name. The In State check asks yes or no about one state instead.");
	kind.does<ask>();

	TW_SETTING(machine_path)
			.help("The machine to ask. It can be a Machine node, a node with one under it, or a node inside something with a machine, such as an enemy's hurtbox. Leave empty for this machine.");
	TW_SETTING(store_in).help("The String variable the state's name goes into.");

	ClassDB::bind_method(D_METHOD("_warn_get", "m", "index", "which", "now"), &TWGetStateAction::_warn_get);
}

} // namespace godot
