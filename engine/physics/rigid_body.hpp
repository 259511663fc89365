/*
 * Declares the body type that the simulation moves, written once for 2D and 3D: D supplies the
 * base class and the vector, turn, state and node types. Both velocities, the freeze settings, the
 * rotation lock and the contact monitor flag are read straight from fields, so whatever alters
 * them has to keep those fields current.
 */
#pragma once

#include <physics/material.hpp>
#include <physics/overlap_list.hpp>
#include <physics/physics_body.hpp>

#include <godot_cpp/variant/typed_array.hpp>

namespace godot::physics {

// A body that the simulation moves.
template <class D>
class RigidBody : public D::PhysicsBody {
	using Vector = typename D::Vector;
	using Turn = typename D::Turn;
	using TurnArgument = typename D::TurnArgument;

public:
	// The numbers are written out, so reordering the names cannot change the value that a mode
	// stands for.
	enum FreezeMode : int {
		FREEZE_MODE_STATIC = 0,
		FREEZE_MODE_KINEMATIC = 1,
	};

	enum DampMode : int {
		DAMP_MODE_COMBINE = 0,
		DAMP_MODE_REPLACE = 1,
	};

private:
	MaterialOfBody material;
	OverlapList touched;
	// Held apart from freeze, so a mode can be chosen while the body is not frozen, and it
	// survives freeze being switched off and on.
	FreezeMode freeze_mode = FREEZE_MODE_STATIC;
	bool freeze = false;
	bool lock_rotation = false;
	bool contact_monitor = false;
	bool was_sleeping = false;
	// As last set or last heard of: what an impulse does shows a frame later.
	Vector linear_velocity;
	// Turn() value-initialises, so the start is zero even where D makes Turn a plain number, which
	// would otherwise begin undefined.
	Turn angular_velocity = Turn();

	void apply_mode();
	void follow();

protected:
	RigidBody();

	template <class T>
	static void bind();
	void notified(int p_what);

public:
	void after_step() override;
	void tell_touches() override;

	// Empty unless a subclass overrides it, so a body without forces of its own needs no code for
	// this.
	virtual void _integrate_forces(typename D::BodyState *p_state) {}

	void set_mass(float p_mass);
	float get_mass() const;
	void set_inertia(TurnArgument p_inertia);
	Turn get_inertia() const;
	void set_physics_material_override(const Ref<PhysicsMaterial> &p_material);
	Ref<PhysicsMaterial> get_physics_material_override() const { return material.get(); }

	void set_linear_velocity(const Vector &p_velocity);
	Vector get_linear_velocity() const { return linear_velocity; }
	void set_angular_velocity(TurnArgument p_velocity);
	Turn get_angular_velocity() const { return angular_velocity; }
	void set_gravity_scale(float p_scale);
	float get_gravity_scale() const;
	void set_linear_damp_mode(DampMode p_mode);
	DampMode get_linear_damp_mode() const;
	void set_linear_damp(float p_damp);
	float get_linear_damp() const;
	void set_angular_damp_mode(DampMode p_mode);
	DampMode get_angular_damp_mode() const;
	void set_angular_damp(float p_damp);
	float get_angular_damp() const;

	void apply_central_impulse(const Vector &p_impulse);
	// Leaving out p_position passes the zero vector.
	void apply_impulse(const Vector &p_impulse, const Vector &p_position = Vector());
	void apply_torque_impulse(TurnArgument p_torque);
	void apply_central_force(const Vector &p_force);
	void apply_force(const Vector &p_force, const Vector &p_position = Vector());
	void apply_torque(TurnArgument p_torque);

	void set_sleeping(bool p_sleeping);
	bool is_sleeping() const;
	void set_can_sleep(bool p_able_to_sleep);
	bool is_able_to_sleep() const;
	void set_lock_rotation_enabled(bool p_lock_rotation);
	bool is_lock_rotation_enabled() const { return lock_rotation; }
	// Takes a plain on or off, whatever the parameter is called; which kind of freeze applies is
	// chosen through set_freeze_mode.
	void set_freeze_enabled(bool p_freeze_mode);
	bool is_freeze_enabled() const { return freeze; }
	void set_freeze_mode(FreezeMode p_freeze_mode);
	FreezeMode get_freeze_mode() const { return freeze_mode; }

	void set_contact_monitor(bool p_enabled);
	bool is_contact_monitor_enabled() const { return contact_monitor; }
	void set_max_contacts_reported(int32_t p_amount);
	int32_t get_max_contacts_reported() const;
	int32_t get_contact_count() const;
	TypedArray<typename D::Node> get_colliding_bodies() const;
};

} // namespace godot::physics
