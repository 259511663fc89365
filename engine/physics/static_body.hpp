#pragma once

#include <physics/dimension.hpp>
#include <physics/material.hpp>

namespace godot::physics {

// A body that stays where it is. The velocities make it a conveyor belt.
template <class D>
class StaticBody : public D::PhysicsBody {
	using Vector = typename D::Vector;

	MaterialOfBody material;

protected:
	template <class T>
	static void bind();

public:
	void set_physics_material_override(const Ref<PhysicsMaterial> &p_material);
	Ref<PhysicsMaterial> get_physics_material_override() const { return material.get(); }
	void set_constant_linear_velocity(const Vector &p_velocity);
	Vector get_constant_linear_velocity() const;
	void set_constant_angular_velocity(typename D::TurnArgument p_velocity);
	typename D::Turn get_constant_angular_velocity() const;
};

// A body that is moved by hand and takes along what stands on it. Kept in step with the physics, the node comes to
// where it is put only once its collider has.
template <class D, class Base>
class AnimatableBody : public Base {
	typename D::Transform shown;
	typename D::Transform wanted;
	bool sync_to_physics = true;

	void show_at(const typename D::Transform &p_transform);

protected:
	AnimatableBody();

	template <class T>
	static void bind();
	void notified(int p_what);
	void take_moved_node() override;

public:
	void after_step() override;

	void set_sync_to_physics(bool p_enable);
	bool is_sync_to_physics_enabled() const { return sync_to_physics; }
};

} // namespace godot::physics
