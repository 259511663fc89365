/*
 * Fits the shared collision object to 2D nodes, passing notifications on to it and inheriting its
 * constructors for derived classes to use.
 */
#pragma once

#include <physics/collision_object.hpp>

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class CollisionObject2D : public physics::CollisionObject<physics::In2D> {
	GDCLASS(CollisionObject2D, Node2D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }

	using physics::CollisionObject<physics::In2D>::CollisionObject;
};

} // namespace godot

VARIANT_ENUM_CAST(CollisionObject2D::DisableMode);
