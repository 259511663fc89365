/*
 * Carries a point from the world into a node's own space by undoing the node's global transform.
 * The two in_own_space functions do the sums, one for 3D and one for 2D, and return nil where the
 * space is too flat to be undone. After that convert either warns or stores the answer. Nothing is
 * kept between runs, so each one measures from where the node is at that moment.
 */
#include "placed_node.hpp"

#include "kind/kind.hpp"

using namespace godot;

// Indexes into the warnings of _warn_local, in the same order as the sentences.
enum { NO_NODE, SQUASHED, NOWHERE_TO_STORE };

class TWToLocalAction : public TWMachineAction {
	TW_KIND(TWToLocalAction, TWMachineAction,
			"Turn a place in the world into a place in a node's own space, the way Godot's to_local does. It tells how far in front of the player an enemy is, whether a click landed left or right of a turret, or where on a moving platform something is standing. The answer is measured from the node itself, along its own directions, so it follows the node as it moves, turns and grows. Works on a 2D node, a 3D one and a Control. To Global turns it back. In 3D a node's forward is along minus Z, so something in front of it comes out with a Z below 0. In 2D, right is plus X and down is plus Y.")

	NodePath node_path;
	Variant global_point = Vector3();
	StringName store_in;

	String summary_default() const override {
		return vformat("%s = %s in %s's own space", store_in, said(global_point), name_in_line(node_path));
	}

	TW_WARNING(_warn_local, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"To Local on {machine}: {why}. Pick a 2D node, a 3D node or a Control under Node.",
			"To Local on {machine}: {node} has a scale of 0, so its space is squashed flat and no place in the world has an answer in it. Give it a scale above 0 first.",
			"To Local on {machine}: Store In is empty, so the answer goes nowhere. Pick a variable under Store In.",
		};
		report_warning(warnings, which, m, index,
				{ { "why", lacking_node_words(node, "no space of its own", "measure from") }, { "node", node } });
	}
};

// A space is flat when it has next to no room for the lengths of its axes. Being small isn't being flat: many a model
// is scaled to a hundredth.
static constexpr real_t least_room = 0.00001;

// Both are nil for a flat space.

static Variant in_own_space(const Transform3D &space, const Variant &point) {
	const Basis &axes = space.basis;
	// The room these axes would have if they stood square to each other, which is the most their
	// lengths allow. Comparing with this rather than with a fixed number is what lets small models
	// through: at a scale of 0.01 both sides are 0.000001 before least_room, so the share is 1.
	const real_t most_room = axes.get_column(0).length() * axes.get_column(1).length() * axes.get_column(2).length();
	// A mirrored node has a determinant below 0, hence the abs. The comparison is strict so that
	// an axis of length 0 fails it, as 0 isn't more than 0.
	const bool has_room = Math::abs(axes.determinant()) > least_room * most_room;
	return has_room ? Variant(space.affine_inverse().xform(as_vector3(point))) : Variant();
}

static Variant in_own_space(const Transform2D &space, const Variant &point) {
	// In 2D the engine keeps a scale of 0 as 0.00001.
	constexpr real_t shortest_axis = 0.0001;
	const real_t x = space[0].length();
	const real_t y = space[1].length();
	// Two tests, for two ways of being flat. With axes 1 and 0.00001 long and square to each
	// other, the determinant equals x * y and would pass the second, so the first has to catch it.
	// The second catches long axes that are skewed onto nearly the same line.
	const bool has_room = MIN(x, y) > shortest_axis && Math::abs(space.determinant()) > least_room * x * y;
	// The affine inverse undoes scale and skew too, where the plain inverse expects axes of length
	// 1 that stand square.
	return has_room ? Variant(space.affine_inverse().xform(as_vector2(point))) : Variant();
}

static void convert(Work<TWToLocalAction> &work) {
	Node *node = work.node(work->node_path);
	if (!has_a_place(node)) {
		return TW_WARN(work, _warn_local, NO_NODE, node);
	}
	const CanvasItem *flat = Object::cast_to<CanvasItem>(node);
	// The type of the transform picks the overload, and with it whether the point is read as two
	// numbers or three.
	const Variant answer = flat
			? in_own_space(flat->get_global_transform(), work->global_point)
			: in_own_space(Object::cast_to<Node3D>(node)->get_global_transform(), work->global_point);
	// Nil comes from a flat space. It is told before an empty Store In, so a slot with both
	// troubles warns of the scale first.
	if (holds_nothing(answer)) {
		TW_WARN(work, _warn_local, SQUASHED, node);
	} else if (is_empty(work->store_in)) {
		TW_WARN(work, _warn_local, NOWHERE_TO_STORE, nullptr);
	} else {
		work.store(work->store_in, answer);
	}
}

TW_DESCRIBE(TWToLocalAction) {
	kind.does<convert>();

	TW_SETTING(
			node_path, "The node whose own space to measure in. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(global_point,
			"The place in the world, with two numbers in a 2D game and three in a 3D one. Press Var to read it from a variable. A node in one stands for where it is.")
			.vector();
	TW_SETTING(store_in, "The variable the place in the node's own space goes into.");
}
