#include "kind/kind.hpp"
#include "kind/warning.hpp"
#include "kind/wording.hpp"
#include "toolbox/variables/results.hpp"

namespace godot {

class TWGetLastEventAction : public TWMachineAction {
	TW_KIND(TWGetLastEventAction, TWMachineAction)

public:
	StringName store_in = "event";

	String summary_default() const override { return vformat("%s = the event that led to this state", store_in); }
	bool works_after_finishing_default() const override { return false; }

	void _warn_get(Node *m, int32_t index, int32_t which, const Variant &now) const;
};

void TWGetLastEventAction::_warn_get(Node *m, int32_t index, int32_t which, const Variant &now) const {
	static constexpr Warning warnings[] = {
		{ "Get Last Event on {machine} has no variable to put the event's name in. Pick one under Store In." },
		{ "Get Last Event on {machine}: {variable} holds {kind}, and an event's name is a String, so it was not changed. Store it in a String variable." },
	};
	report_warning(
			warnings[which == 0 ? 0 : 1], m, index, { { "variable", store_in }, { "kind", kind_in_words(now) } });
}

static void store_name(Work<TWGetLastEventAction> &query) {
	const StringName variable = query->store_in;
	const String name = query.machine->last_event();
	if (variable.is_empty()) {
		TW_WARN(query, _warn_get, 0, Variant());
	} else if (!store_text(query.machine, variable, name)) {
		TW_WARN(query, _warn_get, 1, query.machine->get_value(variable));
	}
}

TW_DESCRIBE(TWGetLastEventAction) {
	kind.category("machine");
	kind.help(
			"Put the name of the event that brought the machine into this state into a String variable. The name is the event on the transition that led here, FINISHED when the state before finished its work. A state no event led to (the first state the machine starts in, or one reached by Go To State) gives an empty name.");
	kind.does_once<store_name>();

	TW_SETTING(store_in).help("The String variable the event's name goes into.");

	ClassDB::bind_method(D_METHOD("_warn_get", "m", "index", "which", "now"), &TWGetLastEventAction::_warn_get);
}

} // namespace godot
