#include "base/lasting.hpp"
#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/fingers.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/input/pointer.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/draw_order.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>

using namespace godot;

enum { NO_NODE, NO_PLACE, NO_BUTTON, NOTHING_TO_PRESS, NO_CAMERA };

class TWDragAction : public TWMachineAction {
	TW_KIND(TWDragAction, TWMachineAction,
			"Pick something up with the mouse and move it. Press on it, move the mouse, and let go to drop it. Cards, puzzle pieces, inventory items, furniture. Works in 2D and in 3D. In 3D it slides across the ground at the height it was picked up. The node needs a collision shape to be pressed on, or it can be a sprite or a control, which are pressed on where they are drawn. A rigid body is held still while it is carried and falls again when it is dropped. It carries on for as long as the state is active, and does not hold the state up, so it can be picked up and dropped as many times as the player likes.")

	NodePath node_path;
	StringName input_action = "Mouse: Left Button";
	bool from_anywhere = false;
	StringName picked_up_event;
	StringName dropped_event;

	struct Memory {
		std::optional<HeldNode> carried;
		double height = 0;
		Vector3 offset;
		Claim frozen;
		// That carries it, if any does.
		std::optional<Grip> grip;
	};

	String summary_default() const override { return vformat("Drag with %s", input_action); }

	TW_WARNING(_warn_drag, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Drag on {machine}: there is no node {where} to drag. Pick it again under Node.",
			"Drag on {machine}: {node} is a {class}, which has no place in the game to move. Pick a 2D or 3D node, or a Control.",
			"Drag on {machine} has no button picked to pick it up with. Pick one under Input Action.",
			"Drag on {machine}: {node} has no collision shape, picture or box to press on, so it can never be picked up. Give it a collision shape, or tick From Anywhere.",
			"Drag on {machine}: there is no Camera3D showing the game, so the mouse has no place in the world to carry {node} to. Add a Camera3D and tick Current on it.",
		};
		report_warning(warnings, which, m, index,
				{ { "where", node_path.is_empty() ? String("here") : "at " + path_in_words(node_path) },
						{ "node", node }, { "class", node ? node->get_class() : String() } });
	}
};

static bool has_shape_or_picture(const Node *node) {
	return Object::cast_to<CollisionObject2D>(node) || Object::cast_to<CollisionObject3D>(node) ||
			Object::cast_to<Sprite2D>(node) || Object::cast_to<AnimatedSprite2D>(node);
}

static const StringName &left_button() {
	return TW_NAME("Mouse: Left Button");
}

static void check_settings(Work<TWDragAction> &work) {
	track_fingers(work.tree());
	work.machine->hear_player();
	// The first press is heard of one that is known.
	input_action_for(left_button());
	Node *node = work.node(work->node_path);
	if (!node && !work->is_typed_in("node_path")) {
		return; // Such as whatever lies under the mouse, once there is something.
	}
	if (!has_a_place(node)) {
		TW_WARN(work, _warn_drag, node ? NO_PLACE : NO_NODE, node);
	} else if (is_empty(work->input_action)) {
		TW_WARN(work, _warn_drag, NO_BUTTON, node);
	} else if (!work->from_anywhere && !Object::cast_to<Control>(node) && !first_under(node, has_shape_or_picture)) {
		TW_WARN(work, _warn_drag, NOTHING_TO_PRESS, node);
	}
}

// On the node's own canvas, which may be a layer that the camera doesn't move, or in 3D on flat ground at that height.
// What is in 2D has no z. It is where the pointer is now, or where it was on the screen `then`.
static std::optional<Vector3> pointer_beside(Node *node, double height, const std::optional<Vector2> &then) {
	Viewport *viewport = node->get_viewport();
	Variant place;
	if (const CanvasItem *item = Object::cast_to<CanvasItem>(node)) {
		const Vector2 point = then ? from_screen_to(viewport).xform(*then) : as_vector2(pointer_on_screen(viewport));
		place = item->get_canvas_transform().affine_inverse().xform(point);
	} else if (const Camera3D *camera = then ? camera_showing(node) : nullptr) {
		place = ground_under(*camera, from_screen_to(viewport).xform(*then), height);
	} else {
		place = pointer_on_ground(camera_showing(node), height);
	}
	return is_vector(place) ? std::optional(as_vector3(place)) : std::nullopt;
}

