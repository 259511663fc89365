#include "results.hpp"

#include "base/values.hpp"
#include "design/twins.hpp"
#include "machine/machine.hpp"

using namespace godot;

bool godot::store_result(TWMachineBase *machine, const StringName &variable, const Variant &result) {
	const Variant held = machine->get_value(variable);
	if (!can_fit(held, result)) {
		return false;
	}
	machine->set_value(variable, fitted_to(held, result));
	return true;
}

bool godot::holds_whole(TWMachineBase *machine, const StringName &variable) {
	const TWMachine *node = machine->as_machine_node();
	return node && node->holds_whole(variable);
}

bool godot::takes_text(const Variant &held) {
	return holds_nothing(held) || is_text(held);
}
