/*
 * Gives the shared collision template its 2D form with typed getters; GDCLASS names RefCounted as
 * the parent, passing over the template.
 */
#pragma once

#include <physics/kinematic_collision.hpp>

namespace godot {

class KinematicCollision2D : public physics::KinematicCollision<physics::In2D> {
	GDCLASS(KinematicCollision2D, RefCounted)

protected:
	static void _bind_methods();

public:
	Vector2 get_position() const;
	Vector2 get_normal() const;
	Object *get_collider() const;
	RID get_collider_rid() const;
	int32_t get_collider_shape_index() const;
	Vector2 get_collider_velocity() const;
};

} // namespace godot
