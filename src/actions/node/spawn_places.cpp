/*
 * Chooses where something new appears and puts it there. place_under() and place_inside() each
 * give a place, or nil when there is none, and put_at() does nothing with nil, so their result can
 * be passed straight on. stand_on() replaces only the turn, while put_at() writes the whole
 * transform when the place is a node, so stand_on() has to come second.
 */
#include "spawn_places.hpp"

#include "branches.hpp"

#include "base/dice.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "toolbox/gameplay/marked_ground.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/nodes/parent_frame.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

#include <optional>

using namespace godot;

namespace {

struct Farthest {
	Variant place;
	// Below any real distance, so that even a candidate at 0 is taken. Of two equally far, the
	// first stays.
	double distance = -1;

	void consider(const Variant &p_place, double p_distance) {
		if (p_distance > distance) {
			place = p_place;
			distance = p_distance;
		}
	}
};

// The game's own.
struct GameDice {
	double randf() const { return UtilityFunctions::randf(); }
	double randf_range(double from, double to) const { return roll_between(from, to); }
};

// Turn and position come from the place, scale and skew from the node. Where the place faces left,
// an offset of (10, 0) goes in as (-10, 0) and half a turn is added.
Transform2D standing_at(const Node2D &place, const Node2D &node, Vector2 offset) {
	const bool left = faces_left(&place);
	const real_t turn = place.get_global_rotation();
	offset.x = left ? -offset.x : offset.x;
	return Transform2D(turn + (left ? Math::PI : 0), node.get_scale(), node.get_skew(),
			place.get_global_position() + turned_with(place, offset));
}

Transform3D standing_at(const Node3D &place, const Node3D &node, const Vector3 &offset) {
	// Orthonormalized, so that a scaled place doesn't resize what appears there.
	Basis turn = place.get_global_basis().orthonormalized();
	if (turn.determinant() < 0) {
		// It isn't mirrored itself, and looks the same way.
		turn.set_column(0, -turn.get_column(0));
	}
	return Transform3D(
			turn * Basis::from_scale(node.get_scale()), place.get_global_position() + turned_with(place, offset));
}

} // namespace

Variant godot::place_under(const Node *holder, const KeepAway &away) {
	const Array children = holder ? children_without_machines(holder) : Array();
	if (!away.counts()) {
		return children.is_empty() ? Variant() : children.pick_random();
	}
	Array far_enough;
	Farthest farthest;
	for (const Variant &child : children) {
		const double distance = distance_between(object_in(child), away.from);
		if (distance >= away.at_least) {
			far_enough.push_back(child);
		}
		farthest.consider(child, distance);
	}
	// With at_least at 100 and children at 40, 120 and 300, one of the last two is drawn. With
	// children at 40 and 80 only, it is the one at 80.
	return far_enough.is_empty() ? farthest.place : far_enough.pick_random();
}

Variant godot::place_inside(Node *holder, const KeepAway &away) {
	constexpr int tries = 16;
	const std::optional<MarkedGround> ground = MarkedGround::of(holder);
	Farthest farthest;
	// Draws points until one is far enough, and settles for the farthest after 16. Without marked
	// ground the loop doesn't run and the result is nil.
	for (int i = 0; ground && i < tries; i++) {
		const GameDice dice;
		const Variant place = ground->in_the_world(ground->any_point(dice));
		const double distance = as_vector3(place).distance_to(as_vector3(position_of(away.from)));
		if (!away.counts() || distance >= away.at_least) {
			return place;
		}
		farthest.consider(place, distance);
	}
	return farthest.place;
}

void godot::put_at(Node *node, const Node *parent, const Variant &place, const Variant &offset) {
	if (holds_nothing(place)) {
		return;
	}
	const Node *at = as_node(place);
	with_2d_or_3d<Node2D, Node3D>(node, [&](auto &placed) {
		using N = std::decay_t<decltype(placed)>;
		// A broken number would leave it nowhere for good.
		const auto typed = as_vector_of(placed, offset);
		// A broken offset counts as none, and the node is still placed.
		const auto aside = typed.is_finite() ? typed : decltype(typed)();
		if (!at) {
			if (const auto point = as_vector_of(placed, place); point.is_finite()) {
				// The node hasn't joined the parent yet, so the point in the world is turned into
				// the parent's own coordinates and set as a local position.
				placed.set_position(into<N>(parent).xform(point + aside));
			}
		} else if (const auto *of_its_world = Object::cast_to<N>(at)) {
			placed.set_transform(into<N>(parent) * standing_at(*of_its_world, placed, aside));
			if (faces_left(at)) {
				// It was turned round for that, and isn't turned once more by whoever it lies under.
				placed.set_meta(TW_NAME("tarnwick_faces_left"), false);
			}
		}
	});
}

void godot::stand_on(Node *node, const Node *parent, const Vector3 &direction) {
	Node3D *solid = Object::cast_to<Node3D>(node);
	// A direction that is zero or broken leaves a zero vector, which fails the check below, and
	// the node keeps its turn.
	const Vector3 up = direction.is_finite() && !direction.is_zero_approx() ? direction.normalized() : Vector3();
	if (!solid || !up.is_normalized()) {
		return;
	}
	// The helper axis must not run along up, or the cross product would be zero. For up (0, 1, 0)
	// it gives across as (-1, 0, 0), and for up (0, 0, 1) the x axis is used instead.
	const Vector3 across = up.cross(Math::abs(up.z) < 0.99 ? Vector3(0, 0, -1) : Vector3(1, 0, 0)).normalized();
	Basis turn = Basis(across, up, across.cross(up)).rotated(up, UtilityFunctions::randf() * Math::TAU);
	if (const Node3D *above = Object::cast_to<Node3D>(parent)) {
		// Takes the parent's turn out, so that up still points along the direction in the world
		// once the node has joined.
		turn = above->get_global_basis().orthonormalized().inverse() * turn;
	}
	solid->set_basis(turn * Basis::from_scale(solid->get_scale()));
}
