#include "character_move.hpp"

#include "base/physics_frame.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/capsule_shape2d.hpp>
#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/cylinder_shape3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>

using namespace godot;

enum { NO_SHAPE, NO_HEIGHT, NO_SHORTER, NO_ROOM };

class TWCrouchAction : public TWMachineAction {
	TW_KIND(TWCrouchAction, TWMachineAction,
			"Make a character shorter while the state runs, and its own height again when the state is left. It suits crouching, ducking under a swing, crawling through a gap or sliding along the floor. It is the collision shape that changes, not just the picture, so a shorter character really does fit under things a tall one cannot. It keeps the character's feet where they are as it shrinks. While it is crouched it watches the space overhead and sends an event when there is room to stand up and another when there is not, the first as soon as it crouches and then each time that changes. A template leaves the crouch on Room Above Event. Without that check a character stands up inside the ceiling it just crawled under. Put it on a CharacterBody2D or a CharacterBody3D with a CollisionShape under it. The shape's own resource is never changed, so other things using the same shape are left alone.")

	NodePath body_path;
	NodePath shape_path;
	double crouched_height = 1.0;
	StringName crouched_height_variable;
	StringName room_above_event;
	StringName no_room_above_event;
	StringName stays_while_held;
	StringName stood_up_event;

	struct Memory {
		// Until its first update: when a body changes its shape between two physics frames, every area around takes it
		// for gone and come back.
		bool is_new = true;
		// How much shorter it is now, and what makes it so: its shape and where that is.
		double lost = 0;
		std::vector<Claim> claims;
		std::optional<bool> had_room;
	};

	String summary_default() const override {
		return vformat("Crouch to %s tall", amount_in_line(crouched_height, crouched_height_variable));
	}
	bool wants_physics_default() const override { return true; }

	TW_WARNING(
			_warn_crouch, TWMachineBase *m, int32_t index, int32_t which, Node *node, double standing, double wanted) {
		static constexpr Warning warnings[] = {
			"Crouch on {machine}: {node} has no CollisionShape under it, and a character with no shape has no height to change.",
			"Crouch on {machine}: {node}'s shape has no height to change. A capsule, a cylinder, a box or a rectangle can be crouched, but a circle or a sphere cannot.",
			"Crouch on {machine}: {node} is {standing} tall and was asked to crouch to {wanted}, which is no shorter, so nothing happens.",
			"Crouch on {machine}: {node} stood up with something overhead in the way, so it may be pushed out of the scenery. Leave the crouching state on Room Above, or set Stays While Held and leave it on Stood Up.",
		};
		if (which == NO_SHAPE || node) {
			report_warning(warnings, which, m, index,
					{ { "node", name_or_nothing(node) }, { "standing", number(standing) },
							{ "wanted", number(wanted) } });
		}
	}
};

static Node *shape_node_of(const Work<TWCrouchAction> &work, const Node *body) {
	if (!work->shape_path.is_empty()) {
		return work.node(work->shape_path);
	}
	const auto is_shape = [](const Node *child) {
		return Object::cast_to<CollisionShape2D>(child) || Object::cast_to<CollisionShape3D>(child);
	};
	return body ? first_child(body, is_shape) : nullptr;
}

// The property that says how tall a shape is. Empty for a ball, and for what is no shape.
static NodePath height_property(const Object *shape) {
	if (Object::cast_to<RectangleShape2D>(shape) || Object::cast_to<BoxShape3D>(shape)) {
		return NodePath("size:y");
	}
	const bool has_height = Object::cast_to<CapsuleShape2D>(shape) || Object::cast_to<CapsuleShape3D>(shape) ||
			Object::cast_to<CylinderShape3D>(shape);
	return has_height ? NodePath("height") : NodePath();
}

// Where gravity is turned over its feet are on the ceiling, at its other end.
static bool stands_on_a_ceiling(Node *node) {
	bool does = false;
	with_character(node, [&](auto &body) {
		using V = VectorOf<std::decay_t<decltype(body)>>;
		V own_up;
		own_up.y = is_flat<std::decay_t<decltype(body)>> ? -1 : 1;
		does = turned_with(body, own_up).dot(body.get_up_direction()) < 0;
	});
	return does;
}

static Variant place_lowered(Node *shape_node, real_t by) {
	const Variant place = shape_node->get(TW_NAME("position"));
	return place.get_type() == Variant::VECTOR2 ? Variant(Vector2(place) + Vector2(0, by))
												: Variant(Vector3(place) - Vector3(0, by, 0));
}

