/*
 * Shortens a character's collision shape while the state runs and gives it back at the end.
 * start() puts off crouch() to a physics frame, and crouch() lays two claims on the shape node, a
 * shorter copy of the shape and a position that keeps the feet in place. look_overhead() then
 * mends the position when the up direction turns over, tells of room overhead, and may stand the
 * character up. stand_up() is reached from there or on leaving the state, takes the claims out of
 * the memory and ends them after the physics frame.
 */
#include "character_move.hpp"

#include "base/physics_frame.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>

using namespace godot;

enum { NO_SHAPE, NO_HEIGHT, NO_SHORTER, NO_ROOM };

class TWCrouchAction : public CharacterAction {
	TW_KIND(TWCrouchAction, TWMachineAction,
			"Make a character shorter while the state runs, and its own height again when the state is left. It suits crouching, ducking under a swing, crawling through a gap or sliding along the floor. It is the collision shape that changes, not just the picture, so a shorter character really does fit under things a tall one cannot. It keeps the character's feet where they are as it shrinks. While it is crouched it watches the space overhead and sends an event when there is room to stand up and another when there is not, the first as soon as it crouches and then each time that changes. A template leaves the crouch on Room Above Event. Without that check a character stands up inside the ceiling it just crawled under. Put it on a CharacterBody2D or a CharacterBody3D with a CollisionShape under it. The shape's own resource is never changed, so other things using the same shape are left alone.")

	NodePath shape_path;
	double crouched_height = 1.0;
	StringName crouched_height_variable;
	StringName room_above_event;
	StringName no_room_above_event;
	StringName stays_while_held;
	StringName stood_up_event;

	struct Memory {
		// While it is crouched: a shorter shape, and where that is.
		std::vector<Claim> claims;
		// How the body stood when the position claim was last worked out, for find_feet() to
		// compare with.
		bool is_on_a_ceiling = false;
		// Empty until the first look, so that the first answer counts as news either way.
		std::optional<bool> had_room;
	};

