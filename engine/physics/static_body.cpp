#include <physics/static_body.hpp>

#include <core/bind.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/collider.hpp>
#include <physics/material.hpp>

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/static_body2d.hpp>
#include <godot_cpp/classes/static_body3d.hpp>

namespace godot {
namespace physics {

template <class D>
void StaticBody<D>::set_physics_material_override(const Ref<PhysicsMaterial> &p_material) {
	material.set(p_material, this->get_collider());
}

template <class D>
void StaticBody<D>::set_constant_linear_velocity(const Vector &p_velocity) {
	Collider &body = this->get_collider();
	body.set_constant_velocity(to_metres(p_velocity), body.get_constant_angular_velocity());
}

template <class D>
typename D::Vector StaticBody<D>::get_constant_linear_velocity() const {
	return from_metres<D>(this->get_collider().get_constant_linear_velocity());
}

template <class D>
void StaticBody<D>::set_constant_angular_velocity(typename D::TurnArgument p_velocity) {
	Collider &body = this->get_collider();
	body.set_constant_velocity(body.get_constant_linear_velocity(), to_turn(p_velocity));
}

template <class D>
typename D::Turn StaticBody<D>::get_constant_angular_velocity() const {
	return from_turn<D>(this->get_collider().get_constant_angular_velocity());
}

template <class D>
template <class T>
void StaticBody<D>::bind() {
	Binder<T> bind;
	bind.property("physics_material_override", &T::set_physics_material_override, &T::get_physics_material_override);
	bind.property("constant_linear_velocity", &T::set_constant_linear_velocity, &T::get_constant_linear_velocity);
	bind.property("constant_angular_velocity", &T::set_constant_angular_velocity, &T::get_constant_angular_velocity);
}

template class StaticBody<In2D>;
template class StaticBody<In3D>;

} // namespace physics

void StaticBody2D::_bind_methods() {
	bind<StaticBody2D>();
}

void StaticBody3D::_bind_methods() {
	bind<StaticBody3D>();
}

AnimatableBody2D::AnimatableBody2D() {
	set_body_mode(physics::Collider::KINEMATIC);
}

AnimatableBody3D::AnimatableBody3D() {
	set_body_mode(physics::Collider::KINEMATIC);
}

} // namespace godot
