#include "collision_shapes.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_polygon3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>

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
