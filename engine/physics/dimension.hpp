#pragma once

#include <godot_cpp/core/math_defs.hpp>
#include <godot_cpp/variant/transform2d.hpp>
#include <godot_cpp/variant/transform3d.hpp>

namespace godot {

class Area2D;
class Area3D;
class CollisionObject2D;
class CollisionObject3D;
class KinematicCollision2D;
class KinematicCollision3D;
class Node;
class Node2D;
class Node3D;
class PhysicsBody2D;
class PhysicsBody3D;
class PhysicsDirectBodyState2D;
class PhysicsDirectBodyState3D;
class PhysicsDirectSpaceState2D;
class PhysicsDirectSpaceState3D;
class PhysicsPointQueryParameters2D;
class PhysicsPointQueryParameters3D;
class PhysicsRayQueryParameters2D;
class PhysicsRayQueryParameters3D;
class PhysicsShapeQueryParameters2D;
class PhysicsShapeQueryParameters3D;
class Shape2D;
class Shape3D;
class World2D;
class World3D;

} // namespace godot

// Everything that 2D and 3D share is written once, as a template over one of these two.
namespace godot::physics {

struct In2D {
	using Vector = Vector2;
	using Transform = Transform2D;
	// How far or how fast something turns, or what turns it.
	using Turn = real_t;
	using TurnArgument = float;

	using Node = Node2D;
	using Area = Area2D;
	using CollisionObject = CollisionObject2D;
	using KinematicCollision = KinematicCollision2D;
	using PhysicsBody = PhysicsBody2D;
	using BodyState = PhysicsDirectBodyState2D;
	using SpaceState = PhysicsDirectSpaceState2D;
	using PointQuery = PhysicsPointQueryParameters2D;
	using RayQuery = PhysicsRayQueryParameters2D;
	using ShapeQuery = PhysicsShapeQueryParameters2D;
	using Shape = Shape2D;
	using World = World2D;

	static constexpr int DIMENSIONS = 2;
	// The kernel measures in metres. A hundred pixels are one, as the default gravities have it.
	static constexpr double METRES = 0.01;
	static constexpr float SAFE_MARGIN = 0.08f;
	static Vector up() { return Vector(0, -1); }
};

struct In3D {
	using Vector = Vector3;
	using Transform = Transform3D;
	using Turn = Vector3;
	using TurnArgument = const Vector3 &;

	using Node = Node3D;
	using Area = Area3D;
	using CollisionObject = CollisionObject3D;
	using KinematicCollision = KinematicCollision3D;
	using PhysicsBody = PhysicsBody3D;
	using BodyState = PhysicsDirectBodyState3D;
	using SpaceState = PhysicsDirectSpaceState3D;
	using PointQuery = PhysicsPointQueryParameters3D;
	using RayQuery = PhysicsRayQueryParameters3D;
	using ShapeQuery = PhysicsShapeQueryParameters3D;
	using Shape = Shape3D;
	using World = World3D;

	static constexpr int DIMENSIONS = 3;
	static constexpr double METRES = 1.0;
	static constexpr float SAFE_MARGIN = 0.001f;
	static Vector up() { return Vector(0, 1, 0); }
};

} // namespace godot::physics
