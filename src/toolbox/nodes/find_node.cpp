#include "find_node.hpp"

#include "base/cache.hpp"
#include "base/nodes.hpp"

#include "base/values.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

Node *godot::scene_or_root(const SceneTree *tree) {
	Node *scene = tree->get_current_scene();
	return scene ? scene : tree->get_root();
}

Node *godot::first_of_class(Node *node, const String &kind) {
	if (node->is_class(kind)) {
		return node;
	}
	Node *named = node->get_node_or_null(kind);
	if (named && named->is_class(kind)) {
		return named;
	}
	for (int32_t i = 0; i < node->get_child_count(); i++) {
		if (Node *found = first_of_class(node->get_child(i), kind)) {
			return found;
		}
	}
	return nullptr;
}

template <typename F>
static Node *remembered(Node *from, const StringName &key, Dictionary &memory, F search) {
	Node *known = as_node(memory.get(key, Variant()));
	if (known && is_or_holds(from, known)) {
		return known;
	}
	Node *found = search(from);
	if (found) {
		memory[key] = found;
	}
	return found;
}

Node *godot::find_once(Node *from, const StringName &kind, Dictionary &memory) {
	static Cache<StringName, StringName> keys;
	const StringName key = keys.get(kind, [](const String &name) { return StringName("found_" + name); });
	return remembered(from, key, memory, [&](Node *top) { return first_of_class(top, kind); });
}

Node *godot::find_once(Node *from, const StringName &key, Dictionary &memory, Node *(*search)(Node *from)) {
	return remembered(from, key, memory, search);
}
