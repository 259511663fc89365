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
};

// By the name of the variable, beside the machine, or beside the game for a global variable.
Beside<NameMap<ExactNumber>> numbers;

const Object *owner_of(TWMachineBase *p_machine, const StringName &p_variable) {
	return shares(p_machine, p_variable) ? static_cast<const Object *>(Engine::get_singleton()->get_main_loop())
										 : p_machine;
}

} // namespace

double godot::exact_number_in(TWMachineBase *machine, const StringName &variable) {
	const Variant held = machine->get_value(variable);
	const NameMap<ExactNumber> *known = numbers.is_empty() ? nullptr : numbers.find(owner_of(machine, variable));
	const ExactNumber *number = known ? known->getptr(variable) : nullptr;
	const bool is_behind = number && held.get_type() == number->written.get_type() && held == number->written;
	return is_behind ? number->exact : as_number(held);
}

void godot::keep_exact_number(
		TWMachineBase *machine, const StringName &variable, double exact, const Variant &written) {
	if (written.get_type() != Variant::FLOAT || double(written) != exact) {
		numbers.of(owner_of(machine, variable))[variable] = { exact, written };
	} else if (NameMap<ExactNumber> *known = numbers.is_empty() ? nullptr : numbers.find(owner_of(machine, variable))) {
		known->erase(variable);
	}
}
