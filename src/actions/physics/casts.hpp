#pragma once

#include "findings.hpp"
#include "rigid_bodies.hpp"

#include "base/nodes.hpp"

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
#include <godot_cpp/classes/sphere_shape3d.hpp>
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

	// Null outside the tree, and while the engine lets nobody ask.
	static Space *space_of(const Node2D &node) {
		const Ref<World2D> world = node.is_inside_tree() ? node.get_world_2d() : Ref<World2D>();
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

	static Space *space_of(const Node3D &node) {
		const Ref<World3D> world = node.is_inside_tree() ? node.get_world_3d() : Ref<World3D>();
		return world.is_valid() ? world->get_direct_space_state() : nullptr;
	}
	static Transform3D pose_of(const Node3D &node, bool turned) {
		return Transform3D(turned ? node.get_global_basis().orthonormalized() : Basis(), node.get_global_position());
	}
};

// Whoever looks doesn't find itself.
template <typename N>
TypedArray<RID> own_body_of(N &node) {
	TypedArray<RID> own;
	if (const auto *body = Object::cast_to<typename Casting<N>::CollisionObject>(&node)) {
		own.push_back(body->get_rid());
	}
	return own;
}

// Null for a radius that no shape can have.
template <typename N>
Ref<Resource> ball_of_radius(real_t radius) {
	Ref<typename Casting<N>::Ball> ball;
	if (Math::is_finite(radius)) {
		ball.instantiate();
		ball->set_radius(radius);
	}
	return ball;
}

// The nodes that the query's shape overlaps. The engine lists a body for each of its shapes; here it is listed once.
template <typename Space, typename Query>
Array nodes_overlapped(Space &space, const Ref<Query> &query) {
	constexpr int32_t most = 64;
	const TypedArray<Dictionary> results = space.intersect_shape(query, most);
	Array nodes;
	for (int64_t i = 0; i < results.size(); i++) {
		const Variant collider = Dictionary(results[i]).get(TW_NAME("collider"), Variant());
		if (as_node(collider) && !nodes.has(collider)) {
			nodes.push_back(collider);
		}
	}
	return nodes;
}

// The event that a cast is to send: that of its first outcome, and after that only of one that isn't the last.
// Asked before anything is stored, as storing may end the state.
class CastOutcome {
public:
	template <typename T>
	CastOutcome(const Work<T> &work, bool p_hit) : hit(p_hit), is_news(work.is_news(TW_NAME("hit_last"), p_hit)) {}

	template <typename T>
	void tell(const Work<T> &work) const {
		if (is_news) {
			work.send(hit ? work->hit_event : work->miss_event);
		}
	}

	const bool hit;

private:
	const bool is_news;
};

} // namespace godot
