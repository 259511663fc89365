#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// The node itself when it is of the class, else the first one under it. At every level a child that still has the
// class's own name comes before the others.
Node *first_of_class(Node *node, const String &kind);

// The same for whoever asks every frame: what was found is kept in a slot's memory, until it is moved away or gone.
Node *find_once(Node *from, const String &kind, const StringName &key, Dictionary memory);

// The first of the node and all those under it that the function says yes to.
template <typename F>
Node *first_under(Node *node, F is_wanted) {
	if (is_wanted(node)) {
		return node;
	}
	for (int32_t i = 0; i < node->get_child_count(); i++) {
		if (Node *found = first_under(node->get_child(i), is_wanted)) {
			return found;
		}
	}
	return nullptr;
}

} // namespace godot
