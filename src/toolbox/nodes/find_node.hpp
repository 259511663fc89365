#pragma once

#include "base/nodes.hpp"
#include "kind/readers.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// The scene being played, or the root when there is none. What is made for nobody in particular goes under it.
Node *scene_or_root(const SceneTree *tree);
// The same for a node in the tree. A game that puts its scenes under the root by itself has no current one: then it is
// the one around the node.
Node *scene_around(Node *node);

// What is made beside a node, and not for it alone, goes under the scene being played. But a game that is drawn in a
// small view has its world there, and a layer has a canvas of its own. Without any of these it is the node's parent.
// The node is in the tree.
Node *scene_beside(const Node *node);

// The node itself when it is of the class, else the first one under it. At every level a child that still has the
// class's own name comes before the others.
Node *first_of_class(Node *node, const String &kind);

// The node itself when it is of the class, else the nearest above it that is.
template <typename N>
N *first_above(Node *node) {
	N *found = nullptr;
	for (; node && !found; node = node->get_parent()) {
		found = as_class<N>(node);
	}
	return found;
}

// For whoever asks every frame: searches anew only once what was found is moved away or gone.
template <typename F>
Node *find_once(Node *from, HeldNode &found, F search) {
	Node *known = found.get();
	if (!known || !is_or_holds(from, known)) {
		known = search(from);
		found = HeldNode(known);
	}
	return known;
}

template <typename N>
struct Picked {
	HeldNode found;
};

// For a setting that may name a player, a light or the like: the node there if it is one, and when the setting is empty
// the machine's own node or the first one under it. Null when there is none.
template <typename N, typename Asker>
N *find_picked(const Asker &asker, const NodePath &path) {
	Node *node = asker.node(path);
	if (node && path.is_empty()) {
		node = find_once(node, asker.template remembered<Picked<N>>().found,
				[](Node *from) { return first_of_class(from, N::get_class_static()); });
	}
	return as_class<N>(node);
}

// The first of the node's children that the function says yes to.
template <typename F>
Node *first_child(const Node *node, F is_wanted, bool include_internal = false) {
	for (int32_t i = 0, count = node->get_child_count(include_internal); i < count; i++) {
		if (Node *child = node->get_child(i, include_internal); is_wanted(child)) {
			return child;
		}
	}
	return nullptr;
}

// The first of the node and all those under it that the function says yes to.
template <typename F>
Node *first_under(Node *node, F is_wanted, bool include_internal = false) {
	if (is_wanted(node)) {
		return node;
	}
	for (int32_t i = 0; i < node->get_child_count(include_internal); i++) {
		if (Node *found = first_under(node->get_child(i, include_internal), is_wanted, include_internal)) {
			return found;
		}
	}
	return nullptr;
}

} // namespace godot
