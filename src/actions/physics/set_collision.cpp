/*
 * Switches collision shapes off or on, or adds and removes collision layers and masks bit by bit,
 * for a node and what lies under it. set_collision sends the first two changes to switch_shapes
 * and the rest to change_layers. Both gather their targets through itself_or_under, which does not
 * look inside another body or area. Each write goes through change_for together with
 * `for_seconds`, and a search that finds no target ends in a warning instead.
 */
#include "kind/kind.hpp"
#include "layer_names.hpp"
#include "toolbox/nodes/in_seconds.hpp"
#include "toolbox/physics/changes.hpp"
#include "toolbox/physics/collision_shapes.hpp"
#include "toolbox/physics/waking.hpp"

using namespace godot;

enum { NO_NODE, NO_SHAPE, NO_COLLISION };

class TWSetCollisionAction : public TWMachineAction {
	TW_KIND(TWSetCollisionAction, TWMachineAction,
			"Switch a node's collision on or off, or change which layers it is on and which it bumps into, with the layers picked by name, such as World, Player, Enemies and Pickups. A ghost walks through walls, a player drops through a platform, a door stops blocking once it is open, a pickup stops being picked up twice. Give it a time and it changes back on its own.")

	TW_ENUM(Change, DISABLE, ENABLE, ADD_COLLISION_LAYER, REMOVE_COLLISION_LAYER, ADD_COLLISION_MASK,
			REMOVE_COLLISION_MASK)

	NodePath node_path;
	Change change = DISABLE;
	// One bit for each layer, with bit 0 for layer 1. 5 is binary 101, so it means layers 1 and 3.
	int64_t layers = 1;
	double for_seconds = 0;

	String summary_default() const override;

	// The shapes that are the node's own: not those of another body inside it.
	static TypedArray<Node> shapes_of(Node *p_node);
	// The node if it is a body or an area, else the topmost ones under it.
	static TypedArray<Node> bodies_of(Node *p_node);
	TW_BOUND(static void, wake_what_rests_on, const Array &shapes) { godot::wake_what_rests_on(shapes); }

	TW_WARNING(_warn_set_collision, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Set Collision on {machine}: Node points at nothing, so no collision is changed. Pick the node under Node.",
			{ "Set Collision on {machine}: {node} has no collision shape to switch.", Told::EVERY_TIME },
			{ "Set Collision on {machine}: {node} has no collision to put on layers.", Told::EVERY_TIME },
		};
		// Any number but the first two becomes NO_COLLISION, which keeps the index inside the
		// array.
		report_warning(
				warnings, is_any_of(which, NO_NODE, NO_SHAPE) ? which : NO_COLLISION, m, index, { { "node", node } });
	}
};

String TWSetCollisionAction::summary_default() const {
	const String who = name_in_line(node_path);
	const String time = for_seconds > 0 ? vformat(" for %s s", number(for_seconds)) : String();
	// Fills the three places that each of these lines has, in this order: who, the layers, the
	// time.
	const auto with_layers = [&](const char *line) {
		return vformat(line, who, layers_in_line(layers, shown_on_2d(this)), time);
	};
	switch (change) {
		case DISABLE:
			return vformat("Collision off for %s%s", who, time);
		case ENABLE:
			return vformat("Collision on for %s%s", who, time);
		case ADD_COLLISION_LAYER:
			return with_layers("Put %s on layers %s%s");
		case REMOVE_COLLISION_LAYER:
			return with_layers("Take %s off layers %s%s");
		case ADD_COLLISION_MASK:
			return with_layers("%s bumps into layers %s%s");
		default:
			return with_layers("%s passes through layers %s%s");
	}
}

using NodeTest = bool (*)(const Object *);

// What lies inside a body or an area is that one's own.
static void collect_under(Node *node, NodeTest is_wanted, TypedArray<Node> &r_found) {
	for (int32_t i = 0; i < node->get_child_count(); i++) {
		Node *child = node->get_child(i);
		if (is_wanted(child)) {
			r_found.push_back(child);
		}
		// The search goes on below a shape or a plain node, but not below a body or an area, even
		// one that was just taken. For a player with an Area2D inside, the Area2D's shapes are
		// left out and the player's own are found.
		if (!is_collision_object(child)) {
			collect_under(child, is_wanted, r_found);
		}
	}
}

