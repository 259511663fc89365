/*
 * Gathers a node's children into an Array through each_child_but_machines.
 */
#include "branches.hpp"

using namespace godot;

Array godot::children_without_machines(const Node *node) {
	Array children;
	each_child_but_machines(node, [&](Node *child) { children.push_back(child); });
	return children;
}
