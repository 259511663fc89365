#pragma once

#include <physics/physics_body.hpp>

#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>

namespace godot {

class PhysicsBody3D : public physics::PhysicsBody<physics::In3D> {
	GDCLASS(PhysicsBody3D, CollisionObject3D)

protected:
	static void _bind_methods();
};

} // namespace godot
