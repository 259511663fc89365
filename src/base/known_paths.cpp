#include "known_paths.hpp"

#include "name.hpp"
#include "node_paths.hpp"

#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <utility>

using namespace godot;

static uint64_t tree_changes = 1;

void KnownPaths::forget() {
	tree_changes++;
}

void KnownPaths::watch(SceneTree *p_tree) {
	static uint64_t watched = 0;
	if (std::exchange(watched, p_tree->get_instance_id()) != p_tree->get_instance_id()) {
		p_tree->connect(TW_NAME("tree_changed"), callable_mp_static(&KnownPaths::forget));
	}
}

// The engine keeps a path once for all who copy it, and a NodePath is the pointer to it.
static bool is_same_path(const NodePath &one, const NodePath &other) {
	static_assert(sizeof(NodePath) == sizeof(void *), "A NodePath is no longer just a pointer.");
	return std::memcmp(static_cast<const void *>(&one), static_cast<const void *>(&other), sizeof(NodePath)) == 0;
}

KnownPaths::Found &KnownPaths::entry_for(const NodePath &p_path) {
	for (Found &one : found) {
		if (is_same_path(one.path, p_path)) {
			return one;
		}
	}
	// Paths that are read from a variable are new each time.
	constexpr uint32_t few = 8;
	if (found.size() >= few) {
		found.clear();
	}
	found.push_back({ p_path, HeldNode(), 0 });
	return found[found.size() - 1];
}

Node *KnownPaths::at(const Node *p_from, const NodePath &p_path) {
	Found &known = entry_for(p_path);
	// Whoever hears of a change after us may have asked for a node that was just about to go.
	Node *node = known.as_of == tree_changes ? known.node.get() : nullptr;
	if (!node) {
		node = node_at(p_from, p_path);
		known.node = HeldNode(node);
		// Outside the tree anything may change without a word.
		known.as_of = node && node->is_inside_tree() && p_from->is_inside_tree() ? tree_changes : 0;
	}
	return node;
}