// The starting node is exempt from the border that collect_under keeps: a body asked for its
// shapes is searched, though it is a collision object itself. When the node is already what is
// wanted, it is the sole result and nothing under it is looked at.
static TypedArray<Node> itself_or_under(Node *node, NodeTest is_wanted) {
	TypedArray<Node> found;
	if (is_wanted(node)) {
		found.push_back(node);
	} else {
		collect_under(node, is_wanted, found);
	}
	return found;
}

TypedArray<Node> TWSetCollisionAction::shapes_of(Node *p_node) {
	ERR_FAIL_NULL_V(p_node, TypedArray<Node>());
	return itself_or_under(p_node, is_collision_shape);
}

TypedArray<Node> TWSetCollisionAction::bodies_of(Node *p_node) {
	ERR_FAIL_NULL_V(p_node, TypedArray<Node>());
	return itself_or_under(p_node, is_collision_object);
}

static void switch_shapes(const Work<TWSetCollisionAction> &work, Node *node) {
	const Array shapes = TWSetCollisionAction::shapes_of(node);
	if (shapes.is_empty()) {
		return TW_WARN(work, _warn_set_collision, NO_SHAPE, node);
	}
	for (const Variant &shape : shapes) {
		// The property says the opposite of switching on: DISABLE writes true and ENABLE writes
		// false.
		change_for(work->for_seconds, work.machine, as_node(shape), TW_NAME("disabled"),
				work->change == TWSetCollisionAction::DISABLE);
	}
}

static void change_layers(const Work<TWSetCollisionAction> &work, Node *node) {
	using Action = TWSetCollisionAction;
	const Array bodies = Action::bodies_of(node);
	if (bodies.is_empty()) {
		return TW_WARN(work, _warn_set_collision, NO_COLLISION, node);
	}
	const bool adds = is_any_of(work->change, Action::ADD_COLLISION_LAYER, Action::ADD_COLLISION_MASK);
	// The order of the enum matters here: both layer changes come before ADD_COLLISION_MASK, and
	// the mask changes start with it. The place left open takes a layer number counted from 1.
	const char *layer = work->change < Action::ADD_COLLISION_MASK ? "collision_layer:%d" : "collision_mask:%d";
	for (const Variant &body : bodies) {
		about_to_leave(as_node(body));
		for (int32_t i = 0; i < 32; i++) {
			// The shift binds tighter than the `&`, so this reads bit i. With `layers` at 5, i
			// passes at 0 and 2, so layers 1 and 3 are written and this loop leaves the other bits
			// alone.
			if (work->layers >> i & 1) {
				change_for(work->for_seconds, work.machine, as_node(body), vformat(layer, i + 1), adds);
			}
		}
	}
}

static void set_collision(Work<TWSetCollisionAction> &work) {
	Node *node = work.node(work->node_path);
	if (!node) {
		TW_WARN(work, _warn_set_collision, NO_NODE, node);
	} else if (work->change < TWSetCollisionAction::ADD_COLLISION_LAYER) {
		// DISABLE and ENABLE are the values before ADD_COLLISION_LAYER. A change added to the enum
		// lands on one side of this split by its place there.
		switch_shapes(work, node);
	} else {
		change_layers(work, node);
	}
}

TW_DESCRIBE(TWSetCollisionAction) {
	kind.script("collision");
	kind.does_once<set_collision>();

	TW_SETTING(node_path,
			"The node. Leave empty for Self, the node this Machine works on. Everything under it with collision is changed too, but not another body inside it.");
	TW_SETTING(change, "What to do.");
	TW_SETTING(layers, "The layers, by name, such as World, Player, Enemies, Pickups, or one of your own.")
			.hint(PROPERTY_HINT_LAYERS_3D_PHYSICS)
			.hidden_for<&self_type::change, DISABLE, ENABLE>();
	TW_SETTING(for_seconds,
			"Change it back after this many seconds, as a player drops through a platform and then stands on platforms again. Zero leaves it changed.")
			.seconds();

	TW_METHOD(shapes_of, "node");
	TW_METHOD(bodies_of, "node");
	kind.method<&all_shapes_in>("all_shapes_in", "node");
	kind.method<&layers_in_line>("layer_list", "bits", "in_2d");
}
