#include "branches.hpp"

using namespace godot;

static void collect_branch(Node *node, Array &r_nodes) {
	r_nodes.push_back(node);
	for (int32_t i = 0, count = node->get_child_count(true); i < count; i++) {
		collect_branch(node->get_child(i, true), r_nodes);
	}
}

Array godot::whole_branch(Node *node) {
	Array nodes;
	collect_branch(node, nodes);
	return nodes;
}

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
