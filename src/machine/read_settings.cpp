/*
 * Lets an action or a condition fill its settings from the machine's variables. A holder that is
 * neither, or reads none, is left as it is.
 */
#include "read_settings.hpp"

#include "design/condition.hpp"
#include "machine_base.hpp"

using namespace godot;

bool godot::read_settings_for(TWMachineBase *p_machine, Object *p_holder) {
	// Taken beforehand, because after the read the pointer may dangle and only the id can still be
	// asked about.
	const uint64_t machine_id = p_machine->get_instance_id();
	TWMachineAction *action = Object::cast_to<TWMachineAction>(p_holder);
	TWMachineCondition *condition = Object::cast_to<TWMachineCondition>(p_holder);
	if (action && action->reads_variables()) {
		action->read_variables(p_machine->as_machine_node());
	} else if (condition && condition->reads_variables()) {
		condition->read_variables(p_machine->as_machine_node());
	}
	return ObjectDB::get_instance(machine_id) != nullptr;
}
