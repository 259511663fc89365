#pragma once

#include "changes.hpp"
#include "toolbox/nodes/dimensions.hpp"

#include "base/lasting.hpp"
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

// Questions to the physics worlds. They can't be asked in every frame: whoever may have to wait for one that can says
// so by wants_physics_default(), and an answer that nobody can give yet is that nothing is there.

// Null for no world, and while the engine lets nobody ask.
template <typename World>
auto space_in(const Ref<World> &world) -> decltype(world->get_direct_space_state()) {
	if (world.is_null() || !can_ask_physics()) {
		return nullptr;
	}
	catch_up_with_changes();
	return world->get_direct_space_state();
}

// The classes with which a question is put to the world of a 2D or a 3D node.
template <bool flat>
struct CastingIn;
template <typename N>
using Casting = CastingIn<is_flat<N>>;

template <>
struct CastingIn<true> {
	using Area = Area2D;
	using Ball = CircleShape2D;
	using Box = RectangleShape2D;
	using CollisionObject = CollisionObject2D;
	using RayQuery = PhysicsRayQueryParameters2D;
	using RigidBody = RigidBody2D;
	using ShapeQuery = PhysicsShapeQueryParameters2D;
	using Space = PhysicsDirectSpaceState2D;
	using StaticBody = StaticBody2D;

	static Ref<World2D> world_of(const Node2D &node) { return node.get_world_2d(); }
	// Null outside the tree, too.
	static Space *space_of(const Node2D &node) { return node.is_inside_tree() ? space_in(world_of(node)) : nullptr; }
	// Without the node's scale.
	static Transform2D pose_of(const Node2D &node, bool turned) {
		return Transform2D(turned ? node.get_global_rotation() : 0, node.get_global_position());
	}
};

template <>
struct CastingIn<false> {
	using Area = Area3D;
	using Ball = SphereShape3D;
	using Box = BoxShape3D;
	using CollisionObject = CollisionObject3D;
	using RayQuery = PhysicsRayQueryParameters3D;
	using RigidBody = RigidBody3D;
	using ShapeQuery = PhysicsShapeQueryParameters3D;
	using Space = PhysicsDirectSpaceState3D;
	using StaticBody = StaticBody3D;

	static Ref<World3D> world_of(const Node3D &node) { return node.get_world_3d(); }
	static Space *space_of(const Node3D &node) { return node.is_inside_tree() ? space_in(world_of(node)) : nullptr; }
	static Transform3D pose_of(const Node3D &node, bool turned) {
		return Transform3D(turned ? node.get_global_basis().orthonormalized() : Basis(), node.get_global_position());
	}
};

// Null for a radius that no shape can have.
template <typename N>
Ref<Resource> ball_of_radius(real_t radius) {
	Ref<typename Casting<N>::Ball> ball;
	if (Math::is_finite(radius)) {
		ball.instantiate();
		ball->set_radius(radius);
		make_known(ball);
	}
	return ball;
}

// A straight line to look along. One serves all who look, as a new question takes longer than its answer.
template <typename N>
class Beam {
public:
	// Both ends are finite. Good until the next is asked for.
	static Beam &between(const VectorOf<N> &from, const VectorOf<N> &to, uint32_t layers, bool meets_areas = false) {
		static Lasting<Beam> shared;
		Beam &beam = shared.get();
		beam.query->set_from(from);
		beam.query->set_to(to);
		beam.query->set_collision_mask(layers);
		beam.query->set_collide_with_areas(meets_areas);
		if (!beam.passed.is_empty()) {
			beam.passed.clear();
			beam.has_news = true;
		}
		return beam;
	}

	void pass(const RID &body) {
		passed.push_back(body);
		has_news = true;
	}
	// Whoever looks doesn't find itself.
	void pass_itself(const N &node) {
		if (const auto *body = Object::cast_to<typename Casting<N>::CollisionObject>(&node)) {
			pass(body->get_rid());
		}
	}
	// What it meets first, as the engine tells it. Empty for nothing.
	Dictionary meet(typename Casting<N>::Space &space) {
		if (std::exchange(has_news, false)) {
			query->set_exclude(passed);
		}
		return space.intersect_ray(query);
	}

	Beam() { query.instantiate(); }

private:
	Ref<typename Casting<N>::RayQuery> query;
	TypedArray<RID> passed;
	// The query still leaves out others.
	bool has_news = false;
};

// The same for a line that may lead nowhere.
template <typename N>
Dictionary first_met(const N &asking, const VectorOf<N> &from, const VectorOf<N> &to, uint32_t layers,
		const TypedArray<RID> &left_out = TypedArray<RID>()) {
	auto *space = from.is_finite() && to.is_finite() ? Casting<N>::space_of(asking) : nullptr;
	if (!space) {
		return Dictionary();
	}
	auto &beam = Beam<std::conditional_t<is_flat<N>, Node2D, Node3D>>::between(from, to, layers);
	for (int64_t i = 0; i < left_out.size(); i++) {
		beam.pass(left_out[i]);
	}
	return beam.meet(*space);
}

// What a node is part of, which whoever looks from it doesn't find: a marker in a hero's hand looks past him, but not
// past the raft that carries both. What is set up in the scenery may look for that.
template <typename N>
TypedArray<RID> bodies_around(N &node) {
	TypedArray<RID> bodies;
	bool is_body = false;
	for (Node *at = &node; at && !is_body; at = at->get_parent()) {
		const auto *object = Object::cast_to<typename Casting<N>::CollisionObject>(at);
		const bool is_area = Object::cast_to<typename Casting<N>::Area>(at);
		const bool is_scenery = at != &node &&
				(Object::cast_to<typename Casting<N>::StaticBody>(at) || (!bodies.is_empty() && is_area));
		if (object && !is_scenery) {
			bodies.push_back(object->get_rid());
			is_body = !is_area;
		}
	}
	return bodies;
}

// Has a query look past what it has told of. False when it did so already.
template <typename Query>
bool look_past(const Ref<Query> &query, const TypedArray<Dictionary> &results) {
	TypedArray<RID> told = query->get_exclude().duplicate();
	const int64_t known = told.size();
	for (int64_t i = 0; i < results.size(); i++) {
		const Variant rid = Dictionary(results[i])[TW_NAME("rid")];
		if (!told.has(rid)) {
			told.push_back(rid);
		}
	}
	query->set_exclude(told);
	return told.size() > known;
}

// Every node that the query's shape overlaps, each listed once.
template <typename Space, typename Query>
Array nodes_overlapped(Space &space, const Ref<Query> &query) {
	// The engine tells of so many shapes, and one floor may have as many.
	constexpr int32_t most = 64;
	Array nodes;
	const auto look = [&] {
		const TypedArray<Dictionary> results = space.intersect_shape(query, most);
		for (int64_t i = 0; i < results.size(); i++) {
			const Variant collider = Dictionary(results[i]).get(TW_NAME("collider"), Variant());
			if (as_node(collider) && !nodes.has(collider)) {
				nodes.push_back(collider);
			}
		}
		return results;
	};
	TypedArray<Dictionary> results = look();
	if (results.size() >= most) {
		const TypedArray<RID> left_out = query->get_exclude();
		while (results.size() >= most && look_past(query, results)) {
			results = look();
		}
		query->set_exclude(left_out);
	}
	return nodes;
}

} // namespace godot
