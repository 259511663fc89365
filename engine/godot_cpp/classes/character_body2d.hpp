/*
 * Fits the shared character body to 2D. GDCLASS names PhysicsBody2D as parent, skipping the
 * template in between.
 */
#pragma once

#include <physics/character_body.hpp>

#include <godot_cpp/classes/physics_body2d.hpp>

namespace godot {

class CharacterBody2D : public physics::CharacterBody<physics::In2D> {
	GDCLASS(CharacterBody2D, PhysicsBody2D)

protected:
	static void _bind_methods();
};

} // namespace godot

VARIANT_ENUM_CAST(CharacterBody2D::MotionMode);
