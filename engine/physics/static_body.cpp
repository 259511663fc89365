/*
 * Holds the bodies that the simulation does not push: StaticBody keeps its constant velocities in
 * the collider, and AnimatableBody is a kinematic body built on top of it. With sync_to_physics
 * on, moving the node sends the collider ahead to the new place, while the node is put back where
 * it was last shown. after_step then lets the node catch up. The fields wanted and shown carry the
 * two places, both local to the parent, between these calls.
 */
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
	// The collider takes both velocities in one call, so the angular one is read back and passed
	// on unchanged. It is already in the kernel's form and must not be converted again.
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

template <class D, class Base>
AnimatableBody<D, Base>::AnimatableBody() {
	this->set_body_mode(Collider::KINEMATIC);
	this->get_collider().hear_of_moves();
	this->set_notify_local_transform(true);
}

template <class D, class Base>
void AnimatableBody<D, Base>::set_sync_to_physics(bool p_enable) {
	sync_to_physics = p_enable;
	// With both places set to the present one, the next after_step cannot throw the node back to a
	// place left over from earlier syncing.
	shown = wanted = this->get_transform();
	this->set_notify_local_transform(p_enable);
}

template <class D, class Base>
void AnimatableBody<D, Base>::show_at(const typename D::Transform &p_transform) {
	shown = p_transform;
	// Our own write must not come back as a local transform notification: notified would take it
	// for a new wish, overwrite wanted and call show_at again.
	this->set_notify_local_transform(false);
	this->set_transform(p_transform);
	this->set_notify_local_transform(true);
	this->know_place();
}

template <class D, class Base>
void AnimatableBody<D, Base>::notified(int p_what) {
	if (p_what == Node::NOTIFICATION_ENTER_TREE) {
		// On entering the tree no move is pending, so both places start from where the node is.
		shown = wanted = this->get_transform();
	} else if (p_what == Base::NOTIFICATION_LOCAL_TRANSFORM_CHANGED) {
		wanted = this->get_transform();
		// The node's own global transform is still the old one.
		const auto *above = Object::cast_to<typename D::Node>(this->get_parent());
		// wanted is local, but the collider needs a global place. Under an unturned, unscaled
		// parent at (100, 0), a local (5, 0) becomes (105, 0). If the parent is not a D::Node,
		// wanted already is global.
		this->get_collider().set_place(to_map(above ? above->get_global_transform() * wanted : wanted));
		// Puts the node back until the step is over: moved from x = 0 to x = 5, it reads 0 again
		// while the collider is at 5.
		show_at(shown);
	}
}

template <class D, class Base>
void AnimatableBody<D, Base>::take_moved_node() {
	// While syncing, the node trails its collider on purpose, so the base class's usual answer to
	// a moved node is replaced.
	if (sync_to_physics) {
		this->take_node_unless_followed();
	} else {
		Base::take_moved_node();
	}
}

template <class D, class Base>
void AnimatableBody<D, Base>::after_step() {
	if (sync_to_physics && this->is_inside_tree()) {
		// Of several moves made between two steps only the last shows, since each overwrites
		// wanted.
		show_at(wanted);
	}
}

template <class D, class Base>
template <class T>
void AnimatableBody<D, Base>::bind() {
	// Both method names are passed in here, as this getter does not follow the get_ pattern of the
	// other properties.
	Binder<T>().property("sync_to_physics", "set_sync_to_physics", &T::set_sync_to_physics,
			"is_sync_to_physics_enabled", &T::is_sync_to_physics_enabled);
}

template class AnimatableBody<In2D, StaticBody2D>;
template class AnimatableBody<In3D, StaticBody3D>;

} // namespace physics

void StaticBody2D::_bind_methods() {
	bind<StaticBody2D>();
}

void StaticBody3D::_bind_methods() {
	bind<StaticBody3D>();
}

void AnimatableBody2D::_bind_methods() {
	bind<AnimatableBody2D>();
}

void AnimatableBody3D::_bind_methods() {
	bind<AnimatableBody3D>();
}

} // namespace godot
