/*
 * GDCLASS names CollisionObject3D as parent, since the template is no class of the engine;
 * SpaceOverride is inherited.
 */
#pragma once

#include <physics/area.hpp>

#include <godot_cpp/classes/collision_object3d.hpp>

namespace godot {

class Area3D : public physics::Area<physics::In3D> {
	GDCLASS(Area3D, CollisionObject3D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot

VARIANT_ENUM_CAST(Area3D::SpaceOverride);
