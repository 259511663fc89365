#pragma once

#include "cast.hpp"
#include "values.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

namespace godot {

// Null for one that is gone, and for anything else.
inline Node *as_node(const Variant &value) {
	return cast<Node>(object_in(value));
}
inline Node *node_by_id(uint64_t id) {
	return cast<Node>(ObjectDB::get_instance(id));
}

// A node held across calls that may free it.
class HeldNode {
public:
	HeldNode() = default;
	explicit HeldNode(const Node *p_node) :
			node(const_cast<Node *>(p_node)), id(p_node ? p_node->get_instance_id() : 0) {}

	// Null once it is gone.
	Node *get() const { return id && UtilityFunctions::is_instance_id_valid(id) ? node : nullptr; }

private:
	Node *node = nullptr;
	uint64_t id = 0;
};

// The engine's is_ancestor_of() can't be trusted with the node itself.
inline bool is_or_holds(const Node *branch, Node *node) {
	return branch == node || branch->is_ancestor_of(node);
}

} // namespace godot
