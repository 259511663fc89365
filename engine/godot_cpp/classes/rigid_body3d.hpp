/*
 * The 3D rigid body, built on the same template as the 2D one, with notifications handed on to it.
 */
#pragma once

#include <physics/rigid_body.hpp>

#include <godot_cpp/classes/physics_body3d.hpp>

namespace godot {

class RigidBody3D : public physics::RigidBody<physics::In3D> {
	// Names PhysicsBody3D as the parent, leaving out the template between them.
	GDCLASS(RigidBody3D, PhysicsBody3D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot

VARIANT_ENUM_CAST(RigidBody3D::FreezeMode);
VARIANT_ENUM_CAST(RigidBody3D::DampMode);
