#pragma once

#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/physics_frame.hpp"

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

namespace godot {

// The classes with which a question is put to the physics world of a Node2D or a Node3D.
template <typename N>
struct Casting;

template <>
struct Casting<Node2D> {
	using Area = Area2D;
	using Ball = CircleShape2D;
	using Box = RectangleShape2D;
	using CollisionObject = CollisionObject2D;
	using RayQuery = PhysicsRayQueryParameters2D;
	using RigidBody = RigidBody2D;
	using ShapeQuery = PhysicsShapeQueryParameters2D;
	using Space = PhysicsDirectSpaceState2D;
	using StaticBody = StaticBody2D;

	// Null outside the tree, and while the engine lets nobody ask.
	static Space *space_of(const Node2D &node) {
		const Ref<World2D> world = node.is_inside_tree() && can_ask_physics() ? node.get_world_2d() : Ref<World2D>();
		return world.is_valid() ? world->get_direct_space_state() : nullptr;
	}
	// Without the node's scale.
	static Transform2D pose_of(const Node2D &node, bool turned) {
		return Transform2D(turned ? node.get_global_rotation() : 0, node.get_global_position());
	}
};

template <>
struct Casting<Node3D> {
	using Area = Area3D;
	using Ball = SphereShape3D;
	using Box = BoxShape3D;
	using CollisionObject = CollisionObject3D;
	using RayQuery = PhysicsRayQueryParameters3D;
	using RigidBody = RigidBody3D;
	using ShapeQuery = PhysicsShapeQueryParameters3D;
	using Space = PhysicsDirectSpaceState3D;
	using StaticBody = StaticBody3D;

	static Space *space_of(const Node3D &node) {
		const Ref<World3D> world = node.is_inside_tree() && can_ask_physics() ? node.get_world_3d() : Ref<World3D>();
		return world.is_valid() ? world->get_direct_space_state() : nullptr;
	}
	static Transform3D pose_of(const Node3D &node, bool turned) {
		return Transform3D(turned ? node.get_global_basis().orthonormalized() : Basis(), node.get_global_position());
	}
};

// Every node that the query's shape overlaps, each listed once.
template <typename Space, typename Query>
Array nodes_overlapped(Space &space, const Ref<Query> &query) {
	// The engine tells of so many shapes. One floor may have as many, so it is asked again without what it has told of.
	constexpr int32_t most = 64;
	const TypedArray<RID> left_out = query->get_exclude();
	TypedArray<RID> told = left_out.duplicate();
	Array nodes;
	bool may_be_more = true;
	while (may_be_more) {
		const int64_t known = told.size();
		const TypedArray<Dictionary> results = space.intersect_shape(query, most);
		for (int64_t i = 0; i < results.size(); i++) {
			const Dictionary result = results[i];
			const Variant collider = result.get(TW_NAME("collider"), Variant());
			if (as_node(collider) && !nodes.has(collider)) {
				nodes.push_back(collider);
			}
			const Variant &rid = result[TW_NAME("rid")];
			if (!told.has(rid)) {
				told.push_back(rid);
			}
		}
		may_be_more = results.size() >= most && told.size() > known;
		query->set_exclude(may_be_more ? told : left_out);
	}
	return nodes;
}

} // namespace godot
