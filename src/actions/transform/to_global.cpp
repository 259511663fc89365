/*
 * Carries a point from a node's own space into the world and stores the answer in a variable. Each
 * run of convert looks the node up again and uses its transform as it is then, so nothing is kept
 * between runs. The kind of node decides whether the point is read with two numbers or three.
 */
#include "placed_node.hpp"

#include "kind/kind.hpp"

using namespace godot;

// The order matches the sentences in _warn_global, which are picked by these numbers.
enum { NO_NODE, NOWHERE_TO_STORE };

class TWToGlobalAction : public TWMachineAction {
	TW_KIND(TWToGlobalAction, TWMachineAction,
			"Turn a place in a node's own space into a place in the world, the way Godot's to_global does. It finds the spot two metres in front of a gun where a bullet should start, a point just above a character's head, or a place beside a door to walk to. The place is measured from the node itself, along its own directions, so the answer follows the node as it moves, turns and grows. Works on a 2D node, a 3D one and a Control. To Local turns it back. In 3D a node's forward is along minus Z, so two metres in front of it is (0, 0, -2). In 2D, right is plus X and down is plus Y.")

	NodePath node_path;
	// A Variant, since it may hold two numbers or three. It is turned into the right vector in
	// convert, once the node is known.
	Variant local_point = Vector3();
	StringName store_in;

	String summary_default() const override {
		return vformat("%s = %s from %s, in the world", store_in, said(local_point), name_in_line(node_path));
	}

	TW_WARNING(_warn_global, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"To Global on {machine}: {why}. Pick a 2D node, a 3D node or a Control under Node.",
			"To Global on {machine}: Store In is empty, so the answer goes nowhere. Pick a variable under Store In.",
		};
		report_warning(warnings, which, m, index,
				{ { "why", lacking_node_words(node, "no space of its own", "measure from") } });
	}
};

static void convert(Work<TWToGlobalAction> &work) {
	Node *node = work.node(work->node_path);
	if (!has_a_place(node)) {
		TW_WARN(work, _warn_global, NO_NODE, node);
	} else if (is_empty(work->store_in)) {
		// No node is passed on, because this sentence names none.
		TW_WARN(work, _warn_global, NOWHERE_TO_STORE, nullptr);
	} else if (const CanvasItem *flat = Object::cast_to<CanvasItem>(node)) {
		// Goes through the transform, since a Control has no to_global of its own as a Node2D has.
		// For a node at (100, 50) that is turned a quarter clockwise, the point (10, 0) comes out
		// at (100, 60).
		work.store(work->store_in, flat->get_global_transform().xform(as_vector2(work->local_point)));
	} else {
		// The cast isn't tested, so this branch relies on has_a_place: what it lets through and
		// isn't a CanvasItem has to be a Node3D.
		work.store(work->store_in, Object::cast_to<Node3D>(node)->to_global(as_vector3(work->local_point)));
	}
}

TW_DESCRIBE(TWToGlobalAction) {
	kind.does<convert>();

	TW_SETTING(node_path,
			"The node whose own space the place is in. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(local_point,
			"The place in the node's own space, with two numbers in a 2D game and three in a 3D one. (0, 0, -2) is two metres in front of a 3D node, and (0, 0) is the node itself.")
			.vector();
	TW_SETTING(store_in,
			"The variable the place in the world goes into. Move To, Look At or Spawn can use it from there.");
}
