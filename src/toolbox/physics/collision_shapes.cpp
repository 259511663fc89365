#include "collision_shapes.hpp"

#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_polygon3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

using namespace godot;

bool godot::is_collision_shape(const Object *node) {
	return Object::cast_to<CollisionShape2D>(node) || Object::cast_to<CollisionShape3D>(node) ||
			Object::cast_to<CollisionPolygon2D>(node) || Object::cast_to<CollisionPolygon3D>(node);
}

bool godot::is_collision_object(const Object *node) {
	return Object::cast_to<CollisionObject2D>(node) || Object::cast_to<CollisionObject3D>(node);
}

static void collect_shapes(Node *node, TypedArray<Node> &r_shapes) {
	if (is_collision_shape(node)) {
		r_shapes.push_back(node);
	}
	for (int32_t i = 0; i < node->get_child_count(true); i++) {
		collect_shapes(node->get_child(i, true), r_shapes);
	}
}

TypedArray<Node> godot::all_shapes_in(Node *p_node) {
	TypedArray<Node> shapes;
	ERR_FAIL_NULL_V(p_node, shapes);
	collect_shapes(p_node, shapes);
	return shapes;
}

template <typename Query, typename World, typename Transform>
static void wake_within(const Ref<World> &world, const Ref<Resource> &shape, const Transform &place, float margin) {
	// With physics on a thread of its own there is no state between physics frames.
	auto *space = world.is_valid() && shape.is_valid() ? world->get_direct_space_state() : nullptr;
	if (!space) {
		return;
	}
	Ref<Query> query;
	query.instantiate();
	query->set_shape(shape);
	query->set_transform(place);
	query->set_margin(margin);
	for (const Variant &touch : space->intersect_shape(query, 32)) {
		Object *collider = object_in(Dictionary(touch).get("collider", Variant()));
		with_2d_or_3d<RigidBody2D, RigidBody3D>(collider, [](auto &body) {
			if (body.is_sleeping()) {
				body.set_sleeping(false);
			}
		});
	}
}

static void wake_around(const Node2D &node, const Ref<Resource> &shape, const Vector2 &middle = Vector2()) {
	wake_within<PhysicsShapeQueryParameters2D>(
			node.get_world_2d(), shape, node.get_global_transform() * Transform2D(0, middle), 1);
}

static void wake_around(const Node3D &node, const Ref<Resource> &shape, const Vector2 &middle = Vector2()) {
	wake_within<PhysicsShapeQueryParameters3D>(node.get_world_3d(), shape,
			node.get_global_transform() * Transform3D(Basis(), Vector3(middle.x, middle.y, 0)), 0.05);
}

static Ref<Resource> box_of(const CollisionPolygon2D &, const Vector2 &size) {
	Ref<RectangleShape2D> box;
	box.instantiate();
	box->set_size(size);
	return box;
}

static Ref<Resource> box_of(const CollisionPolygon3D &polygon, const Vector2 &size) {
	Ref<BoxShape3D> box;
	box.instantiate();
	box->set_size(Vector3(size.x, size.y, polygon.get_depth()));
	return box;
}

// A polygon is no one shape that could be asked about, so the box around it stands for it.
template <typename Polygon>
static void wake_around_polygon(const Polygon &polygon) {
	const PackedVector2Array points = polygon.get_polygon();
	if (points.is_empty()) {
		return;
	}
	Rect2 outline(points[0], Vector2());
	for (const Vector2 &point : points) {
		outline.expand_to(point);
	}
	wake_around(polygon, box_of(polygon, outline.size), outline.get_center());
}

void godot::wake_what_rests_on(const Array &shapes) {
	for (int64_t i = 0; i < shapes.size(); i++) {
		Node *node = as_node(shapes[i]);
		if (!node || !node->is_inside_tree() || bool(node->get(TW_NAME("disabled")))) {
			continue;
		}
		with_2d_or_3d<CollisionShape2D, CollisionShape3D>(
				node, [](auto &shape) { wake_around(shape, shape.get_shape()); });
		with_2d_or_3d<CollisionPolygon2D, CollisionPolygon3D>(
				node, [](auto &polygon) { wake_around_polygon(polygon); });
	}
}
