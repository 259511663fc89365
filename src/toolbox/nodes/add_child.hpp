#pragma once

#include "base/late_call.hpp"
#include "base/nodes.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// A parent may still be setting up its children, as it is when a machine starts with the scene. When a machine comes
// back into the tree, those above it do so again although they count as ready. The machine may be null.
inline bool may_be_busy(const TWMachineBase *machine, const Node *parent) {
	return !parent->is_node_ready() || (machine && machine->is_resuming());
}

// For whoever adds the node in a way of their own: `join` is given the parent and the node at the end of the frame,
// unless the node was freed meanwhile. One whose parent has gone by then is freed.
template <typename T, typename F>
void join_later(Node *parent, T *node, const char *text, F join) {
	late_call(node, text, [parent_id = parent->get_instance_id(), join](T *joining, const LateArguments &) {
		if (joining->is_queued_for_deletion() || joining->get_parent()) {
			return;
		}
		if (Node *later_parent = node_by_id(parent_id)) {
			join(later_parent, joining);
		} else {
			joining->queue_free();
		}
	}).call_deferred();
}

// The same, but at once where it can. A parent that is telling its children something takes none, which only shows when
// it is asked: `join` is then called a second time.
template <typename T, typename F>
void join_safely(const TWMachineBase *machine, Node *parent, T *node, const char *text, F join) {
	if (!may_be_busy(machine, parent)) {
		const uint64_t id = node->get_instance_id();
		const uint64_t parent_id = parent->get_instance_id();
		join(parent, node);
		if (!ObjectDB::get_instance(id) || node->get_parent() || !ObjectDB::get_instance(parent_id)) {
			return;
		}
	}
	join_later(parent, node, text, join);
}

template <typename T, typename F>
auto add_child_and(F then) {
	return [then](Node *parent, T *node) {
		const uint64_t id = node->get_instance_id();
		parent->add_child(node);
		if (ObjectDB::get_instance(id) && node->get_parent()) {
			then(node);
		}
	};
}

// Adds a node at the end of the frame. `then` is called with the node once it has joined.
template <typename T, typename F>
void add_child_later(Node *parent, T *node, F then) {
	join_later(parent, node, "Add to the scene later", add_child_and<T>(then));
}

// Adds it at once where it can.
template <typename T, typename F>
void add_child_safely(const TWMachineBase *machine, Node *parent, T *node, F then) {
	join_safely(machine, parent, node, "Add to the scene later", add_child_and<T>(then));
}

} // namespace godot
