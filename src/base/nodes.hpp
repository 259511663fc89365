#pragma once

#include "values.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <atomic>
#include <type_traits>
#include <typeinfo>

namespace godot {

// As Object::cast_to(), which asks the engine each time. Here the engine is asked about the objects of a class once, as
// long as none of another comes between.
template <typename T, typename O>
std::conditional_t<std::is_const_v<O>, const T, T> *as_class(O *object) {
	if constexpr (std::is_base_of_v<T, std::remove_const_t<O>>) {
		return object;
	} else {
		static std::atomic<const std::type_info *> is_one = nullptr;
		static std::atomic<const std::type_info *> is_none = nullptr;
		const std::type_info *type = object ? &typeid(*object) : nullptr;
		if (!type || type == is_none.load(std::memory_order_relaxed)) {
			return nullptr;
		}
		if (type == is_one.load(std::memory_order_relaxed)) {
			return static_cast<T *>(const_cast<std::remove_const_t<O> *>(object));
		}
		const auto found = Object::cast_to<T>(object);
		// What the binding layer doesn't know is a plain Object to it, whatever its class.
		if (type != &typeid(Object)) {
			(found ? is_one : is_none).store(type, std::memory_order_relaxed);
		}
		return found;
	}
}

// Null for one that is gone, and for anything else.
inline Node *as_node(const Variant &value) {
	return as_class<Node>(object_in(value));
}
inline Node *node_by_id(uint64_t id) {
	return Object::cast_to<Node>(ObjectDB::get_instance(id));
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

// Whether it goes at the end of the frame, by itself or with what it is under. The engine says so of the topmost only.
inline bool is_being_removed(const Node *node) {
	while (node && !node->is_queued_for_deletion()) {
		node = node->get_parent();
	}
	return node;
}

} // namespace godot
