/*
 * Remembers, beside a machine or the running game, the exact number behind a variable that shows
 * another. Each entry also holds what was written for it, and number_behind() uses the entry just
 * as long as the variable still holds that; otherwise the held value is what counts.
 */
#include "exact_number.hpp"

#include "shared.hpp"

#include "base/beside.hpp"
#include "base/name.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/main_loop.hpp>

using namespace godot;

namespace {

struct ExactNumber {
	double exact;
	Variant written;
	bool is_income;
};

// By the name of the variable, beside the machine, or beside the game for a global variable.
Beside<NameMap<ExactNumber>> numbers;

const Object *owner_of(TWMachineBase *p_machine, const StringName &p_variable) {
	return shares(p_machine, p_variable) ? static_cast<const Object *>(Engine::get_singleton()->get_main_loop())
										 : p_machine;
}

// Null when there is none, or when it has been written by others since.
ExactNumber *number_behind(TWMachineBase *p_machine, const StringName &p_variable, const Variant &p_held) {
	NameMap<ExactNumber> *known = numbers.is_empty() ? nullptr : numbers.find(owner_of(p_machine, p_variable));
	ExactNumber *number = known ? known->getptr(p_variable) : nullptr;
	// The types are compared as well, since a Variant of 1 equals one of 1.0.
	const bool is_behind = number && p_held.get_type() == number->written.get_type() && p_held == number->written;
	return is_behind ? number : nullptr;
}

} // namespace

double godot::exact_number_in(TWMachineBase *machine, const StringName &variable) {
	const Variant held = machine->get_value(variable);
	const ExactNumber *number = number_behind(machine, variable, held);
	return number ? number->exact : as_number(held);
}

void godot::store_sum(TWMachineBase *machine, const StringName &variable, const Variant &sum) {
	ExactNumber *number = number_behind(machine, variable, machine->get_value(variable));
	if (number && number->is_income && sum.get_type() == Variant::INT) {
		// With 7.6 behind a written 7, a sum of 12 adds 5 and leaves 12.6. `written` has to
		// follow, or the next look would take the entry for outdated.
		number->exact += double(int64_t(sum) - int64_t(number->written));
		number->written = sum;
	}
	machine->set_value(variable, sum);
}

void godot::keep_exact_number(
		TWMachineBase *machine, const StringName &variable, double exact, const Variant &written, bool is_income) {
	// A float that is the exact number itself needs no entry, and an older one is dropped below.
	if (written.get_type() != Variant::FLOAT || double(written) != exact) {
		numbers.of(owner_of(machine, variable))[variable] = { exact, written, is_income };
	} else if (NameMap<ExactNumber> *known = numbers.is_empty() ? nullptr : numbers.find(owner_of(machine, variable))) {
		known->erase(variable);
	}
}
