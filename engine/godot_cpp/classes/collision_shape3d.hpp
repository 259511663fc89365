/*
 * Brings a shape to a 3D body through the shared template, which is also told of this node's
 * notifications.
 */
#pragma once

#include <physics/collision_shape.hpp>

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/shape3d.hpp>

namespace godot {

class CollisionShape3D : public physics::CollisionShape<physics::In3D> {
	GDCLASS(CollisionShape3D, Node3D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
