#pragma once

#include <physics/collision_object.hpp>

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

class CollisionObject3D : public physics::CollisionObject<physics::In3D> {
	GDCLASS(CollisionObject3D, Node3D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }

	using physics::CollisionObject<physics::In3D>::CollisionObject;
};

} // namespace godot

VARIANT_ENUM_CAST(CollisionObject3D::DisableMode);
