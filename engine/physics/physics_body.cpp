/*
 * Moves a body by sweeping its collider through the physics space, and tells how far it gets and
 * what it hits. The sweep itself is in try_motion, which moves nothing. move_until_hit builds on
 * it and then places the node, while would_hit only hands the answer on. Lengths are turned into
 * metres before they go to the space and back afterwards. Collision exceptions are kept by the
 * collider as RIDs, and here they are only translated from and to nodes.
 */
#include <physics/physics_body.hpp>

#include <core/bind.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/space.hpp>

#include <godot_cpp/classes/physics_body2d.hpp>
#include <godot_cpp/classes/physics_body3d.hpp>

#include <algorithm>

namespace godot {
namespace physics {

template <class D>
PhysicsBody<D>::PhysicsBody() : D::CollisionObject(false) {}

template <class D>
Motion<D> PhysicsBody<D>::try_motion(
		const Transform &p_from, const Vector &p_motion, const MotionOptions &p_options) const {
	Motion<D> result;
	Collider &body = this->get_collider();
	ERR_FAIL_NULL_V_MSG(body.get_space(), result, "A body that is disabled and removed can't move.");
	// Set before anything is asked, so that both early returns below mean a free path: the whole
	// motion, and no hits.
	result.travel = p_motion;
	// A body that looks for nothing can't be stopped. It isn't pushed out of anything either,
	// since the space is never asked.
	if (body.get_mask() == 0) {
		return result;
	}
	Course course;
	course.from = body.take_axes(to_map(p_from));
	course.motion = to_metres(p_motion);
	course.margin = p_options.margin * D::METRES;
	// Hits are later written by index with no further check, so this upper bound is what they rely
	// on. A request for 0 still looks for 1.
	course.most_hits = std::clamp(p_options.most_hits, 1, Motion<D>::MOST_HITS);
	course.tells_pushes = p_options.tells_pushes;
	course.filter.asker = &body;
	course.filter.mask = body.get_mask();
	if (p_options.ignored.is_valid()) {
		course.filter.exclude.push_back(p_options.ignored);
	}
	const Arrival &arrival = body.get_space()->move(body, course);
	// Without hits there may still be a push out of where the body started, and then the travel
	// has to be worked out below.
	if (arrival.hits.empty() && arrival.push.isZero()) {
		return result;
	}

	// With no push, a motion of 2 m and a share of 0.25 give a travel of 0.5 m and a remainder of
	// 1.5 m.
	btVector3 travel = arrival.push + course.motion * arrival.share;
	if (p_options.keeps_course) {
		constexpr double PRECISION = 0.001;
		// A motion of almost no length has no direction to normalize. With zero instead, the
		// straight part is zero too, so a small push on a standing body is dropped whole.
		const btVector3 direction = course.motion.fuzzyZero() ? btVector3(0, 0, 0) : course.motion.normalized();
		const btVector3 straight = direction * direction.dot(travel);
		// Only a small departure from the course is dropped. With a margin of 0.08 the limit is
		// 0.081 units: 0.05 aside is forgotten, 0.2 aside is kept.
		if ((travel - straight).length() < (p_options.margin + PRECISION) * D::METRES) {
			travel = straight;
		}
	}
	result.travel = from_metres<D>(travel);
	// The push isn't counted here, so travel and remainder needn't add up to the motion asked for.
	result.remainder = from_metres<D>(course.motion * (1 - arrival.share));
	for (const Arrival::Hit &from : arrival.hits) {
		const Collider &other = *from.found.collider;
		Hit<D> &hit = result.hits[result.hit_count++];
		hit.position = from_metres<D>(from.found.gap.point);
		hit.normal = from_direction<D>(from.found.gap.normal);
		hit.collider_velocity = from_metres<D>(other.get_velocity_at(from.found.gap.point));
		hit.depth = float(from.depth / D::METRES);
		hit.collider = other.get_node_id();
		hit.collider_rid = other.get_rid();
		hit.collider_shape = from.found.shape;
		hit.own_shape = from.own_shape;
	}
	return result;
}

template <class D>
Ref<typename D::KinematicCollision> PhysicsBody<D>::move_until_hit(
		const Vector &p_motion, bool p_test_only, const MotionOptions &p_options) {
	ERR_FAIL_COND_V(!this->is_inside_tree(), Ref<KinematicCollision>());
	const Motion<D> motion = try_motion(this->get_global_transform(), p_motion, p_options);
	if (!p_test_only) {
		// Only the position changes. It happens before the hits are looked at, so the node has
		// moved even when null is returned.
		this->set_global_position(this->get_global_position() + motion.travel);
	}
	if (motion.hit_count == 0) {
		return Ref<KinematicCollision>();
	}
	Ref<KinematicCollision> collision;
	collision.instantiate();
	collision->set_motion(motion);
	return collision;
}

template <class D>
bool PhysicsBody<D>::would_hit(const Transform &p_from, const Vector &p_motion,
		const Ref<KinematicCollision> &p_collision, const MotionOptions &p_options) const {
	ERR_FAIL_COND_V(!this->is_inside_tree(), false);
	const Motion<D> motion = try_motion(p_from, p_motion, p_options);
	// Filled in without a hit as well, so nothing of an earlier test stays in it.
	if (p_collision.is_valid()) {
		p_collision->set_motion(motion);
	}
	return motion.hit_count > 0;
}

template <class D>
TypedArray<typename D::PhysicsBody> PhysicsBody<D>::get_collision_exceptions() {
	TypedArray<typename D::PhysicsBody> bodies;
	for (const RID &rid : this->get_collider().get_exceptions()) {
		// An exception whose collider is gone is passed over, but stays in the collider's list.
		if (const Collider *other = Collider::find(rid)) {
			bodies.push_back(other->get_node());
		}
	}
	return bodies;
}

template <class D>
void PhysicsBody<D>::add_collision_exception_with(Node *p_body) {
	ERR_FAIL_NULL(p_body);
	const typename D::PhysicsBody *body = Object::cast_to<typename D::PhysicsBody>(p_body);
	ERR_FAIL_NULL_MSG(body, "Collision exceptions only work between two physics bodies.");
	this->get_collider().add_exception(body->get_rid());
}

template <class D>
void PhysicsBody<D>::remove_collision_exception_with(Node *p_body) {
	ERR_FAIL_NULL(p_body);
	const typename D::PhysicsBody *body = Object::cast_to<typename D::PhysicsBody>(p_body);
	ERR_FAIL_NULL_MSG(body, "Collision exceptions only work between two physics bodies.");
	this->get_collider().remove_exception(body->get_rid());
}

template <class D>
template <class T>
void PhysicsBody<D>::bind() {
	Binder<T> bind;
	bind.method(D_METHOD("get_collision_exceptions"), &T::get_collision_exceptions);
	bind.method(D_METHOD("add_collision_exception_with", "body"), &T::add_collision_exception_with);
	bind.method(D_METHOD("remove_collision_exception_with", "body"), &T::remove_collision_exception_with);
}

// The members are defined in this file, so other files can only link to them through these two.
// The bind template isn't covered by this and is instantiated by the calls below.
template class PhysicsBody<In2D>;
template class PhysicsBody<In3D>;

} // namespace physics

void PhysicsBody2D::_bind_methods() {
	bind<PhysicsBody2D>();
	// The defaults belong to the last arguments, so only the motion has to be given. The margin is
	// in the node's own units, hence the different numbers for 2D and 3D.
	ClassDB::bind_method(D_METHOD("move_and_collide", "motion", "test_only", "safe_margin", "recovery_as_collision"),
			&PhysicsBody2D::move_and_collide, false, 0.08, false);
	ClassDB::bind_method(D_METHOD("test_move", "from", "motion", "collision", "safe_margin", "recovery_as_collision"),
			&PhysicsBody2D::test_move, Variant(), 0.08, false);
}

void PhysicsBody3D::_bind_methods() {
	bind<PhysicsBody3D>();
	ClassDB::bind_method(D_METHOD("move_and_collide", "motion", "test_only", "safe_margin", "recovery_as_collision",
								 "max_collisions"),
			&PhysicsBody3D::move_and_collide, false, 0.001, false, 1);
	ClassDB::bind_method(D_METHOD("test_move", "from", "motion", "collision", "safe_margin", "recovery_as_collision",
								 "max_collisions"),
			&PhysicsBody3D::test_move, Variant(), 0.001, false, 1);
}

} // namespace godot
