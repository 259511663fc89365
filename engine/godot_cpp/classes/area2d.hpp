/*
 * GDCLASS names CollisionObject2D as parent, since the template is no class of the engine;
 * SpaceOverride is inherited.
 */
#pragma once

#include <physics/area.hpp>

#include <godot_cpp/classes/collision_object2d.hpp>

namespace godot {

class Area2D : public physics::Area<physics::In2D> {
	GDCLASS(Area2D, CollisionObject2D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot

VARIANT_ENUM_CAST(Area2D::SpaceOverride);
