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

public:
	// In 3D the mouse reaches a body by a ray, and the name says so.
	void set_ray_pickable(bool p_ray_pickable) { set_pickable(p_ray_pickable); }
	bool is_ray_pickable() const { return is_pickable(); }
};

} // namespace godot

VARIANT_ENUM_CAST(CollisionObject3D::DisableMode);
