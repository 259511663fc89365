#include "kind/kind.hpp"
#include "kind/warning.hpp"
#include "kind/wording.hpp"
#include "toolbox/variables/results.hpp"
#include "toolbox/variables/state_name.hpp"

namespace godot {

class TWGetPreviousStateAction : public TWMachineAction {
	TW_KIND(TWGetPreviousStateAction, TWMachineAction)

public:
	StringName store_in = "previous";

	String summary_default() const override { return vformat("%s = the state the machine came from", store_in); }
	bool works_after_finishing_default() const override { return false; }

	void _warn_get(Node *m, int32_t index, int32_t which, const Variant &now) const;
};

void TWGetPreviousStateAction::_warn_get(Node *m, int32_t index, int32_t which, const Variant &now) const {
	static constexpr Warning warnings[] = {
		{ "Get Previous State on {machine} has no variable to put the state's name in. Pick one under Store In." },
		{ "Get Previous State on {machine}: {variable} holds {kind}, and a state's name is a String, so it was not changed. Store it in a String variable." },
	};
	report_warning(
			warnings[which == 0 ? 0 : 1], m, index, { { "variable", store_in }, { "kind", kind_in_words(now) } });
}

static void store_name(Work<TWGetPreviousStateAction> &query) {
	const StringName variable = query->store_in;
	const String name = name_of_state(query.machine->previous_state());
	if (variable.is_empty()) {
		TW_WARN(query, _warn_get, 0, Variant());
	} else if (!store_text(query.machine, variable, name)) {
		TW_WARN(query, _warn_get, 1, query.machine->get_value(variable));
	}
}

TW_DESCRIBE(TWGetPreviousStateAction) {
	kind.category("machine");
	kind.help(
			"Put the name of the state the machine came from into a String variable. It is the state the machine was in just before it moved into this one. For a state inside another, it is the innermost state that was running. The first state the machine starts in came from nowhere, and gives an empty name.");
	kind.does_once<store_name>();

	TW_SETTING(store_in).help("The String variable the state's name goes into.");

	ClassDB::bind_method(D_METHOD("_warn_get", "m", "index", "which", "now"), &TWGetPreviousStateAction::_warn_get);
}

} // namespace godot
