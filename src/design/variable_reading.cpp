/*
 * Fills an object's settings with the values of machine variables, and gives a setting its typed
 * value back when the machine lacks the variable. Both entry points end in read_settings(), which
 * saves the typed value in `typed_in` before overwriting the setting, then lets value_for() choose
 * what to write. VariableReading differs in keeping the array of keys between calls.
 */
#include "variable_reading.hpp"

#include "readers.hpp"
#include "twins.hpp"
#include "values.hpp"

#include "machine/machine_base.hpp"

using namespace godot;

static Variant value_for(Object *object, const StringName &setting, const StringName &variable, const Variant &typed,
		TWMachineBase *machine) {
	if (variable.is_empty()) {
		return typed;
	}
	const Variant held = machine->get_value(variable);
	if (typed.get_type() == Variant::NODE_PATH) {
		return path_to(machine, held);
	}
	// A variable that exists but holds nothing goes on to the fitting below; a missing one brings
	// the typed value back.
	if (holds_nothing(held) && !machine->has_value(variable)) {
		return typed;
	}
	if (!can_fit(typed, held)) {
		say_it_cannot_fit(object, setting, variable, held, typed, machine);
	}
	return fitted_to(typed, held);
}

// The list is taken as it is now: a script's setter may name other settings meanwhile, or free the machine.
static void read_settings(Object *object, const Array settings, const VariablesBySetting &named, Dictionary &typed_in,
		TWMachineBase *machine) {
	const uint64_t machine_id = machine->get_instance_id();
	for (int64_t i = 0; i < settings.size() && (i == 0 || ObjectDB::get_instance(machine_id)); i++) {
		const StringName setting = settings[i];
		// Only the first reading sees what was typed: later the setting holds a variable's value.
		if (!typed_in.has(setting)) {
			typed_in[setting] = object->get(setting);
		}
		const Variant typed = typed_in[setting];
		object->set(setting, value_for(object, setting, named.get(setting, StringName()), typed, machine));
	}
}

void godot::read_variables_into(
		Object *p_object, const VariablesBySetting &named, Dictionary typed_in, TWMachineBase *p_machine) {
	if (named.is_empty()) {
		return;
	}
	ERR_FAIL_NULL(p_object);
	ERR_FAIL_NULL(p_machine);
	read_settings(p_object, named.keys(), named, typed_in, p_machine);
}

void VariableReading::read_into(Object *p_object, const VariablesBySetting &p_named, TWMachineBase *p_machine) {
	if (p_named.is_empty()) {
		return;
	}
	ERR_FAIL_NULL(p_machine);
	// Scripts change the dictionary in place, which nobody is told of.
	if (settings.size() != p_named.size() || !p_named.has_all(settings)) {
		// Assigned, not changed in place, so a loop still running over the former array keeps it
		// whole.
		settings = p_named.keys();
	}
	read_settings(p_object, settings, p_named, typed_in, p_machine);
}
