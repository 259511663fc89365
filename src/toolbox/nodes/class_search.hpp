#pragma once

#include "base/nodes.hpp"

#include <initializer_list>

namespace godot {

// All of a class below a node, in the order of the tree: also internal ones, and those that no scene owns.
inline TypedArray<Node> all_below(const Node *node, const char *kind) {
	return node->find_children("*", kind, true, false);
}

// The node, then all below it or, with a class, all of that. Any of them may go meanwhile.
template <typename F>
void each_in_branch(Node *branch, F visit, const char *kind = "") {
	Array nodes = all_below(branch, kind);
	nodes.push_front(branch);
	for (const Variant &entry : nodes) {
		if (Node *node = as_node(entry)) {
			visit(node);
		}
	}
}

// The node itself when it is of one of the classes, else the first below it, of the first class that has any. Null for
// no node as well.
inline Node *self_or_first_below(Node *node, std::initializer_list<const char *> kinds) {
	for (const char *kind : kinds) {
		if (!node || node->is_class(kind)) {
			return node;
		}
	}
	for (const char *kind : kinds) {
		if (const TypedArray<Node> found = all_below(node, kind); !found.is_empty()) {
			return Object::cast_to<Node>(found[0]);
		}
	}
	return nullptr;
}

} // namespace godot
