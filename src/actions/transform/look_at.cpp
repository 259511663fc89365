/*
 * Turns a node toward another node, the pointer, a place or a direction, a little on each update.
 * look() finds the node, gets the way to the goal from way_to_face(), and hands it to turn_2d() or
 * turn_3d() with the most it may turn this time. They return a Turn, and what is left of it
 * decides whether the action finishes. The heading is read from the node again on each update, so
 * no angle is carried over here. A way of zero stands for nothing to face, and ends the step by
 * finishing.
 */
#include "placed_node.hpp"

#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/pointer.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/nodes/claims.hpp"

using namespace godot;

// These index the warnings in _warn_look, so both must keep the same order.
enum { NO_NODE, NO_TARGET, NO_PLACE };

class TWLookAtAction : public TWMachineAction {
	TW_KIND(TWLookAtAction, TWMachineAction,
			"Turn a node to face another node, the mouse, a place or a direction, such as a turret that tracks the player. It finishes once it faces that way, and goes on following while the state runs.")

	TW_ENUM(Face, A_NODE, THE_MOUSE, A_PLACE, A_DIRECTION)

	NodePath node_path;
	Face face = A_NODE;
	NodePath look_at_path;
	Variant place = Vector3();
	Variant direction = Vector2();
	double turn_speed = 0;
	bool tilt = false;
	double finish_within_degrees = 2;

	String summary_default() const override {
		return node_path.is_empty() ? face_words() : vformat("%s: %s", name_in_line(node_path), face_words());
	}

	TW_WARNING(_warn_look, TWMachineBase *m, int32_t index, int32_t which, Node *target) {
		static constexpr Warning warnings[] = {
			"Look At on {machine}: there is no node at {path} to turn. Pick it under Node, or leave Node empty for Self.",
			"Look At on {machine}: {no_target}, so there is nothing to face. Pick the node to face under Look At, or choose another Face.",
			"Look At on {machine}: {no_place}.",
		};
		// The words for NO_PLACE are made from the target, so without one that warning is skipped.
		if (target || which != NO_PLACE) {
			report_warning(warnings, which, m, index,
					{ { "path", name_in_line(node_path) },
							{ "no_target",
									look_at_path.is_empty()
											? String("no node is picked")
											: vformat("there is no node at %s", path_in_words(look_at_path)) },
							{ "no_place", target ? no_place_words(target, "Look At") : String() } });
		}
	}

	String face_words() const;
};

String TWLookAtAction::face_words() const {
	switch (face) {
		case A_DIRECTION:
			return vformat("Face along %s", said(direction));
		case A_PLACE:
			return vformat("Look at %s", said(place));
		case THE_MOUSE:
			return "Look at the mouse";
		default:
			return vformat("Look at %s", name_in_line(look_at_path, "(nothing picked yet)"));
	}
}

// Nil when there is none.
static Variant place_of_target(Work<TWLookAtAction> &work) {
	const NodePath &path = work->look_at_path;
	Node *target = path.is_empty() ? nullptr : work.node(path);
	if (has_a_place(target)) {
		return target;
	}
	// A variable may come to hold one later.
	if (target || work->is_typed_in(TW_NAME("look_at_path")) || !(path.is_empty() || path == no_node())) {
		// A path that comes from a variable and is empty or equal to no_node() passes silently. A
		// typed-in path that finds nothing warns, and so does a node that was found but has no
		// place.
		TW_WARN(work, _warn_look, target ? NO_PLACE : NO_TARGET, target);
	}
	return Variant();
}

static Variant place_of_pointer(const Node *node) {
	// Outside the tree there is no viewport to ask, so the answer is Nil, which way_to_face()
	// turns into a zero way.
	if (!node->is_inside_tree()) {
		return Variant();
	}
	// In 3D the node's own y goes along, so the answer depends on the height the node is at.
	return is_2d(node) ? pointer_in_2d(node->get_viewport())
					   : pointer_in_3d(camera_showing(node), as_vector3(position_of(node)).y);
}

// From the node to what it is to face, and zero for nothing. What is in 2D has no z.
static Vector3 way_to_face(Work<TWLookAtAction> &work, const Node *node, bool flat) {
	const auto in_its_world = [flat](const Vector3 &way) { return Vector3(way.x, way.y, flat ? 0 : way.z); };
	if (work->face == TWLookAtAction::A_DIRECTION) {
		// A stick that is let go still leans a little.
		constexpr real_t shortest = 0.2;
		const Vector3 typed = as_vector3(work->direction);
		// In 3D, two numbers lie on the ground: y becomes z. (0, -1) turns into (0, 0, -1), which
		// turn_3d() reads as a yaw of 0.
		const Vector3 way = !flat && is_vector2(work->direction) ? Vector3(typed.x, 0, typed.y) : in_its_world(typed);
		// The length is taken after z is dropped in 2D. (0.1, 0.1) is about 0.14 long, so it
		// counts as no direction.
		return way.length() < shortest ? Vector3() : way;
	}
	const Vector3 here = Place::of(node).at;
	const Variant place = work->face == TWLookAtAction::A_PLACE ? work->place
			: work->face == TWLookAtAction::THE_MOUSE			? place_of_pointer(node)
																: place_of_target(work);
	// The place may be a node here, since place_of_target() returns the target itself and
	// as_vector3() takes it as it is.
	return says_where(place) ? in_its_world(as_vector3(place) - here) : Vector3();
}

