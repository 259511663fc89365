/*
 * Gives the shared static body template its 2D form and names PhysicsBody2D as parent class.
 */
#pragma once

#include <physics/static_body.hpp>

#include <godot_cpp/classes/physics_body2d.hpp>

namespace godot {

class StaticBody2D : public physics::StaticBody<physics::In2D> {
	GDCLASS(StaticBody2D, PhysicsBody2D)

protected:
	static void _bind_methods();
};

} // namespace godot