static void pick_up(Work<TWDragAction> &work, Node *node, const std::optional<Grip> &grip) {
	const Vector3 place = as_vector3(position_of(node));
	const std::optional<Vector3> pointer =
			pointer_beside(node, place.y, grip ? std::optional(grip->start) : std::nullopt);
	if (!pointer) {
		if (!camera_showing(node)) {
			TW_WARN(work, _warn_drag, NO_CAMERA, node);
		}
		return;
	}
	auto &own = work.own();
	own = { HeldNode(node), place.y, place - *pointer, Claim(), grip };
	with_2d_or_3d<RigidBody2D, RigidBody3D>(
			node, [&](auto &body) { own.frozen = Claim(&body, TW_NAME("freeze"), true); });
	work.send(work->picked_up_event);
}

// What is carried stays the same, wherever the setting points by now.
static void let_go(Work<TWDragAction> &work) {
	auto own = std::exchange(work.own(), {});
	own.frozen.end();
	with_2d_or_3d<RigidBody2D, RigidBody3D>(
			own.carried ? own.carried->get() : nullptr, [&](auto &body) { body.set_linear_velocity({}); });
}

// Cards lie on one another, and each machine knows its own alone. So whatever is pressed on puts itself forward, and
// when all have had their turn the topmost is picked up. What is carried already stays in the hand, though the button
// was let go and pressed anew within a frame, and nothing else comes into it.
static Lasting<Array> pressed_on;

static void pick_up_topmost(SceneTree *, const LateArguments &) {
	const Array pile = pressed_on.get().duplicate();
	pressed_on.get().clear();
	Node *topmost = nullptr;
	Callable pick_it_up;
	for (int64_t i = 0; i < pile.size(); i++) {
		const Array pressed = pile[i];
		if (holds_nothing(pressed[1])) {
			return;
		}
		Node *node = as_node(pressed[0]);
		if (node && node->is_inside_tree() && (!topmost || is_in_front_of(node, topmost))) {
			topmost = node;
			pick_it_up = pressed[1];
		}
	}
	if (topmost) {
		pick_it_up.call(topmost);
	}
}

static void put_forward(SceneTree *tree, Node *node, const Variant &pick_it_up) {
	pressed_on.get().push_back(Array::make(node, pick_it_up));
	late_call(tree, "Drag: the topmost", pick_up_topmost).call_deferred();
}

static void wait_for_a_press(Work<TWDragAction> &work) {
	Node *node = input_just_pressed(work.machine, work->input_action) ? work.node(work->node_path) : nullptr;
	if (!node || !node->is_inside_tree() || is_press_taken_from(node)) {
		return;
	}
	const std::optional<Grip> grip =
			input_just_pressed(work.machine, left_button()) ? newest_grip(work.tree()) : std::nullopt;
	if (work->from_anywhere) {
		pick_up(work, node, grip);
	} else if (grip ? is_point_over(node, grip->start) : is_pointer_over(node)) {
		const auto pick_up_later = [grip](Work<TWDragAction> &late, const LateArguments &topmost) {
			if (late.still_here()) {
				pick_up(late, as_node(topmost[0]), grip);
			}
		};
		put_forward(work.tree(), node, work.later("Drag: picked up", pick_up_later));
	}
}

static void go_on(Work<TWDragAction> &work, double) {
	if (!work.tree() || is_empty(work->input_action)) {
		return;
	}
	auto &own = work.own();
	if (!own.carried) {
		return wait_for_a_press(work);
	}
	Node *carried = own.carried->get();
	if (!carried) {
		return let_go(work);
	}
	if (!carried->is_inside_tree()) {
		return;
	}
	const bool is_held = heard_last_press(work.machine, work->input_action) && input_held(work->input_action);
	if (is_held && input_just_pressed(work.machine, work->input_action)) {
		put_forward(work.tree(), carried, Variant());
	}
	std::optional<Vector2> lifted;
	if (own.grip && !is_held) {
		lifted = own.grip->end ? own.grip->end : lifted_at(work.tree(), own.grip->finger);
	}
	// What was let go in a pause lies where it was. The pointer has long been elsewhere, to click on Resume.
	if (is_held || !stood_still_at(work.machine, player_acted)) {
		if (const std::optional<Vector3> pointer = pointer_beside(carried, own.height, lifted)) {
			set_position_of(carried, *pointer + own.offset);
		}
	}
	if (!is_held) {
		let_go(work);
		work.send(work->dropped_event);
	}
}

TW_DESCRIBE(TWDragAction) {
	kind.does_once<check_settings>();
	kind.update<go_on>();
	kind.exit<let_go>();

	TW_SETTING(node_path, "What gets dragged. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(input_action,
			"What picks it up while held. It can be a mouse button, a key, a gamepad input or an input action.");
	TW_SETTING(from_anywhere,
			"Pick it up wherever the mouse is when the button is pressed, not only when the mouse is over it.");
	TW_SETTING(picked_up_event, "Sent when it is picked up.");
	TW_SETTING(dropped_event, "Sent when it is dropped.");
}
