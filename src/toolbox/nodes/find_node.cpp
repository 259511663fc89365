/*
 * Picks the node that new things go under, by the tree's current scene where nothing nearer fits
 * and with a fallback where there is none, and finds the first node of a class in a branch.
 */
#include "find_node.hpp"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

Node *godot::scene_or_root(const SceneTree *tree) {
	Node *scene = tree->get_current_scene();
	return scene ? scene : tree->get_root();
}

Node *godot::scene_around(Node *node) {
	const SceneTree *tree = node->get_tree();
	if (Node *current = tree->get_current_scene()) {
		return current;
	}
	// Stops at the child of the root, so the node has to lie below the root.
	while (node->get_parent() != tree->get_root()) {
		node = node->get_parent();
	}
	return node;
}

Node *godot::scene_beside(const Node *node) {
	const CanvasItem *flat = as_class<CanvasItem>(node);
	if (CanvasLayer *layer = flat ? flat->get_canvas_layer_node() : nullptr) {
		return layer;
	}
	SubViewport *small_view = as_class<SubViewport>(node->get_viewport());
	Node *scene = small_view ? small_view : node->get_tree()->get_current_scene();
	return scene ? scene : node->get_parent();
}

Node *godot::first_of_class(Node *node, const String &kind) {
	if (node->is_class(kind)) {
		return node;
	}
	Node *named = node->get_node_or_null(kind);
	if (named && named->is_class(kind)) {
		return named;
	}
	// Goes depth first: a match deep under the first child comes before the second child itself.
	for (int32_t i = 0; i < node->get_child_count(); i++) {
		if (Node *found = first_of_class(node->get_child(i), kind)) {
			return found;
		}
	}
	return nullptr;
}
