#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// All of a class below a node, in the order of the tree: also internal ones, and those that no scene owns.
inline TypedArray<Node> all_below(const Node *node, const char *kind) {
	return node->find_children("*", kind, true, false);
}

// The node itself or the first of those. Null for no node as well.
inline Node *self_or_first_below(Node *node, const char *kind) {
	if (!node || node->is_class(kind)) {
		return node;
	}
	const TypedArray<Node> found = all_below(node, kind);
	return found.is_empty() ? nullptr : Object::cast_to<Node>(found[0]);
}

} // namespace godot
