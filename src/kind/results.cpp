/*
 * Puts results into variables without changing the kind of value they hold. store_result() writes
 * at once where no conversion is needed and otherwise stores what fit() makes of the result, or
 * nothing. keep_whole() prepares a number for an int variable beforehand.
 */
#include "results.hpp"

#include "settings_from_variables.hpp"

#include "base/addon_script.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "base/words.hpp"
#include "design/walk.hpp"
#include "machine/machine.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;

// One for a node, a resource or anything at all: it is declared with nothing in it.
static bool can_be_empty(TWMachineBase *p_machine, const StringName &variable) {
	TWMachine *node = p_machine->as_machine_node();
	if (!node) {
		return false;
	}
	const Ref<TWMachineTemplate> design = node->get_template();
	const Array variables = design.is_valid() ? design->get_variables() : node->get_variables();
	// Stays true for a variable that isn't declared at all.
	bool can_be = true;
	each<TWMachineVariable>(variables, [&](const TWMachineVariable *declared) {
		if (is_same(declared->peek_variable_name(), variable)) {
			can_be = holds_nothing(declared->peek_default_value());
		}
	});
	return can_be;
}

bool godot::store_result(TWMachineBase *machine, const StringName &variable, const Variant &result, bool is_sum) {
	const auto write = is_sum ? &TWMachineBase::set_value : &TWMachineBase::replace_value;
	const Variant *found = machine->find_value(variable);
	const Variant::Type type = result.get_type();
	// An int 2 for a variable that holds 1.5 is handed on as it is; a 2.7 for one that holds 1 has
	// to go through fit().
	const bool becomes_a_fraction = type == Variant::INT && found && found->get_type() == Variant::FLOAT;
	const bool empties = holds_nothing(result) && can_be_empty(machine, variable);
	if (!found || found->get_type() == type || becomes_a_fraction || empties) {
		(machine->*write)(variable, result);
		return true;
	}
	// To become text, an object may ask its script.
	const StringName name = variable;
	// A script that runs in fit() may change the machine's variables, so it gets a copy of the
	// held value, and the pointer isn't used after this.
	const std::optional<Variant> fitted = fit(Variant(*found), result);
	if (fitted) {
		(machine->*write)(name, *fitted);
	}
	return fitted.has_value();
}

Variant godot::keep_whole(TWMachineBase *p_machine, const StringName &variable, double answer) {
	ERR_FAIL_NULL_V(p_machine, answer);
	const Variant *held = p_machine->find_value(variable);
	if (!held || held->get_type() != Variant::INT) {
		return answer;
	}
	const int64_t whole = to_whole(answer);
	// An answer a hair off its whole number, such as 3.0000001 beside 3, is stored without a word;
	// 2.7 is told.
	if (!Math::is_equal_approx(answer, double(whole))) {
		warn_once_for(p_machine, vformat("whole:%s", variable),
				vformat("%s on %s is an int, so %s was rounded to %d. Make it a float in the Variables tab to keep fractions.",
						variable, p_machine->get_name(), number(answer), whole));
	}
	return whole;
}

bool godot::holds_whole(TWMachineBase *machine, const StringName &variable) {
	const TWMachine *node = machine->as_machine_node();
	return node && node->holds_whole(variable);
}

// These are the two cases in which fit() cannot refuse a text: nothing held accepts anything, and
// text accepts whatever can be written out.
bool godot::takes_text(const Variant &held) {
	return holds_nothing(held) || is_text(held);
}
