/*
 * Moves a node to a place in the world, or by a distance, by way of the shared glide. On entering,
 * start() works out where the node begins and where it ends, and begin_glide() takes both. The
 * updates then belong to glide_on(). A node or a goal without a place gives up before a glide
 * begins.
 */
#include "glide.hpp"

using namespace godot;

class TWMoveToAction : public GlidingAction {
	TW_KIND(TWMoveToAction, TWMachineAction,
			"Move a node to a place, or by a distance, over time, then finish. It suits a lift, a sliding door or a panel that slides in. Works on a 2D node, a 3D one and a Control, and goes through whatever is in the way.")

	Variant to = Vector3();

	String summary_default() const override {
		return vformat("Move%s %s %s%s%s", node_in_line(node_path), relative ? "by" : "to", said(to),
				relative && the_other_way ? " the other way" : "", over_seconds(duration));
	}

	// Two failures share this warning, and whether the node has a place tells them apart.
	TW_PLAIN_WARNING_OF(_warn_move, Node *node,
			has_a_place(node)
					? "Move To on {machine}: the variable that To is read from holds no place now, and no node that is in the scene, so {node} stays where it is."
					: "Move To on {machine}: {why}. Pick a 2D node, a 3D node or a Control under Node.",
			{ "node", node }, { "why", missing_node_words(node_path, node, "move") })
};

static void start(Work<TWMoveToAction> &work) {
	Node *node = work.node(work->node_path);
	// The goal stays Nil when the node has no place, so the one test below catches both a bad node
	// and a bad goal.
	Variant goal = has_a_place(node) ? place_in_world_of(node, work->to) : Variant();
	if (holds_nothing(goal)) {
		return TW_GIVE_UP(work, _warn_move, node);
	}
	const bool is_relative = work->relative;
	// A distance is measured under the parent, so a parent that moves meanwhile carries the node
	// along.
	const StringName &place = is_relative ? TW_NAME("position") : TW_NAME("global_position");
	// Outside the tree it has no place in the world.
	const Variant from = lasting_value(node, node->is_inside_tree() ? place : TW_NAME("position"));
	if (is_relative) {
		// From (10, 0) by (5, 0) under an unturned parent ends at (15, 0), or at (5, 0) the other
		// way. The distance is converted first because `from` is in the parent's measure.
		goal = worked_out(
				from, work->the_other_way ? Variant::OP_SUBTRACT : Variant::OP_ADD, way_under_parent(node, goal));
	}
	// An id is kept rather than the pointer, so that a node freed during begin_glide() is noticed.
	// 0 finds no object, which skips the reset for a move that takes time.
	const uint64_t jumping = work->duration > 0 ? 0 : node->get_instance_id();
	begin_glide(work, node, { place, from, goal, work->smooth });
	// Or it would be drawn on its way there.
	if (ObjectDB::get_instance(jumping) && node->is_inside_tree() && node->is_physics_interpolated()) {
		node->reset_physics_interpolation();
	}
}

TW_DESCRIBE(TWMoveToAction) {
	kind.enter<start>();
	kind.update<glide_on>();

	TW_SETTING(node_path, "Node to move. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(to,
			"The place in the world to end at, with two numbers in a 2D game and three in a 3D one. A node in a variable stands for where it is when the move starts.")
			.vector();
	TW_SETTING(relative, "Treat the place above as a distance from where the node starts.");
	TW_SETTING(the_other_way, "Only with Relative. Move the opposite way, so a door that slid open slides shut.")
			.shown_for<&self_type::relative, true>();
	TW_SETTING(duration, "Seconds the move takes. Zero puts it there at once.").seconds();
	TW_SETTING(smooth, "Ease in and out. Off keeps a steady speed.");
}
