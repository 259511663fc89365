#pragma once

#include "machine/machine.hpp"

namespace godot {

// Whether a machine's variable is a global one. One of the machine's own may only happen to be called like one.
inline bool shares(TWMachineBase *machine, const StringName &variable) {
	const TWMachine *node = machine->as_machine_node();
	return node && node->is_global_value(variable);
}

} // namespace godot
