/*
 * Gives game code the 3D form of a collision result: the template instantiated for In3D is the
 * base, and the getters here look up one contact by index, the first (0) unless told otherwise.
 */
#pragma once

#include <physics/kinematic_collision.hpp>

namespace godot {

class KinematicCollision3D : public physics::KinematicCollision<physics::In3D> {
	GDCLASS(KinematicCollision3D, RefCounted)

protected:
	static void _bind_methods();

public:
	Vector3 get_position(int32_t p_collision_index = 0) const;
	Vector3 get_normal(int32_t p_collision_index = 0) const;
	Object *get_collider(int32_t p_collision_index = 0) const;
	RID get_collider_rid(int32_t p_collision_index = 0) const;
	int32_t get_collider_shape_index(int32_t p_collision_index = 0) const;
	Vector3 get_collider_velocity(int32_t p_collision_index = 0) const;
};

} // namespace godot
