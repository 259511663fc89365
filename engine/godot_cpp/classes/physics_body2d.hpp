/*
 * Gives the shared body template its 2D types and its script-facing calls, which pack their
 * options and pass them on.
 */
#pragma once

#include <physics/physics_body.hpp>

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/kinematic_collision2d.hpp>

namespace godot {

class PhysicsBody2D : public physics::PhysicsBody<physics::In2D> {
	// Names CollisionObject2D as parent, not the template, which is the C++ base.
	GDCLASS(PhysicsBody2D, CollisionObject2D)

protected:
	static void _bind_methods();

public:
	Ref<KinematicCollision2D> move_and_collide(const Vector2 &p_motion, bool p_test_only = false,
			float p_safe_margin = 0.08f, bool p_recovery_as_collision = false) {
		// The braces fill the options by position, so their order must match the struct's.
		return move_until_hit(p_motion, p_test_only, { p_safe_margin, p_recovery_as_collision, true });
	}
	bool test_move(const Transform2D &p_from, const Vector2 &p_motion,
			const Ref<KinematicCollision2D> &p_collision = nullptr, float p_safe_margin = 0.08f,
			bool p_recovery_as_collision = false) {
		return would_hit(p_from, p_motion, p_collision, { p_safe_margin, p_recovery_as_collision, true });
	}
};

} // namespace godot
