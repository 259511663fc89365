#pragma once

#include "base/nodes.hpp"

#include "machine/machine_base.hpp"

namespace godot {

// Machines are no part of what a game maker lays out under a node, and what was freed in this frame no longer counts.
template <typename F>
void each_child_but_machines(const Node *node, F visit) {
	for (int32_t i = 0, count = node->get_child_count(); i < count; i++) {
		Node *child = node->get_child(i);
		if (!as_class<TWMachineBase>(child) && !child->is_queued_for_deletion()) {
			visit(child);
		}
	}
}
inline Array children_without_machines(const Node *node) {
	Array children;
	each_child_but_machines(node, [&](Node *child) { children.push_back(child); });
	return children;
}

} // namespace godot
