#pragma once

#include "base/late_call.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Adds a node at the end of the frame, unless it was freed meanwhile. `then` is called with the node once it has
// joined.
template <typename T, typename F>
void add_child_later(Node *parent, T *node, F then) {
	late_call(node, "Add to the scene later",
			[parent_id = parent->get_instance_id(), then](T *joining, const LateArguments &) {
				Node *later_parent = Object::cast_to<Node>(ObjectDB::get_instance(parent_id));
				if (joining->is_queued_for_deletion() || joining->get_parent()) {
					return;
				}
				if (!later_parent) {
					joining->queue_free();
					return;
				}
				later_parent->add_child(joining);
				then(joining);
			})
			.call_deferred();
}

// Adds it at once where it can. The parent may still be setting up its children, as it is when a machine starts with
// the scene. When a machine comes back into the tree, those above it do so again although they count as ready. One that
// is telling its children something takes none either, which only shows when it is asked.
template <typename T, typename F>
void add_child_safely(const TWMachineBase *machine, Node *parent, T *node, F then) {
	if (parent->is_node_ready() && !machine->is_resuming()) {
		parent->add_child(node);
		if (node->get_parent()) {
			then(node);
			return;
		}
	}
	add_child_later(parent, node, then);
}

} // namespace godot
