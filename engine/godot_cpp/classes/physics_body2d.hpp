#pragma once

#include <physics/physics_body.hpp>

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>

namespace godot {

class PhysicsBody2D : public physics::PhysicsBody<physics::In2D> {
	GDCLASS(PhysicsBody2D, CollisionObject2D)

protected:
	static void _bind_methods();
};

} // namespace godot
