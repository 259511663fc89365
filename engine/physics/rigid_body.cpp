/*
 * Gives scripts a body that is moved by the simulation. The settings are mostly kept in the
 * collider's dynamics, in metres, and converted on every access; velocities are also kept in the
 * node. After a step, after_step brings the node to where its collider is, lets scripts act on the
 * forces, and then tells of sleep and of touches. Each of these can run scripts that free the
 * node, so its order and its checks matter. Frozen bodies go through the same class in another
 * body mode.
 */
#include <physics/rigid_body.hpp>

#include <core/bind.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/collider.hpp>

#include <godot_cpp/classes/physics_direct_body_state2d.hpp>
#include <godot_cpp/classes/physics_direct_body_state3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

namespace godot {
namespace physics {

// Whatever turns in 2D is measured in square pixels.
template <class D>
static constexpr double SQUARE_METRES = D::METRES *D::METRES;

// The collider gets the mode that fits the fields' defaults, so it is right even if no property is
// ever set.
template <class D>
RigidBody<D>::RigidBody() {
	apply_mode();
}

// Freezing comes before the rotation lock. A body with both set is static or kinematic, and turns
// to RIGID_LINEAR once it is no longer frozen.
template <class D>
void RigidBody<D>::apply_mode() {
	if (freeze) {
		this->set_body_mode(freeze_mode == FREEZE_MODE_STATIC ? Collider::STATIC : Collider::KINEMATIC);
	} else {
		this->set_body_mode(lock_rotation ? Collider::RIGID_LINEAR : Collider::RIGID);
	}
}

template <class D>
void RigidBody<D>::notified(int p_what) {
	if (p_what == Node::NOTIFICATION_EXIT_TREE) {
		// An empty list means that everybody touched so far has gone. Nothing may follow this, as
		// the node may be gone too.
		touched.receive(*this, {});
	}
}

// After a step.

template <class D>
void RigidBody<D>::follow() {
	this->follow_simulation();
	// The node's own copies are in its units. The setters write both sides, but here the
	// collider's values win.
	linear_velocity = from_metres<D>(this->get_collider().get_linear_velocity());
	angular_velocity = from_turn<D>(this->get_collider().get_angular_velocity());
}

template <class D>
void RigidBody<D>::after_step() {
	// Taken while the node surely exists. After each call into scripts it is looked up again, and
	// if it is gone, no member may be touched any more.
	const ObjectID self(this->get_instance_id());
	Collider &body = this->get_collider();
	// A frozen body isn't rigid, so it gets no _integrate_forces. Its sleep and its touches are
	// still told below.
	if (body.is_rigid() && this->is_inside_tree()) {
		// Somebody may have moved the node since the step. That counts.
		this->force_update_transform();
		// First, so that the callbacks find the node where the step has put it.
		follow();
		typename D::BodyState *state = BodyState<D>::of(body);
		// The C++ method runs before the script's, and both get the same state, so the script sees
		// what the first has changed.
		_integrate_forces(state);
		Variant ignored;
		this->call_script("_integrate_forces", ignored, static_cast<Object *>(state));
		if (!ObjectDB::get_instance(self)) {
			return;
		}
		// Once more, as the callbacks may have changed the velocity or the place through the
		// state.
		follow();
	}
	if (was_sleeping != is_sleeping()) {
		// Noted before the signal is sent. If a listener wakes the body or puts it to sleep, that
		// differs from the note and is told after the next step.
		was_sleeping = is_sleeping();
		this->emit_signal("sleeping_state_changed");
		if (!ObjectDB::get_instance(self)) {
			return;
		}
	}
	// Has to stay last: it may free the node, and nobody checks for that afterwards.
	tell_touches();
}

// Sorts the contacts by the body they are with, and hands the result to the overlap list, which
// finds out who is new and who has left.
template <class D>
void RigidBody<D>::tell_touches() {
	if (!contact_monitor) {
		return;
	}
	std::vector<OverlappingNode> now;
	for (const Contact &contact : this->get_collider().get_dynamics().contacts) {
		const Collider *other = Collider::find(contact.other);
		// The other body may have been removed since the step. Left out here, it counts as no
		// longer touched.
		if (!other) {
			continue;
		}
		OverlappingNode *overlap = nullptr;
		for (OverlappingNode &known : now) {
			// There is no need to stop at the first match, since a RID is listed at most once.
			overlap = known.rid == contact.other ? &known : overlap;
		}
		if (!overlap) {
			now.push_back({ other->get_node_id(), contact.other, false, {} });
			// This pointer holds only until the next push_back. It is looked up anew for each
			// contact, so it is never used after that.
			overlap = &now.back();
		}
		// Two shapes can meet at several points. A box that rests on four points of one floor
		// shape gives four contacts, but one node with one pair.
		if (std::find(overlap->shapes.begin(), overlap->shapes.end(), contact.shapes) == overlap->shapes.end()) {
			overlap->shapes.push_back(contact.shapes);
		}
	}
	// Also called when nothing is touched, because only then do the last ones hear that they have
	// left.
	touched.receive(*this, std::move(now));
}

template <class D>
void RigidBody<D>::set_contact_monitor(bool p_enabled) {
	// Comes before the check for running signals, so setting the value it already has is allowed
	// even from a listener.
	if (contact_monitor == p_enabled) {
		return;
	}
	// Turning it off would send signals for a list that is just being worked through, so the
	// change has to wait.
	ERR_FAIL_COND_MSG(touched.is_telling(),
			"Function blocked during in/out signal. Use set_deferred(\"contact_monitor\", true/false).");
	contact_monitor = p_enabled;
	// Turning it off tells that everybody has left. Turning it on sends nothing by itself: those
	// already touching are told of after the next step.
	if (!p_enabled) {
		touched.receive(*this, {});
	}
}

template <class D>
void RigidBody<D>::set_max_contacts_reported(int32_t p_amount) {
	// Zero is allowed. On a negative number the old limit stays.
	ERR_FAIL_COND_MSG(p_amount < 0,
			"Max contacts reported allocates memory (about 80 bytes each), and therefore must not be negative.");
	this->get_collider().get_dynamics().most_contacts = p_amount;
}

template <class D>
int32_t RigidBody<D>::get_max_contacts_reported() const {
	return this->get_collider().get_dynamics().most_contacts;
}

// Counts single contacts and not bodies, and doesn't need the contact monitor.
template <class D>
int32_t RigidBody<D>::get_contact_count() const {
	return int32_t(this->get_collider().get_dynamics().contacts.size());
}

template <class D>
TypedArray<typename D::Node> RigidBody<D>::get_colliding_bodies() const {
	ERR_FAIL_COND_V(!contact_monitor, TypedArray<typename D::Node>());
	// These are the bodies that signals have told of, not the contacts of the last step, so the
	// answer agrees with what listeners have heard. False asks for bodies, not areas.
	return touched.get_nodes(false);
}

// What it is made of.

template <class D>
void RigidBody<D>::set_mass(float p_mass) {
	// Zero is refused as well, and the old mass stays.
	ERR_FAIL_COND(p_mass <= 0);
	this->get_collider().get_dynamics().mass = p_mass;
	// Comes after the new value is written, so that the collider can act on it. Mass, inertia and
	// the leave to sleep need this call, while gravity and damping are just stored.
	this->get_collider().dynamics_changed();
}

template <class D>
float RigidBody<D>::get_mass() const {
	return float(this->get_collider().get_dynamics().mass);
}

template <class D>
void RigidBody<D>::set_inertia(TurnArgument p_inertia) {
	// Inertia is mass times length squared, so the factor for lengths applies twice. If a unit
	// were 0.01 m, an inertia of 5000 would be stored as 0.5. The getter divides by the same
	// factor.
	this->get_collider().get_dynamics().inertia = to_turn(p_inertia) * SQUARE_METRES<D>;
	this->get_collider().dynamics_changed();
}

template <class D>
typename D::Turn RigidBody<D>::get_inertia() const {
	return from_turn<D>(this->get_collider().get_dynamics().inertia / SQUARE_METRES<D>);
}

template <class D>
void RigidBody<D>::set_physics_material_override(const Ref<PhysicsMaterial> &p_material) {
	material.set(p_material, this->get_collider());
}

// How it moves.

template <class D>
void RigidBody<D>::set_linear_velocity(const Vector &p_velocity) {
	// Kept in the node's units next to the collider's value in metres, until follow replaces it
	// after a step.
	linear_velocity = p_velocity;
	this->get_collider().set_linear_velocity(to_metres(p_velocity));
}

template <class D>
void RigidBody<D>::set_angular_velocity(TurnArgument p_velocity) {
	angular_velocity = p_velocity;
	// Angles have no length in them, so unlike inertia and torque this isn't scaled.
	this->get_collider().set_angular_velocity(to_turn(p_velocity));
}

template <class D>
void RigidBody<D>::set_gravity_scale(float p_scale) {
	this->get_collider().get_dynamics().gravity_scale = p_scale;
}

template <class D>
float RigidBody<D>::get_gravity_scale() const {
	return float(this->get_collider().get_dynamics().gravity_scale);
}

template <class D>
void RigidBody<D>::set_linear_damp_mode(DampMode p_mode) {
	// Stored as yes or no, so any mode other than DAMP_MODE_REPLACE reads back as
	// DAMP_MODE_COMBINE.
	this->get_collider().get_dynamics().replaces_linear_damp = p_mode == DAMP_MODE_REPLACE;
}

template <class D>
typename RigidBody<D>::DampMode RigidBody<D>::get_linear_damp_mode() const {
	return this->get_collider().get_dynamics().replaces_linear_damp ? DAMP_MODE_REPLACE : DAMP_MODE_COMBINE;
}

template <class D>
void RigidBody<D>::set_linear_damp(float p_damp) {
	// Zero means no damping of its own and is allowed. On a negative value the old one stays.
	ERR_FAIL_COND(p_damp < 0);
	this->get_collider().get_dynamics().linear_damp = p_damp;
}

template <class D>
float RigidBody<D>::get_linear_damp() const {
	return float(this->get_collider().get_dynamics().linear_damp);
}

template <class D>
void RigidBody<D>::set_angular_damp_mode(DampMode p_mode) {
	this->get_collider().get_dynamics().replaces_angular_damp = p_mode == DAMP_MODE_REPLACE;
}

template <class D>
typename RigidBody<D>::DampMode RigidBody<D>::get_angular_damp_mode() const {
	return this->get_collider().get_dynamics().replaces_angular_damp ? DAMP_MODE_REPLACE : DAMP_MODE_COMBINE;
}

template <class D>
void RigidBody<D>::set_angular_damp(float p_damp) {
	ERR_FAIL_COND(p_damp < 0);
	this->get_collider().get_dynamics().angular_damp = p_damp;
}

template <class D>
float RigidBody<D>::get_angular_damp() const {
	return float(this->get_collider().get_dynamics().angular_damp);
}

template <class D>
void RigidBody<D>::apply_central_impulse(const Vector &p_impulse) {
	// Mass is in kilograms everywhere, so an impulse or a force holds just one length and is
	// scaled once.
	this->get_collider().apply_central_impulse(to_metres(p_impulse));
}

template <class D>
void RigidBody<D>::apply_impulse(const Vector &p_impulse, const Vector &p_position) {
	// Both arguments hold a length and are converted separately. Their product is then scaled
	// twice, in agreement with apply_torque_impulse.
	this->get_collider().apply_impulse(to_metres(p_impulse), to_metres(p_position));
}

template <class D>
void RigidBody<D>::apply_torque_impulse(TurnArgument p_torque) {
	// A torque is a force times a lever, which makes two lengths, so it takes the square like
	// inertia does.
	this->get_collider().apply_torque_impulse(to_turn(p_torque) * SQUARE_METRES<D>);
}

template <class D>
void RigidBody<D>::apply_central_force(const Vector &p_force) {
	this->get_collider().apply_central_force(to_metres(p_force));
}

template <class D>
void RigidBody<D>::apply_force(const Vector &p_force, const Vector &p_position) {
	this->get_collider().apply_force(to_metres(p_force), to_metres(p_position));
}

template <class D>
void RigidBody<D>::apply_torque(TurnArgument p_torque) {
	this->get_collider().apply_torque(to_turn(p_torque) * SQUARE_METRES<D>);
}

// When it doesn't.

template <class D>
void RigidBody<D>::set_sleeping(bool p_sleeping) {
	// No signal is sent from here. after_step notices the difference from was_sleeping and tells
	// of it then.
	this->get_collider().set_asleep(p_sleeping);
}

template <class D>
bool RigidBody<D>::is_sleeping() const {
	return this->get_collider().get_dynamics().asleep;
}

template <class D>
void RigidBody<D>::set_can_sleep(bool p_able_to_sleep) {
	this->get_collider().get_dynamics().can_sleep = p_able_to_sleep;
	this->get_collider().dynamics_changed();
}

template <class D>
bool RigidBody<D>::is_able_to_sleep() const {
	return this->get_collider().get_dynamics().can_sleep;
}

template <class D>
void RigidBody<D>::set_lock_rotation_enabled(bool p_lock_rotation) {
	// Remembered while the body is frozen, but without effect until it is freed.
	lock_rotation = p_lock_rotation;
	apply_mode();
}

template <class D>
void RigidBody<D>::set_freeze_enabled(bool p_freeze_mode) {
	// The parameter is a switch, despite its name. Which kind of freezing it brings is up to
	// freeze_mode.
	freeze = p_freeze_mode;
	apply_mode();
}

template <class D>
void RigidBody<D>::set_freeze_mode(FreezeMode p_freeze_mode) {
	// On a body that isn't frozen this is only noted, and apply_mode sets the same mode as before.
	freeze_mode = p_freeze_mode;
	apply_mode();
}

template <class D>
template <class T>
void RigidBody<D>::bind() {
	Binder<T> bind;
	// The range only guides the inspector. Scripts can go below 0.001, and set_mass itself just
	// insists on more than zero.
	bind.property("mass", &T::set_mass, &T::get_mass, PROPERTY_HINT_RANGE, "0.001,1000,0.001,or_greater,exp,suffix:kg");
	bind.property("inertia", &T::set_inertia, &T::get_inertia);
	bind.property("physics_material_override", &T::set_physics_material_override, &T::get_physics_material_override);
	bind.property("gravity_scale", &T::set_gravity_scale, &T::get_gravity_scale);
	// Names are written out wherever the getter isn't simply get and the property's name.
	bind.property("sleeping", "set_sleeping", &T::set_sleeping, "is_sleeping", &T::is_sleeping);
	bind.property("can_sleep", "set_can_sleep", &T::set_can_sleep, "is_able_to_sleep", &T::is_able_to_sleep);
	bind.property("lock_rotation", "set_lock_rotation_enabled", &T::set_lock_rotation_enabled,
			"is_lock_rotation_enabled", &T::is_lock_rotation_enabled);
	bind.property("freeze", "set_freeze_enabled", &T::set_freeze_enabled, "is_freeze_enabled", &T::is_freeze_enabled);
	// The inspector numbers these labels from zero, so their order has to match the values of the
	// enum.
	bind.property("freeze_mode", &T::set_freeze_mode, &T::get_freeze_mode, PROPERTY_HINT_ENUM, "Static,Kinematic");
	bind.property("max_contacts_reported", &T::set_max_contacts_reported, &T::get_max_contacts_reported);
	bind.property("contact_monitor", "set_contact_monitor", &T::set_contact_monitor, "is_contact_monitor_enabled",
			&T::is_contact_monitor_enabled);
	bind.property("linear_velocity", &T::set_linear_velocity, &T::get_linear_velocity);
	bind.property("linear_damp_mode", &T::set_linear_damp_mode, &T::get_linear_damp_mode, PROPERTY_HINT_ENUM,
			"Combine,Replace");
	bind.property("linear_damp", &T::set_linear_damp, &T::get_linear_damp);
	bind.property("angular_velocity", &T::set_angular_velocity, &T::get_angular_velocity);
	bind.property("angular_damp_mode", &T::set_angular_damp_mode, &T::get_angular_damp_mode, PROPERTY_HINT_ENUM,
			"Combine,Replace");
	bind.property("angular_damp", &T::set_angular_damp, &T::get_angular_damp);

	bind.method(D_METHOD("apply_central_impulse", "impulse"), &T::apply_central_impulse);
	// Without a position the offset is zero.
	bind.method(D_METHOD("apply_impulse", "impulse", "position"), &T::apply_impulse, Vector());
	bind.method(D_METHOD("apply_torque_impulse", "torque"), &T::apply_torque_impulse);
	bind.method(D_METHOD("apply_central_force", "force"), &T::apply_central_force);
	bind.method(D_METHOD("apply_force", "force", "position"), &T::apply_force, Vector());
	bind.method(D_METHOD("apply_torque", "torque"), &T::apply_torque);
	bind.method(D_METHOD("get_contact_count"), &T::get_contact_count);
	bind.method(D_METHOD("get_colliding_bodies"), &T::get_colliding_bodies);

	// Declares the signals that the overlap list sends on this node. Without them tell_touches
	// would have nothing to send.
	bind_overlap_signals(T::get_class_static(), "body", Node::class_text);
	bind.signal("sleeping_state_changed");
	bind.constant("FREEZE_MODE_STATIC", T::FREEZE_MODE_STATIC);
	bind.constant("FREEZE_MODE_KINEMATIC", T::FREEZE_MODE_KINEMATIC);
	bind.constant("DAMP_MODE_COMBINE", T::DAMP_MODE_COMBINE);
	bind.constant("DAMP_MODE_REPLACE", T::DAMP_MODE_REPLACE);
}

// Both dimensions are built here, since the definitions above can't be seen from other files.
template class RigidBody<In2D>;
template class RigidBody<In3D>;

} // namespace physics

void RigidBody2D::_bind_methods() {
	bind<RigidBody2D>();
}

void RigidBody3D::_bind_methods() {
	bind<RigidBody3D>();
}

} // namespace godot