	String summary_default() const override {
		return vformat("Crouch to %s tall", amount_in_line(crouched_height, crouched_height_variable));
	}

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

// 0 for a ball, and for what is no shape.
static double height_of(const Object *shape) {
	// A box or a rectangle has no height property, which reads as nil, and the y of its size is
	// used. Without a shape the 0 given here isn't nil, so the next line takes it as the height
	// and doesn't reach into a null shape.
	const Variant height = shape ? shape->get(TW_NAME("height")) : Variant(0);
	return height.get_type() == Variant::NIL ? as_vector3(shape->get(TW_NAME("size"))).y : double(height);
}

// Where gravity is turned over his feet are on the ceiling, at his other end.
static bool stands_on_a_ceiling(Node *node) {
	bool does = false;
	with_character(node, [&](auto &body) {
		// The body's own up is -Y in 2D, where Y points down. An upright 3D body whose up
		// direction is (0, -1, 0) gives -1 and is on a ceiling, while one that has been turned
		// over along with gravity gives 1 and isn't.
		const auto own_up = as_vector_of(body, Vector3(0, is_2d(&body) ? -1 : 1, 0));
		does = turned_with(body, own_up).dot(body.get_up_direction()) < 0;
	});
	return does;
}

// How much shorter it is with a shape than when it stands.
static double lost_with(const Node *shape_node, const Variant &shape) {
	return height_of(object_in(value_underneath(shape_node, TW_NAME("shape")))) - height_of(object_in(shape));
}

// A shape shrinks toward its middle, and the feet are to stay where they are.
static Variant place_for(const Node *shape_node, const Variant &shape, bool is_on_a_ceiling) {
	const Variant place = value_underneath(shape_node, TW_NAME("position"));
	const bool is_flat = place.get_type() == Variant::VECTOR2;
	// Half of what is lost, towards the feet. From 1.8 to 1 in 3D that is -0.4: a middle at 0.9
	// goes to 0.5, and the lower end stays at 0. A 2D body, with Y pointing down, turns the sign
	// over, and so does a ceiling, so the two together cancel out.
	const real_t up = real_t(lost_with(shape_node, shape) / (is_flat == is_on_a_ceiling ? -2 : 2));
	return worked_out(place, Variant::OP_ADD, is_flat ? Variant(Vector2(0, up)) : Variant(Vector3(0, up, 0)));
}

static void crouch(Work<TWCrouchAction> &work) {
	constexpr double flattest = 0.01;
	Node *body = work.node(work->body_path);
	Node *shape_node = shape_node_of(work, body);
	if (!shape_node) {
		return TW_WARN(work, _warn_crouch, NO_SHAPE, body);
	}
	const Ref<Resource> shape = value_underneath(shape_node, TW_NAME("shape"));
	const double standing = height_of(shape.ptr());
	const double wanted = MAX(work.number(work->crouched_height, work->crouched_height_variable), flattest);
	if (standing <= 0) {
		return TW_WARN(work, _warn_crouch, NO_HEIGHT, shape_node);
	}
	if (standing <= wanted) {
		return TW_WARN(work, _warn_crouch, NO_SHORTER, shape_node, standing, wanted);
	}
	// Other characters may have the same shape.
	const Ref<Resource> shorter = shape->duplicate();
	// Both are tried, as a shape has either a height or a size, and setting a property that it
	// doesn't have does nothing.
	shorter->set(TW_NAME("height"), wanted);
	shorter->set_indexed(NodePath("size:y"), wanted);
	auto &own = work.own();
	own.is_on_a_ceiling = stands_on_a_ceiling(body);
	// The order counts: find_feet() takes claims[0] for the shape and claims[1] for the position.
	own.claims = { Claim(shape_node, TW_NAME("shape"), shorter, Claim::FIRM),
		Claim(shape_node, TW_NAME("position"), place_for(shape_node, shorter, own.is_on_a_ceiling), Claim::FIRM) };
}

// When a body changes its shape between two physics frames, every area around takes it for gone and come back.
static void start(Work<TWCrouchAction> &work) {
	// The state may be left before the physics frame comes, and crouching then would make claims
	// that no exit is left to end.
	in_physics_frame(work.machine, work.later("Crouch: begin", [](auto &later, const LateArguments &) {
		if (later.still_here()) {
			crouch(later);
		}
	}));
}

// Whether the body, short as it is now, could rise by what it has lost. Only a character can be asked.
static bool has_room_above(Node *node, const Node *shape_node) {
	// What isn't a character, or is out of play, is taken to have room.
	bool has_room = true;
	with_character_in_scene(node, [&](auto &body) {
		const double lost = lost_with(shape_node, shape_node->get(TW_NAME("shape")));
		// test_move() is true when something is hit on the way. A body shortened from 1.8 to 1 is
		// tried 0.8 along its up direction, without being moved.
		has_room = !body.test_move(body.get_global_transform(), body.get_up_direction() * real_t(lost));
	});
	return has_room;
}

// After all who crouch in the same frame: from one state to the next he is never tall.
static void stand_up(Work<TWCrouchAction> &work) {
	// Emptied at once, so that leaving the state after look_overhead() has stood the character up
	// finds nothing left to end.
	std::vector<Claim> claims = std::exchange(work.own().claims, {});
	Node *shape_node = claims.empty() ? nullptr : as_node(claims[0].object());
	if (!shape_node) {
		return;
	}
	const auto complain = [](auto &later, const LateArguments &) {
		TW_WARN(later, _warn_crouch, NO_ROOM, later.node(later->body_path));
	};
	const auto end = [claims, body = HeldNode(work.node(work->body_path)),
							 warn = work.later("Crouch: no room", complain)](Node *late, const LateArguments &) {
		// Asked before the claims end, while the body is still short. Afterwards nothing would be
		// lost, and the test would be of no movement at all.
		const bool has_room = has_room_above(body.get(), late);
		std::vector<Claim> ended = claims;
		end_all(ended);
		// When something else still keeps the shape short, the character hasn't really stood up,
		// and there is nothing to warn of.
		if (!has_room && lost_with(late, late->get(TW_NAME("shape"))) == 0) {
			warn.call();
		}
	};
	after_physics_frame(shape_node, late_call(shape_node, "Crouch: stand up", end));
}

// Gravity may have turned, and the body has its feet at the other end. It stays where it is.
static void find_feet(TWCrouchAction::Memory &own, Node *body, Node *shape_node) {
	if (own.is_on_a_ceiling != stands_on_a_ceiling(body)) {
		own.is_on_a_ceiling = !own.is_on_a_ceiling;
		// Working the claim out for the other end shifts the shape within the body. The body is
		// then moved as far the other way, so the shape keeps its place in the world. With 0.8
		// lost by an upright 3D body, the shape's offset goes from -0.4 to 0.4 and the body moves
		// by -0.8.
		const Variant before = shape_node->get(TW_NAME("global_position"));
		own.claims[1].show(place_for(shape_node, own.claims[0].value(), own.is_on_a_ceiling));
		const Variant now = shape_node->get(TW_NAME("global_position"));
		move_or_turn_by(body, TW_NAME("global_position"), worked_out(before, Variant::OP_SUBTRACT, now));
	}
}

static void look_overhead(Work<TWCrouchAction> &work, double) {
	auto &own = work.own();
	// There are no claims before crouch() has run, after it has refused, or once the character has
	// stood up, and then there is nothing to watch.
	Node *shape_node = own.claims.empty() ? nullptr : as_node(own.claims[0].object());
	Node *body = shape_node ? work.node(work->body_path) : nullptr;
	if (!body || is_out_of_play(body)) {
		return;
	}
	find_feet(own, body, shape_node);
	const bool has_room = has_room_above(body, shape_node);
	// A send that returns false means that hearing the event has ended the state, so nothing below
	// may go on.
	if (is_news(own.had_room, has_room) && !work.send(has_room ? work->room_above_event : work->no_room_above_event)) {
		return;
	}
	if (has_room && !is_empty(work->stays_while_held) && !input_held(work->stays_while_held)) {
		// Standing up comes before the event, as whoever hears it may leave the state, and the
		// exit then finds no claims.
		stand_up(work);
		work.send(work->stood_up_event);
	}
}

TW_DESCRIBE(TWCrouchAction) {
	kind.does_once<start>();
	kind.update<look_overhead>();
	// Leaving the state stands the character up whether or not there is room, with a warning when
	// there isn't.
	kind.exit<stand_up>();

	TW_SETTING(body_path, "The character body to shorten. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(shape_path, "The CollisionShape to shorten. Leave empty for the first one under the body.");
	TW_SETTING(crouched_height,
			"How tall it is while crouched, in metres in 3D or pixels in 2D. About half its standing height reads as a crouch, and a third of it reads as a crawl.")
			.metres()
			.range("0.01,100,0.01,or_greater,hide_slider");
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