static void shrink(Work<TWCrouchAction> &work) {
	constexpr double flattest = 0.01;
	Node *body = work.node(work->body_path);
	Node *shape_node = shape_node_of(work, body);
	if (!shape_node) {
		return TW_WARN(work, _warn_crouch, NO_SHAPE, body, 0.0, 0.0);
	}
	const Ref<Resource> shape = Object::cast_to<Resource>(object_in(shape_node->get(TW_NAME("shape"))));
	const NodePath height = height_property(shape.ptr());
	const double standing = height.is_empty() ? 0.0 : double(shape->get_indexed(height));
	const double wanted = MAX(work.number(work->crouched_height, work->crouched_height_variable), flattest);
	if (standing <= 0) {
		return TW_WARN(work, _warn_crouch, NO_HEIGHT, shape_node, 0.0, 0.0);
	}
	if (standing <= wanted) {
		return TW_WARN(work, _warn_crouch, NO_SHORTER, shape_node, standing, wanted);
	}
	// Other characters may have the same shape.
	const Ref<Resource> shorter = shape->duplicate();
	shorter->set_indexed(height, wanted);
	auto &own = work.own();
	own.lost = standing - wanted;
	// A shape shrinks toward its middle, and the feet are to stay where they are.
	const double lowered = own.lost / (stands_on_a_ceiling(body) ? -2 : 2);
	own.claims = { Claim(shape_node, TW_NAME("shape"), shorter),
		Claim(shape_node, TW_NAME("position"), place_lowered(shape_node, real_t(lowered))) };
}

static void stand_up(TWCrouchAction::Memory &own) {
	own.lost = 0;
	const std::vector<Claim> claims = std::exchange(own.claims, {});
	if (Node *shape_node = Object::cast_to<Node>(claims[0].object())) {
		in_physics_frame(shape_node, "Crouch: stand up", [claims](Node *) {
			for (Claim claim : claims) {
				claim.end();
			}
		});
	}
}

// Whether the body, short as it is now, could rise by what it has lost. Only a character can be asked.
static bool has_room_above(Node *node, double lost) {
	bool has_room = true;
	with_character_in_scene(node, [&](auto &body) {
		has_room = !body.test_move(body.get_global_transform(), body.get_up_direction() * real_t(lost));
	});
	return has_room;
}

static void look_overhead(Work<TWCrouchAction> &work, double) {
	auto &own = work.own();
	if (std::exchange(own.is_new, false)) {
		shrink(work);
	}
	Node *body = own.lost > 0 ? work.node(work->body_path) : nullptr;
	if (!body) {
		return;
	}
	const bool has_room = has_room_above(body, own.lost);
	if (is_news(own.had_room, has_room) && !work.send(has_room ? work->room_above_event : work->no_room_above_event)) {
		return;
	}
	if (has_room && !is_empty(work->stays_while_held) && !input_held(work->stays_while_held)) {
		stand_up(own);
		work.send(work->stood_up_event);
	}
}

static void leave(Work<TWCrouchAction> &work) {
	auto &own = work.own();
	if (own.lost == 0) {
		return;
	}
	Node *body = work.node(work->body_path);
	if (can_ask_physics() && !has_room_above(body, own.lost)) {
		TW_WARN(work, _warn_crouch, NO_ROOM, body, 0.0, 0.0);
	}
	stand_up(own);
}

TW_DESCRIBE(TWCrouchAction) {
	kind.goes_on<look_overhead>();
	kind.exit<leave>();

	TW_SETTING(body_path, "The character body to shorten. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(shape_path, "The CollisionShape to shorten. Leave empty for the first one under the body.");
	TW_SETTING(crouched_height,
			"How tall it is while crouched, in metres in 3D or pixels in 2D. About half its standing height reads as a crouch, and a third of it reads as a crawl.")
			.range("0.01,100,0.01,or_greater,hide_slider")
			.metres();
	TW_SETTING(crouched_height_variable, "Read the crouched height from this variable instead.");
	TW_SETTING(room_above_event,
			"Event sent when there is room overhead to stand up. It is sent straight away if there is room as it crouches, and again each time room comes back after something was in the way. Leave the crouch on this event to stand up as soon as there is room. Empty sends nothing.");
	TW_SETTING(no_room_above_event,
			"Event sent when something overhead is in the way of standing up. It is sent straight away if it crouches under something, and again each time something gets in the way after there was room. Empty sends nothing.");
	TW_SETTING(stays_while_held,
			"Stay crouched while this control is held, and stand up by itself once it is let go and there is room overhead. This one setting is all of hold-to-crouch, and it keeps a character from standing up inside a ceiling without the template having to check. On a stick it stays down while the stick is pushed at least half way down, so rolling the thumb back toward level to run stands it up. Empty leaves the standing up to your template.");
	TW_SETTING(stood_up_event,
			"Event sent when it has stood up by itself, having been let go with room overhead. Leave the crouching state on this. Empty sends nothing.");
}
