/*
 * Turns calls that name a body or area by RID into calls on the kernel's Collider, with one
 * template serving 2D and 3D. The body methods all look their target up through find_body; a
 * failed lookup reports an error and changes nothing, except in body_get_direct_state, which
 * quietly gives null. Each concrete server stores itself in a static pointer on construction and
 * clears it on destruction, so one instance of each kind is expected at a time.
 */
#include <physics/server.hpp>

#include <core/bind.hpp>
#include <physics/body_state.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/collider.hpp>

#include <godot_cpp/classes/physics_server2d.hpp>
#include <godot_cpp/classes/physics_server3d.hpp>

namespace godot {
namespace physics {

template <class D>
static Collider *find_body(const RID &p_rid) {
	Collider *body = Collider::find(p_rid);
	// The two sides of the comparison must agree: a flat body asked for with D as In3D gives true
	// against false, so the caller gets null just as for an unknown RID.
	return body && !body->is_area() && body->is_flat() == (D::DIMENSIONS == 2) ? body : nullptr;
}

template <class D>
void Server<D>::body_set_mode(const RID &p_body, BodyMode p_mode) {
	Collider *body = find_body<D>(p_body);
	ERR_FAIL_NULL(body);
	// The cast carries the bare number across, so BodyMode and Collider::Mode must give each mode
	// the same value; body_get_mode relies on this in the other direction.
	body->set_mode(Collider::Mode(p_mode));
}

template <class D>
typename Server<D>::BodyMode Server<D>::body_get_mode(const RID &p_body) const {
	const Collider *body = find_body<D>(p_body);
	// A failed lookup reads as static, so the answer alone does not prove that the body exists.
	ERR_FAIL_NULL_V(body, BODY_MODE_STATIC);
	return BodyMode(body->get_mode());
}

template <class D>
void Server<D>::body_set_state(const RID &p_body, BodyState p_state, const Variant &p_value) {
	Collider *body = find_body<D>(p_body);
	ERR_FAIL_NULL(body);
	switch (p_state) {
		case BODY_STATE_TRANSFORM: {
			body->set_place(to_map(typename D::Transform(p_value)));
		} break;
	}
}

template <class D>
void Server<D>::body_set_collision_layer(const RID &p_body, uint32_t p_layer) {
	Collider *body = find_body<D>(p_body);
	ERR_FAIL_NULL(body);
	body->set_layer(p_layer);
}

template <class D>
void Server<D>::area_set_collision_layer(const RID &p_area, uint32_t p_layer) {
	Collider *area = Collider::find(p_area);
	// find_body turns areas away, so the lookup is made here with the opposite test. The null
	// check must come first, as is_area() is called on the result.
	ERR_FAIL_COND(!area || !area->is_area());
	area->set_layer(p_layer);
}

template <class D>
Variant Server<D>::body_get_param(const RID &p_body, BodyParameter p_param) const {
	Collider *body = find_body<D>(p_body);
	ERR_FAIL_NULL_V(body, Variant());
	switch (p_param) {
		case BODY_PARAM_INERTIA:
			// Inertia is mass times length squared, so the length factor is divided out twice.
			// Were METRES 0.01, a resistance of 2 would come out as 20000.
			return from_turn<D>(body->get_dynamics().resistance / (D::METRES * D::METRES));
	}
	// A parameter that the switch does not name ends here and gives a nil Variant without an
	// error.
	return Variant();
}

template <class D>
typename D::BodyState *Server<D>::body_get_direct_state(const RID &p_body) {
	Collider *body = find_body<D>(p_body);
	// A body that is in no space has no state to give, so callers must be ready for null.
	return body && body->get_space() ? physics::BodyState<D>::of(*body) : nullptr;
}

template <class D>
template <class T>
void Server<D>::bind() {
	Binder<T> bind;
	bind.method(D_METHOD("body_set_mode", "body", "mode"), &T::body_set_mode);
	bind.method(D_METHOD("body_get_mode", "body"), &T::body_get_mode);
	bind.method(D_METHOD("body_set_state", "body", "state", "value"), &T::body_set_state);
	bind.method(D_METHOD("body_set_collision_layer", "body", "layer"), &T::body_set_collision_layer);
	bind.method(D_METHOD("area_set_collision_layer", "area", "layer"), &T::area_set_collision_layer);
	bind.method(D_METHOD("body_get_param", "body", "param"), &T::body_get_param);
	bind.method(D_METHOD("body_get_direct_state", "body"), &T::body_get_direct_state);
	bind.constant("BODY_MODE_STATIC", T::BODY_MODE_STATIC);
	bind.constant("BODY_MODE_KINEMATIC", T::BODY_MODE_KINEMATIC);
	bind.constant("BODY_MODE_RIGID", T::BODY_MODE_RIGID);
	bind.constant("BODY_MODE_RIGID_LINEAR", T::BODY_MODE_RIGID_LINEAR);
	bind.constant("BODY_PARAM_INERTIA", T::BODY_PARAM_INERTIA);
	bind.constant("BODY_STATE_TRANSFORM", T::BODY_STATE_TRANSFORM);
}

// The member definitions live in this .cpp, so both versions are instantiated here for others to
// link against. The member template bind is not covered by this; the _bind_methods calls below
// instantiate it.
template class Server<In2D>;
template class Server<In3D>;

} // namespace physics

PhysicsServer2D *PhysicsServer2D::singleton = nullptr;

PhysicsServer2D::PhysicsServer2D() {
	singleton = this;
}

PhysicsServer2D::~PhysicsServer2D() {
	singleton = nullptr;
}

void PhysicsServer2D::_bind_methods() {
	bind<PhysicsServer2D>();
}

PhysicsServer3D *PhysicsServer3D::singleton = nullptr;

PhysicsServer3D::PhysicsServer3D() {
	singleton = this;
}

PhysicsServer3D::~PhysicsServer3D() {
	singleton = nullptr;
}

void PhysicsServer3D::_bind_methods() {
	bind<PhysicsServer3D>();
}

} // namespace godot
