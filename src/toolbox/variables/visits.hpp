#pragma once

#include "base/values.hpp"
#include "machine/machine_base.hpp"

namespace godot {

// How far a walk has come that takes one step at each visit to its state. It is kept in a variable, so it survives
// leaving the state, and a design can set it back.
inline int64_t steps_taken(const TWMachineBase *machine, const StringName &variable) {
	return MAX(whole_part(machine->get_value(variable, 0)), int64_t(0));
}

} // namespace godot
