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

} // namespace godot::physics
