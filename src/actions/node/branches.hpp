#pragma once

#include "base/nodes.hpp"

#include "machine/machine_base.hpp"

namespace godot {

inline bool is_machine(const Node *node) {
	return Object::cast_to<TWMachineBase>(node);
}

// The node and all that are under it, parents first.
Array whole_branch(Node *node);
// Machines are no part of what a game maker lays out under a node.
Array children_without_machines(const Node *node);

// The engine moves no node while it or either parent is getting ready, as they are in a scene's first state.
bool can_move_now(const TWMachineBase *machine, const Node *node, const Node *new_parent);
// After a process mode was changed: the machines in the branch set their clocks by it.
void notify_machines_under(Node *node, const TWMachineBase *except = nullptr);

} // namespace godot
