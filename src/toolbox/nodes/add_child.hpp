#pragma once

#include "base/heard_from_above.hpp"
#include "base/late_call.hpp"
#include "base/nodes.hpp"
#include "machine/machine_base.hpp"
#include "toolbox/nodes/claims.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Whether a parent may take no child now, and let none go. It may still be setting up its children, as it is when a
// machine starts with the scene. When a machine comes back into the tree, those above it do so again although they
// count as ready. Or it is telling its children something. The machine may be null.
inline bool may_be_busy(const TWMachineBase *machine, const Node *parent) {
	return !parent->is_node_ready() || (machine && machine->is_resuming()) ||
			HeardFromAbove::is_being_told_through(parent);
}

// Adds a child that can be found by its name, with a number after it when the name is taken: "Rat", "Rat2", "Rat3".
void add_named_child(Node *parent, Node *node);

// For whoever adds the node in a way of their own: `join` is given the parent and the node at the end of the frame,
// unless the node was freed meanwhile. One whose parent has gone by then is freed. What the machine's action holds back
// waits for it; with a null machine nothing does.
template <typename T, typename F>
void join_later(TWMachineBase *machine, Node *parent, T *node, const char *text, F join) {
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
	if (machine) {
		machine->hold_back_until_frame_ends();
	}
}

// The same, but at once where it can. A script may have asked for it while the parent is busy in a way that nobody
// knows of: the engine complains then, and `join` is called a second time.
template <typename T, typename F>
void join_safely(TWMachineBase *machine, Node *parent, T *node, const char *text, F join) {
	if (!may_be_busy(machine, parent)) {
		const uint64_t id = node->get_instance_id();
		const uint64_t parent_id = parent->get_instance_id();
		join(parent, node);
		if (!ObjectDB::get_instance(id) || node->get_parent() || !ObjectDB::get_instance(parent_id)) {
			return;
		}
	}
	join_later(machine, parent, node, text, join);
}

template <typename T, typename F>
auto add_child_and(F then) {
	return [then](Node *parent, T *node) {
		const uint64_t id = node->get_instance_id();
		add_named_child(parent, node);
		if (ObjectDB::get_instance(id) && node->get_parent()) {
			then(node);
		}
	};
}

// Adds a node at the end of the frame, and nobody waits for it. `then` is called with the node once it has joined.
template <typename T, typename F>
void add_child_later(Node *parent, T *node, F then) {
	join_later(nullptr, parent, node, "Add to the scene later", add_child_and<T>(then));
}

// Adds it at once where it can.
template <typename T, typename F>
void add_child_safely(TWMachineBase *machine, Node *parent, T *node, F then) {
	join_safely(machine, parent, node, "Add to the scene later", add_child_and<T>(then));
}

// Whether a node can leave its parent for another. One that moves itself never does so at once.
bool can_move_now(TWMachineBase *machine, const Node *node, const Node *new_parent);

// Calls `move` with a node that is to go under another parent, at once where it can, else at the end of the frame. As
// with join_safely(), the engine may refuse all the same. It has the node stay where it is then, or without any parent.
template <typename F>
void move_safely(TWMachineBase *machine, Node *node, Node *new_parent, const char *text, F move) {
	const auto go = [move](Node *moved, const LateArguments &) {
		const NudgesOff bare(moved);
		move(moved);
	};
	if (can_move_now(machine, node, new_parent)) {
		const HeldNode held(node);
		const HeldNode to(new_parent);
		go(node, LateArguments(nullptr, 0));
		if (!held.get() || !to.get() || node->get_parent() == new_parent) {
			return;
		}
		if (!node->get_parent()) {
			return join_later(machine, new_parent, node, text, add_named_child);
		}
	}
	late_call(node, text, go).call_deferred();
	machine->hold_back_until_frame_ends();
}

} // namespace godot
