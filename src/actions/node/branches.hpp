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
template <typename F>
void each_child_but_machines(const Node *node, F visit) {
	for (int32_t i = 0, count = node->get_child_count(); i < count; i++) {
		Node *child = node->get_child(i);
		if (!is_machine(child) && !child->is_queued_for_deletion()) {
			visit(child);
		}
	}
}
Array children_without_machines(const Node *node);

// After a process mode was changed: the machines in the branch set their clocks by it.
void notify_machines_under(Node *node, const TWMachineBase *except = nullptr);

} // namespace godot
