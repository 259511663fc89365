/*
 * Sorts nodes by class alone and gathers those of a kind from a tree of nodes. Both gatherers hand
 * a test to the same recursive walk, which fills the list that they return.
 */
#include "collision_shapes.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_polygon3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/csg_shape3d.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>

using namespace godot;

bool godot::is_collision_shape(const Object *node) {
	return Object::cast_to<CollisionShape2D>(node) || Object::cast_to<CollisionShape3D>(node) ||
			Object::cast_to<CollisionPolygon2D>(node) || Object::cast_to<CollisionPolygon3D>(node);
}

bool godot::is_collision_object(const Object *node) {
	return Object::cast_to<CollisionObject2D>(node) || Object::cast_to<CollisionObject3D>(node);
}

// Whether it is switched off doesn't matter here: whoever uses the list sorts that out.
static bool is_ground(const Object *node) {
	return is_collision_shape(node) || Object::cast_to<TileMapLayer>(node) || Object::cast_to<GridMap>(node) ||
			Object::cast_to<CSGShape3D>(node);
}

// A node comes before its children, and these in their order. Both calls count internal children
// too, so that the indices agree.
static void collect(Node *node, bool (*is_wanted)(const Object *), TypedArray<Node> &r_found) {
	if (is_wanted(node)) {
		r_found.push_back(node);
	}
	for (int32_t i = 0; i < node->get_child_count(true); i++) {
		collect(node->get_child(i, true), is_wanted, r_found);
	}
}

// For null there is an error and an empty list.
TypedArray<Node> godot::all_shapes_in(Node *p_node) {
	TypedArray<Node> shapes;
	ERR_FAIL_NULL_V(p_node, shapes);
	collect(p_node, is_collision_shape, shapes);
	return shapes;
}

// Unlike all_shapes_in() this needs a node.
TypedArray<Node> godot::ground_in(Node *node) {
	TypedArray<Node> ground;
	collect(node, is_ground, ground);
	return ground;
}
