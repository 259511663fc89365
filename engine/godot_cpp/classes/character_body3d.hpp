/*
 * Fits the shared character body to 3D. GDCLASS names PhysicsBody3D as parent, skipping the
 * template in between.
 */
#pragma once

#include <physics/character_body.hpp>

#include <godot_cpp/classes/physics_body3d.hpp>

namespace godot {

class CharacterBody3D : public physics::CharacterBody<physics::In3D> {
	GDCLASS(CharacterBody3D, PhysicsBody3D)

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(CharacterBody3D::MotionMode);
