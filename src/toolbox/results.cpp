/*
 * Stores a result where the held value can take it, and text where text or nothing is held; a
 * refusal leaves the variable as it was.
 */
#include "results.hpp"

#include "design/twins.hpp"
#include "design/values.hpp"

using namespace godot;

bool godot::store_result(TWMachineBase *machine, const StringName &variable, const Variant &result) {
	const Variant held = machine->get_value(variable);
	if (!can_fit(held, result)) {
		return false;
	}
	machine->set_value(variable, fitted_to(held, result));
	return true;
}

bool godot::store_text(TWMachineBase *machine, const StringName &variable, const String &text) {
	const Variant held = machine->get_value(variable);
	if (!holds_nothing(held) && !is_text(held)) {
		return false;
	}
	// A StringName stays one; a variable that held nothing gets a String.
	machine->set_value(variable, held.get_type() == Variant::STRING_NAME ? Variant(StringName(text)) : Variant(text));
	return true;
}
