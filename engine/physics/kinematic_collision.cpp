/*
 * Gives scripts the outcome of a motion that was stored beforehand by set_motion. The readers for
 * 2D and 3D go through one checked lookup of a hit; in 2D it is fixed to the first hit, in 3D the
 * caller picks the index. Both classes share the binding of what concerns the motion as a whole
 * and add their own readers of hits.
 */
#include <physics/kinematic_collision.hpp>

#include <core/bind.hpp>

#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>

namespace godot {
namespace physics {

template <class D>
const Hit<D> &KinematicCollision<D>::get_hit(int32_t p_index) const {
	// One that met nothing is all zeroes.
	static const Hit<D> nothing;
	// The limit is the size of the array, not hit_count: in 3D, index 4 passes even after two hits
	// and reads that slot as it stands, while 6 reports an error and gives `nothing`. That one is
	// static, since a reference to it is returned.
	ERR_FAIL_INDEX_V(p_index, Motion<D>::MOST_HITS, nothing);
	return motion.hits[p_index];
}

// T is the class that gets registered, so the methods shared through the template are bound under
// its name.
template <class D>
template <class T>
void KinematicCollision<D>::bind() {
	Binder<T> bind;
	bind.method(D_METHOD("get_travel"), &T::get_travel);
	bind.method(D_METHOD("get_remainder"), &T::get_remainder);
	bind.method(D_METHOD("get_depth"), &T::get_depth);
}

// These supply get_hit to other sources, as the header only declares it. They don't cover `bind`,
// a template of its own, which is instantiated by its uses in the two _bind_methods below.
template class KinematicCollision<In2D>;
template class KinematicCollision<In3D>;

} // namespace physics

Vector2 KinematicCollision2D::get_position() const {
	return get_hit(0).position;
}

Vector2 KinematicCollision2D::get_normal() const {
	return get_hit(0).normal;
}

Vector2 KinematicCollision2D::get_collider_velocity() const {
	return get_hit(0).collider_velocity;
}

Object *KinematicCollision2D::get_collider() const {
	// Looked up by id at each call, so a collider freed since the motion gives null and not a
	// dangling pointer. The RID and the velocity are read from the stored hit and don't depend on
	// it.
	return ObjectDB::get_instance(get_hit(0).collider);
}

RID KinematicCollision2D::get_collider_rid() const {
	return get_hit(0).collider_rid;
}

int32_t KinematicCollision2D::get_collider_shape_index() const {
	return get_hit(0).collider_shape;
}

void KinematicCollision2D::_bind_methods() {
	bind<KinematicCollision2D>();
	ClassDB::bind_method(D_METHOD("get_position"), &KinematicCollision2D::get_position);
	ClassDB::bind_method(D_METHOD("get_normal"), &KinematicCollision2D::get_normal);
	ClassDB::bind_method(D_METHOD("get_collider"), &KinematicCollision2D::get_collider);
	ClassDB::bind_method(D_METHOD("get_collider_rid"), &KinematicCollision2D::get_collider_rid);
	ClassDB::bind_method(D_METHOD("get_collider_shape_index"), &KinematicCollision2D::get_collider_shape_index);
	ClassDB::bind_method(D_METHOD("get_collider_velocity"), &KinematicCollision2D::get_collider_velocity);
}

Vector3 KinematicCollision3D::get_position(int32_t p_collision_index) const {
	return get_hit(p_collision_index).position;
}

Vector3 KinematicCollision3D::get_normal(int32_t p_collision_index) const {
	return get_hit(p_collision_index).normal;
}

Vector3 KinematicCollision3D::get_collider_velocity(int32_t p_collision_index) const {
	return get_hit(p_collision_index).collider_velocity;
}

Object *KinematicCollision3D::get_collider(int32_t p_collision_index) const {
	return ObjectDB::get_instance(get_hit(p_collision_index).collider);
}

RID KinematicCollision3D::get_collider_rid(int32_t p_collision_index) const {
	return get_hit(p_collision_index).collider_rid;
}

int32_t KinematicCollision3D::get_collider_shape_index(int32_t p_collision_index) const {
	return get_hit(p_collision_index).collider_shape;
}

void KinematicCollision3D::_bind_methods() {
	bind<KinematicCollision3D>();
	ClassDB::bind_method(D_METHOD("get_collision_count"), &KinematicCollision3D::get_collision_count);
	// The trailing 0 is the default of the index, so a script that calls get_position() without
	// one gets the first hit, the one that barred the way.
	ClassDB::bind_method(D_METHOD("get_position", "collision_index"), &KinematicCollision3D::get_position, 0);
	ClassDB::bind_method(D_METHOD("get_normal", "collision_index"), &KinematicCollision3D::get_normal, 0);
	ClassDB::bind_method(D_METHOD("get_collider", "collision_index"), &KinematicCollision3D::get_collider, 0);
	ClassDB::bind_method(D_METHOD("get_collider_rid", "collision_index"), &KinematicCollision3D::get_collider_rid, 0);
	ClassDB::bind_method(D_METHOD("get_collider_shape_index", "collision_index"),
			&KinematicCollision3D::get_collider_shape_index, 0);
	ClassDB::bind_method(
			D_METHOD("get_collider_velocity", "collision_index"), &KinematicCollision3D::get_collider_velocity, 0);
}

} // namespace godot
