#include "results.hpp"

#include "base/values.hpp"
#include "design/twins.hpp"
#include "machine/machine.hpp"

using namespace godot;

bool godot::store_result(TWMachineBase *machine, const StringName &variable, const Variant &result) {
	const Variant *found = machine->find_value(variable);
	if (!found || found->get_type() == result.get_type()) {
		machine->set_value(variable, result);
		return true;
	}
	// To become text, an object may ask its script.
	const StringName name = variable;
	const Variant held = *found;
	if (!can_fit(held, result)) {
		return false;
	}
	machine->set_value(name, fitted_to(held, result));
	return true;
}

bool godot::holds_whole(TWMachineBase *machine, const StringName &variable) {
	const TWMachine *node = machine->as_machine_node();
	return node && node->holds_whole(variable);
}

bool godot::takes_text(const Variant &held) {
	return holds_nothing(held) || is_text(held);
}
