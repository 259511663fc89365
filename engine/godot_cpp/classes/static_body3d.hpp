/*
 * Gives the shared static body template its 3D form and names PhysicsBody3D as parent class.
 */
#pragma once

#include <physics/static_body.hpp>

#include <godot_cpp/classes/physics_body3d.hpp>

namespace godot {

class StaticBody3D : public physics::StaticBody<physics::In3D> {
	GDCLASS(StaticBody3D, PhysicsBody3D)

protected:
	static void _bind_methods();
};

} // namespace godot