// How far there was to go, and how much of that is turned now. In radians.
struct Turn {
	double whole;
	double step;

	// The difference is wrapped so that the turn goes the short way: from 170° to -170° is -340°,
	// which becomes 20°, and with at most 5° allowed the step is 5°. `whole` has to be declared
	// before `step`, which is worked out from it.
	Turn(double p_from, double p_to, double p_most) :
			whole(Math::wrapf(p_to - p_from, -Math::PI, Math::PI)), step(CLAMP(whole, -p_most, p_most)) {}
};

static Turn turn_2d(Node *node, const Vector2 &way, double most) {
	Node2D *flat = Object::cast_to<Node2D>(node);
	// The caller sends only what is_2d() accepts, and what is no Node2D is used as a Control
	// without a further check.
	Control *control = flat ? nullptr : Object::cast_to<Control>(node);
	const double heading = flat ? heading_2d(*flat) : control->get_rotation();
	const Turn turn(heading, way.angle(), most);
	if (!Math::is_zero_approx(turn.whole)) {
		const double turned = heading + turn.step;
		// A Node2D's heading isn't the same number as its rotation when its parents are turned or
		// mirrored, so it is converted back before it is written.
		flat ? flat->set_rotation(real_t(rotation_for_heading_2d(*flat, turned)))
			 : control->set_rotation(real_t(turned));
	}
	return turn;
}

// It looks along its own -Z, and tilts at once.
static Turn turn_3d(Node3D *node, const Vector3 &way, double most, bool tilt) {
	const Vector3 now = node->get_global_rotation();
	Vector3 rotation = now;
	// Both signs are flipped because the front is -Z. A way of (1, 0, 0) gives -90°, which swings
	// -Z round to +X.
	const Turn turn(rotation.y, std::atan2(-way.x, -way.z), most);
	rotation.y += real_t(turn.step);
	if (tilt) {
		const real_t level = Vector2(way.x, way.z).length();
		// The pitch is height against distance along the ground, so (0, 1, -1) gives 45° up.
		// Straight above or below there is hardly any such distance, and the pitch is set to 0.
		rotation.x = level > real_t(0.0001) ? std::atan2(way.y, level) : 0;
	}
	if (!rotation.is_equal_approx(now)) {
		node->set_global_rotation(rotation);
	}
	// This holds the yaw alone, so the tilt has no say in when the action finishes.
	return turn;
}

static void look(Work<TWLookAtAction> &work, double delta) {
	Node *node = work.node(work->node_path);
	if (!node) {
		// With a path from a variable that is no_node(), it returns without finishing and looks
		// again on the next update.
		if (work->is_typed_in(TW_NAME("node_path")) || work->node_path != no_node()) {
			TW_GIVE_UP(work, _warn_look, NO_NODE, node);
		}
		return;
	}
	keep_in_step(work, node);
	const bool flat = is_2d(node);
	Node3D *solid = flat ? nullptr : Object::cast_to<Node3D>(node);
	Vector3 way = way_to_face(work, node, flat);
	// The height goes before the length is tested, so a target straight overhead, such as (0, 5,
	// 0), leaves nothing to face and finishes.
	if (!flat && !work->tilt) {
		way.y = 0;
	}
	if (!(flat || solid) || !way.is_finite() || way.length_squared() < real_t(0.0001)) {
		return work.finish();
	}
	// At 90 degrees a second and a delta of 1/60 this is 1.5°. Without a speed it is half a
	// circle, the most that a wrapped turn can ask for. The cap of 1e9 keeps an infinite speed
	// from making the product infinite.
	const double most =
			work->turn_speed > 0 ? Math::deg_to_rad(MIN(work->turn_speed, 1e9)) * MAX(delta, 0.0) : Math::PI;
	const double near_enough = Math::deg_to_rad(work->finish_within_degrees);
	// Both last until look() returns, so the heading is read and written while they are in force.
	// They have to stand before the turn.
	const Placing placing(node);
	const NudgesOff bare(node);
	const Turn turn = solid ? turn_3d(solid, way, most, work->tilt) : turn_2d(node, Vector2(way.x, way.y), most);
	// What is left after this step counts: with 10° to go and 9° turned, 1° is left, which is
	// within the default of 2.
	if (Math::abs(turn.whole - turn.step) <= near_enough) {
		work.finish();
	}
}

TW_DESCRIBE(TWLookAtAction) {
	kind.update<look>();

	TW_SETTING(node_path, "Node to turn. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(face, "What it turns toward.");
	TW_SETTING(look_at_path, "The node to face.").shown_for<&self_type::face, A_NODE>();
	TW_SETTING(place, "The place in the world to face, with two numbers in a 2D game and three in a 3D one.")
			.vector()
			.shown_for<&self_type::face, A_PLACE>();
	TW_SETTING(direction,
			"The way to face, such as where a stick points. In 3D two numbers are a way along the ground. One shorter than 0.2 turns nothing.")
			.declared(Variant::VECTOR2)
			.shown_for<&self_type::face, A_DIRECTION>();
	TW_SETTING(turn_speed, "Degrees it turns in a second. 0 turns it at once.")
			.range("0,720,0.1,or_greater,suffix:°,hide_slider");
	TW_SETTING(tilt, "In 3D, tip it up or down toward the target too. Off keeps it as upright as it is.");
	TW_SETTING(finish_within_degrees, "Finish when it faces the target to within this many degrees.")
			.range("0,180,0.1,suffix:°,hide_slider");
}
