#include "spawn_places.hpp"

#include "branches.hpp"

#include "base/dice.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "toolbox/motion/facing.hpp"
#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/capsule_shape2d.hpp>
#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/cylinder_shape3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <optional>

using namespace godot;

namespace {

struct Farthest {
	Variant place;
	double distance = -1;

	void consider(const Variant &p_place, double p_distance) {
		if (p_distance > distance) {
			place = p_place;
			distance = p_distance;
		}
	}
};

Vector2 point_in_rectangle(real_t width, real_t depth) {
	const double across = roll_between(-width, width);
	return Vector2(across, roll_between(-depth, depth)) / 2;
}

Vector2 point_in_disc(const Resource *shape) {
	const double angle = UtilityFunctions::randf() * Math::TAU;
	// Without the root, points would crowd in the middle.
	const double out = double(shape->get(TW_NAME("radius"))) * Math::sqrt(UtilityFunctions::randf());
	return Vector2(Math::cos(angle), Math::sin(angle)) * out;
}

std::optional<Vector2> point_in(const CollisionShape2D &holder) {
	const Ref<Shape2D> shape = holder.get_shape();
	if (const RectangleShape2D *rectangle = Object::cast_to<RectangleShape2D>(shape.ptr())) {
		return holder.get_global_transform().xform(
				point_in_rectangle(rectangle->get_size().x, rectangle->get_size().y));
	}
	if (Object::cast_to<CircleShape2D>(shape.ptr()) || Object::cast_to<CapsuleShape2D>(shape.ptr())) {
		return holder.get_global_transform().xform(point_in_disc(shape.ptr()));
	}
	return std::nullopt;
}

std::optional<Vector3> point_in(const CollisionShape3D &holder) {
	const Ref<Shape3D> shape = holder.get_shape();
	Vector2 flat;
	if (const BoxShape3D *box = Object::cast_to<BoxShape3D>(shape.ptr())) {
		flat = point_in_rectangle(box->get_size().x, box->get_size().z);
	} else if (Object::cast_to<SphereShape3D>(shape.ptr()) || Object::cast_to<CylinderShape3D>(shape.ptr()) ||
			Object::cast_to<CapsuleShape3D>(shape.ptr())) {
		flat = point_in_disc(shape.ptr());
	} else {
		return std::nullopt;
	}
	return holder.get_global_transform().xform(Vector3(flat.x, 0, flat.y));
}

template <typename Holder>
Variant point_away(const Holder &holder, const KeepAway &away) {
	constexpr int tries = 16;
	const auto spot = as_vector_of(holder, position_of(away.from));
	Farthest farthest;
	for (int i = 0; i < tries; i++) {
		const auto point = point_in(holder);
		if (!point) {
			return Variant();
		}
		const double distance = point->distance_to(spot);
		if (!away.counts() || distance >= away.at_least) {
			return *point;
		}
		farthest.consider(*point, distance);
	}
	return farthest.place;
}

// From the world to the parent that the node will have.
Transform2D into(const Node *parent, const Node2D &) {
	const CanvasItem *item = Object::cast_to<CanvasItem>(parent);
	return item ? item->get_global_transform().affine_inverse() : Transform2D();
}

Transform3D into(const Node *parent, const Node3D &) {
	const Node3D *solid = Object::cast_to<Node3D>(parent);
	return solid ? solid->get_global_transform().affine_inverse() : Transform3D();
}

Transform2D standing_at(const Node2D &place, const Node2D &node, Vector2 offset) {
	const bool left = faces_left(&place);
	const real_t turn = place.get_global_rotation();
	offset.x = left ? -offset.x : offset.x;
	return Transform2D(turn + (left ? Math::PI : 0), node.get_scale(), node.get_skew(),
			place.get_global_position() + offset.rotated(turn));
}

Transform3D standing_at(const Node3D &place, const Node3D &node, const Vector3 &offset) {
	const Basis turn(place.get_global_basis().get_rotation_quaternion());
	return Transform3D(turn * Basis::from_scale(node.get_scale()), place.get_global_position() + turn.xform(offset));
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
	return far_enough.is_empty() ? farthest.place : far_enough.pick_random();
}

Node *godot::shape_of(Node *holder) {
	if (!holder || Object::cast_to<CollisionShape3D>(holder) || Object::cast_to<CollisionShape2D>(holder)) {
		return holder;
	}
	for (const char *kind : { "CollisionShape3D", "CollisionShape2D" }) {
		const TypedArray<Node> found = holder->find_children("*", kind, true, false);
		if (!found.is_empty()) {
			return as_node(found[0]);
		}
	}
	return nullptr;
}

Variant godot::place_inside(Node *holder, const KeepAway &away) {
	Variant place;
	with_2d_or_3d<CollisionShape2D, CollisionShape3D>(
			shape_of(holder), [&](auto &shape) { place = point_away(shape, away); });
	return place;
}

void godot::put_at(Node *node, const Node *parent, const Variant &place, const Variant &offset) {
	if (holds_nothing(place)) {
		return;
	}
	const Node *at = as_node(place);
	with_2d_or_3d<Node2D, Node3D>(node, [&](auto &placed) {
		// A broken number would leave it nowhere for good.
		const auto typed = as_vector_of(placed, offset);
		const auto aside = typed.is_finite() ? typed : decltype(typed)();
		if (!at) {
			if (const auto point = as_vector_of(placed, place); point.is_finite()) {
				placed.set_position(into(parent, placed).xform(point + aside));
			}
		} else if (const auto *of_its_world = Object::cast_to<std::decay_t<decltype(placed)>>(at)) {
			placed.set_transform(into(parent, placed) * standing_at(*of_its_world, placed, aside));
		}
	});
}

void godot::stand_on(Node *node, const Node *parent, const Vector3 &direction) {
	Node3D *solid = Object::cast_to<Node3D>(node);
	const Vector3 up = direction.is_finite() && !direction.is_zero_approx() ? direction.normalized() : Vector3();
	if (!solid || !up.is_normalized()) {
		return;
	}
	const Vector3 across = up.cross(Math::abs(up.z) < 0.99 ? Vector3(0, 0, -1) : Vector3(1, 0, 0)).normalized();
	Basis turn = Basis(across, up, across.cross(up)).rotated(up, UtilityFunctions::randf() * Math::TAU);
	if (const Node3D *above = Object::cast_to<Node3D>(parent)) {
		turn = above->get_global_basis().orthonormalized().inverse() * turn;
	}
	solid->set_basis(turn * Basis::from_scale(solid->get_scale()));
}
