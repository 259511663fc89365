/*
 * Brings a shape to a 2D body through the shared template, which is also told of this node's
 * notifications.
 */
#pragma once

#include <physics/collision_shape.hpp>

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/shape2d.hpp>

namespace godot {

class CollisionShape2D : public physics::CollisionShape<physics::In2D> {
	GDCLASS(CollisionShape2D, Node2D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
