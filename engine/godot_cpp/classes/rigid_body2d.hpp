/*
 * The 2D rigid body: the shared physics template does the work, and this class gives it a name and
 * passes notifications on.
 */
#pragma once

#include <physics/rigid_body.hpp>

#include <godot_cpp/classes/physics_body2d.hpp>

namespace godot {

class RigidBody2D : public physics::RigidBody<physics::In2D> {
	// Scripts see PhysicsBody2D as the parent; the template between them isn't named.
	GDCLASS(RigidBody2D, PhysicsBody2D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot

VARIANT_ENUM_CAST(RigidBody2D::FreezeMode);
VARIANT_ENUM_CAST(RigidBody2D::DampMode);
