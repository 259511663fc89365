/*
 * Gives the shared body template its 3D types and its script-facing calls. They differ from the 2D
 * ones in a smaller default margin, 0.001, and a limit on collisions, 1 by default.
 */
#pragma once

#include <physics/physics_body.hpp>

#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>

namespace godot {

class PhysicsBody3D : public physics::PhysicsBody<physics::In3D> {
	// Names CollisionObject3D as parent, not the template, which is the C++ base.
	GDCLASS(PhysicsBody3D, CollisionObject3D)

protected:
	static void _bind_methods();

public:
	Ref<KinematicCollision3D> move_and_collide(const Vector3 &p_motion, bool p_test_only = false,
			float p_safe_margin = 0.001f, bool p_recovery_as_collision = false, int32_t p_max_collisions = 1) {
		// Filled by position, with the collision limit last.
		return move_until_hit(
				p_motion, p_test_only, { p_safe_margin, p_recovery_as_collision, true, p_max_collisions });
	}
	bool test_move(const Transform3D &p_from, const Vector3 &p_motion,
			const Ref<KinematicCollision3D> &p_collision = nullptr, float p_safe_margin = 0.001f,
			bool p_recovery_as_collision = false, int32_t p_max_collisions = 1) {
		return would_hit(
				p_from, p_motion, p_collision, { p_safe_margin, p_recovery_as_collision, true, p_max_collisions });
	}
};

} // namespace godot
