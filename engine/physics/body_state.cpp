/*
 * Lets scripts read and steer a body straight through its collider, without going by way of the
 * node. Each getter fetches the value from the collider or its dynamics and converts it from
 * metres to the units of the dimension; each setter converts the other way. Nothing is cached
 * here, so a call sees what the collider holds at that moment. The contact getters go through
 * get_contact, which checks the index for them all.
 */
#include <physics/body_state.hpp>

#include <core/bind.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/space.hpp>

#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>

namespace godot {
namespace physics {

// Made at the first request and then kept by the collider, so later calls for the same body return
// the same object. The cast relies on nothing else being put in with set_state.
template <class D>
typename D::BodyState *BodyState<D>::of(Collider &p_body) {
	if (!p_body.get_state()) {
		p_body.set_state(memnew(typename D::BodyState(p_body)));
	}
	return static_cast<typename D::BodyState *>(p_body.get_state());
}

// Writes to the collider only; the node's own transform isn't touched here.
template <class D>
void BodyState<D>::set_transform(const typename D::Transform &p_transform) {
	collider.set_place(to_map(p_transform));
}

template <class D>
typename D::Transform BodyState<D>::get_transform() const {
	return from_place<D>(collider.get_place());
}

template <class D>
void BodyState<D>::set_linear_velocity(const Vector &p_velocity) {
	collider.set_linear_velocity(to_metres(p_velocity));
}

template <class D>
typename D::Vector BodyState<D>::get_linear_velocity() const {
	return from_metres<D>(collider.get_linear_velocity());
}

template <class D>
void BodyState<D>::set_angular_velocity(typename D::TurnArgument p_velocity) {
	collider.set_angular_velocity(to_turn(p_velocity));
}

template <class D>
typename D::Turn BodyState<D>::get_angular_velocity() const {
	return from_turn<D>(collider.get_angular_velocity());
}

template <class D>
typename D::Vector BodyState<D>::get_total_gravity() const {
	return from_metres<D>(collider.get_dynamics().total_gravity);
}

// Whatever isn't rigid counts as infinitely heavy and gives 0. A rigid body of mass 4 gives 0.25.
template <class D>
float BodyState<D>::get_inverse_mass() const {
	return collider.is_rigid() ? float(1 / collider.get_dynamics().known_mass) : 0.0f;
}

template <class D>
typename D::Turn BodyState<D>::get_inverse_inertia() const {
	btVector3 inverse = collider.get_dynamics().resistance;
	// The copy starts out as the resistance to turning about each axis and is inverted in place.
	// Inertia holds a squared length, hence METRES twice: at 0.01 metres to the unit, 2 becomes
	// 0.0001 / 2 = 0.00005. An axis with 0 stays 0 instead of being divided by.
	for (int i = 0; i < 3; i++) {
		inverse[i] = inverse[i] > 0 ? D::METRES * D::METRES / inverse[i] : 0;
	}
	return from_turn<D>(inverse);
}

// A body that is in no space has no step, and gives 0.
template <class D>
float BodyState<D>::get_step() const {
	return collider.get_space() ? float(collider.get_space()->get_step_time()) : 0.0f;
}

// Contacts.

template <class D>
const Contact &BodyState<D>::get_contact(int32_t p_contact_idx) const {
	// Static because a reference to it is returned. A wrong index prints an error and yields this
	// empty contact, so the getters below need no check of their own.
	static const Contact nothing = {};
	const std::vector<Contact> &contacts = collider.get_dynamics().contacts;
	ERR_FAIL_INDEX_V(p_contact_idx, contacts.size(), nothing);
	return contacts[p_contact_idx];
}

template <class D>
int32_t BodyState<D>::get_contact_count() const {
	return int32_t(collider.get_dynamics().contacts.size());
}

// The contact names the other collider by id and not by pointer, so one that can't be found any
// more gives null.
template <class D>
Object *BodyState<D>::get_contact_collider_object(int32_t p_contact_idx) const {
	const Collider *other = Collider::find(get_contact(p_contact_idx).other);
	return other ? other->get_node() : nullptr;
}

template <class D>
typename D::Vector BodyState<D>::get_contact_local_position(int32_t p_contact_idx) const {
	return from_metres<D>(get_contact(p_contact_idx).point);
}

// A normal has no unit of length. Scaled like a position it would no longer have length 1.
template <class D>
typename D::Vector BodyState<D>::get_contact_local_normal(int32_t p_contact_idx) const {
	return from_direction<D>(get_contact(p_contact_idx).normal);
}

template <class D>
typename D::Vector BodyState<D>::get_contact_local_velocity_at_position(int32_t p_contact_idx) const {
	return from_metres<D>(get_contact(p_contact_idx).own_velocity);
}

template <class D>
typename D::Vector BodyState<D>::get_contact_collider_velocity_at_position(int32_t p_contact_idx) const {
	return from_metres<D>(get_contact(p_contact_idx).other_velocity);
}

template <class D>
template <class T>
void BodyState<D>::bind() {
	Binder<T> bind;
	bind.property("transform", &T::set_transform, &T::get_transform);
	bind.property("linear_velocity", &T::set_linear_velocity, &T::get_linear_velocity);
	bind.property("angular_velocity", &T::set_angular_velocity, &T::get_angular_velocity);
	bind.method(D_METHOD("get_total_gravity"), &T::get_total_gravity);
	bind.method(D_METHOD("get_inverse_mass"), &T::get_inverse_mass);
	bind.method(D_METHOD("get_inverse_inertia"), &T::get_inverse_inertia);
	bind.method(D_METHOD("get_step"), &T::get_step);
	bind.method(D_METHOD("get_contact_count"), &T::get_contact_count);
	bind.method(D_METHOD("get_contact_collider_object", "contact_idx"), &T::get_contact_collider_object);
	bind.method(D_METHOD("get_contact_local_position", "contact_idx"), &T::get_contact_local_position);
	bind.method(D_METHOD("get_contact_local_normal", "contact_idx"), &T::get_contact_local_normal);
	bind.method(D_METHOD("get_contact_local_velocity_at_position", "contact_idx"),
			&T::get_contact_local_velocity_at_position);
	bind.method(D_METHOD("get_contact_collider_velocity_at_position", "contact_idx"),
			&T::get_contact_collider_velocity_at_position);
}

// The template's methods are defined here and not in the header, so both dimensions must be
// instantiated here for other files to link. bind is a template of its own and gets instantiated
// by the two calls below.
template class BodyState<In2D>;
template class BodyState<In3D>;

} // namespace physics

void PhysicsDirectBodyState2D::_bind_methods() {
	bind<PhysicsDirectBodyState2D>();
}

void PhysicsDirectBodyState3D::_bind_methods() {
	bind<PhysicsDirectBodyState3D>();
}

} // namespace godot
