#pragma once

#include "base/physics_frame.hpp"
#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

namespace godot {

// Calls `then` with a node as the rigid body that it is. False for any other node, and for none.
template <typename F>
bool with_rigid_body(Object *node, F then) {
	return with_2d_or_3d<RigidBody2D, RigidBody3D>(node, then);
}

inline bool is_rigid_body(const Object *node) {
	return Object::cast_to<RigidBody2D>(node) || Object::cast_to<RigidBody3D>(node);
}

// Null for a body that isn't in the world, and while the physics can't be asked.
inline PhysicsDirectBodyState2D *direct_state_of(const RigidBody2D &body) {
	return can_ask_physics() ? PhysicsServer2D::get_singleton()->body_get_direct_state(body.get_rid()) : nullptr;
}
inline PhysicsDirectBodyState3D *direct_state_of(const RigidBody3D &body) {
	return can_ask_physics() ? PhysicsServer3D::get_singleton()->body_get_direct_state(body.get_rid()) : nullptr;
}

// As the physics has it. The node tells how it was before the last push, and of a body that is held still how fast it
// came.
template <typename Body>
VectorOf<Body> velocity_now(const Body &body) {
	const auto *state = direct_state_of(body);
	return state ? state->get_linear_velocity() : body.get_linear_velocity();
}

// Has a body keep a record of what it touches, which it doesn't by itself. The floor under a crate takes four places in
// it, or as many for each of its pieces.
template <typename Body>
void record_contacts(Body &body, int32_t fewest = 32) {
	body.set_contact_monitor(true);
	if (body.get_max_contacts_reported() < fewest) {
		body.set_max_contacts_reported(fewest);
	}
}

// An impulse at its middle. The engine takes a body that hasn't been through a physics step yet for one of 1 kg.
template <typename Body>
void shove(Body &body, const VectorOf<Body> &impulse) {
	if (is_physics_telling()) {
		// It may just have been let go, of which the physics hasn't heard yet.
		const auto later = [=](Body *late, const LateArguments &) { shove(*late, impulse); };
		return late_call(&body, "Push", later).call_deferred();
	}
	const auto *state = direct_state_of(body);
	const real_t taken_for = state ? 1 / state->get_inverse_mass() : real_t(Math::INF);
	const bool is_known = !Math::is_finite(taken_for) || Math::is_equal_approx(taken_for, real_t(body.get_mass()));
	body.apply_central_impulse(is_known ? impulse : impulse * (taken_for / real_t(body.get_mass())));
}

} // namespace godot
