/*
 * Splits a vector into its three numbers and stores each in a variable of its own. The vector is
 * the typed one unless a node is named, in which case the node's position replaces it. Everything
 * that can fail is checked before the first store, so the three variables are either all handled
 * or all left alone.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWGetVectorComponentsAction : public TWMachineAction {
	TW_KIND(TWGetVectorComponentsAction, TWMachineAction,
			"Take a Vector, or the place where a node stands, apart into its X, Y and Z, each into a float variable of its own.")

	Variant vector = Vector3();
	NodePath from_node;
	StringName store_x_in;
	StringName store_y_in;
	StringName store_z_in;

	String summary_default() const override {
		const String subject = name_in_line(from_node, said(vector));
		// Lists the parts that have a variable. If there are none, the summary ends in
		// not_picked() instead of an empty list.
		const String parts =
				stores_in_line({ { store_x_in, "its X" }, { store_y_in, "its Y" }, { store_z_in, "its Z" } });
		return parts.is_empty() ? vformat("Take %s apart %s", subject, not_picked())
								: vformat("Take %s apart: %s", subject, parts);
	}
	PackedStringArray variables_written_default() const override {
		return those_set({ store_x_in, store_y_in, store_z_in });
	}

	TW_PLAIN_WARNING(_warn_no_node,
			"Get Vector Components on {machine}: From Node points at nothing, so there is no place to take apart.")
	TW_PLAIN_WARNING_OF(_warn_no_place, Node *node, "Get Vector Components on {machine}: {why}.",
			{ "why", no_place_words(node, "From Node") })
};

static void take_apart(Work<TWGetVectorComponentsAction> &work) {
	Vector3 parts = as_vector3(work->vector);
	// A path that is set but leads nowhere gives a warning and doesn't fall back to the typed
	// vector.
	if (!work->from_node.is_empty()) {
		Node *node = work.node(work->from_node);
		// Catches a missing node as well as one without a position, and the null test below picks
		// the warning that fits.
		if (!has_a_place(node)) {
			return node ? TW_WARN(work, _warn_no_place, node) : TW_WARN(work, _warn_no_node);
		}
		parts = as_vector3(position_of(node));
	}
	work.store(work->store_x_in, parts.x);
	work.store(work->store_y_in, parts.y);
	work.store(work->store_z_in, parts.z);
}

TW_DESCRIBE(TWGetVectorComponentsAction) {
	kind.script("get_vector_parts");
	kind.does<take_apart>();

	TW_SETTING(vector, "The Vector to take apart: two numbers in a 2D game, three in a 3D one.").vector();
	TW_SETTING(from_node, "Take apart where this node stands instead. Empty uses Vector.");
	TW_SETTING(store_x_in, "The float variable X goes into. Empty keeps nothing.");
	TW_SETTING(store_y_in, "The float variable Y goes into, which is up in 3D and down in 2D. Empty keeps nothing.");
	TW_SETTING(store_z_in, "The float variable Z goes into, in a 3D game. Empty keeps nothing.")
			.shown_when(may_be_for_3d);
}
