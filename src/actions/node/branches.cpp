#include "branches.hpp"

using namespace godot;

bool godot::is_being_removed(const Node *node) {
	while (node && !node->is_queued_for_deletion()) {
		node = node->get_parent();
	}
	return node;
}

Array godot::children_without_machines(const Node *node) {
	Array children;
	each_child_but_machines(node, [&](Node *child) { children.push_back(child); });
	return children;
}
