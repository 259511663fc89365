#pragma once

#include "base/nodes.hpp"

#include "machine/machine_base.hpp"

namespace godot {

inline bool is_machine(const Node *node) {
	return Object::cast_to<TWMachineBase>(node);
}

// The node and all that are under it, parents first.
Array whole_branch(Node *node);
// Machines are no part of what a game maker lays out under a node, and what was freed in this frame no longer counts.
Array children_without_machines(const Node *node);

// After a process mode was changed: the machines in the branch set their clocks by it.
void notify_machines_under(Node *node, const TWMachineBase *except = nullptr);

} // namespace godot
