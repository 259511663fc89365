/*
 * Answers what scripts ask of a physics space: what a ray, a point or a shape meets. Each question
 * object is turned into a Filter and into lengths in metres, the space searches, and what it finds
 * is described in dictionaries with lengths in the caller's units. Shape questions first build a
 * Probe, which holds the shape in the form the space works with. A question that is null gives an
 * error and an empty answer. The rest binds the questions and their answers for scripts.
 */
#include <physics/queries.hpp>

#include <core/bind.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/space.hpp>

#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/shape3d.hpp>

namespace godot {
namespace physics {

static Filter filter_of(const QueryParameters &p_parameters) {
	Filter filter;
	filter.mask = p_parameters.get_collision_mask();
	filter.bodies = p_parameters.is_collide_with_bodies_enabled();
	filter.areas = p_parameters.is_collide_with_areas_enabled();
	// Each call of get_exclude makes a new copy, so it is asked once and not in the loop.
	const TypedArray<RID> exclude = p_parameters.get_exclude();
	for (int64_t i = 0; i < exclude.size(); i++) {
		filter.exclude.push_back(exclude[i]);
	}
	return filter;
}

// Needs a Found that has a collider. Those who may have none, such as intersect_ray, check that
// first.
static Dictionary describe(const Found &p_found) {
	Dictionary description;
	description["rid"] = p_found.collider->get_rid();
	description["collider_id"] = int64_t(p_found.collider->get_node_id());
	description["collider"] = p_found.collider->get_node();
	description["shape"] = p_found.shape;
	return description;
}

static TypedArray<Dictionary> describe(const std::vector<Found> &p_found, int32_t p_max_results) {
	TypedArray<Dictionary> descriptions;
	for (const Found &found : p_found) {
		// Checked before adding, so a limit of zero or less gives an empty list. The search is
		// already over by then: of 40 found and a limit of 32, the first 32 are described, in the
		// order the space gave them.
		if (descriptions.size() >= p_max_results) {
			break;
		}
		descriptions.push_back(describe(found));
	}
	return descriptions;
}

// The shape that a question brings along.
template <class D>
struct Probe {
	// Stays null when the question has no shape. The pieces are then empty too, and that is what
	// cast_motion looks at.
	std::unique_ptr<Convex> convex;
	std::vector<Placed> pieces;

	explicit Probe(const typename D::ShapeQuery &p_parameters) {
		// The question holds any resource. One that isn't a shape of this dimension becomes null
		// here, and is reported like a missing one.
		const Ref<typename D::Shape> shape = p_parameters.get_shape();
		ERR_FAIL_COND_MSG(shape.is_null(), "A shape query needs a shape.");
		btTransform place;
		// The place goes in unset and is filled in by the constructor, so this has to come before
		// the piece is made from it.
		convex = std::make_unique<Convex>(
				shape->get_form(), to_map(p_parameters.get_transform()), D::DIMENSIONS == 2, place);
		// A shape with nothing in it leaves the pieces empty, without an error.
		if (!convex->is_nothing()) {
			pieces.emplace_back(*convex, place);
		}
	}

	// The motion of a 3D question is left out here, whereas cast_motion uses it in both
	// dimensions.
	std::vector<Found> find_touching(Space &p_space, const typename D::ShapeQuery &p_parameters) const {
		// Only a flat shape is swept along its motion.
		const btVector3 motion = D::DIMENSIONS == 2 ? to_metres(p_parameters.get_motion()) : btVector3(0, 0, 0);
		return p_space.find_touching(pieces, motion, p_parameters.get_margin() * D::METRES, filter_of(p_parameters));
	}
};

template <class D>
Dictionary SpaceState<D>::intersect_ray(const Ref<typename D::RayQuery> &p_parameters) {
	ERR_FAIL_COND_V(p_parameters.is_null(), Dictionary());
	// The first star on a Ref gives the pointer, the second the object that filter_of wants.
	const Found found = space.cast_ray(to_metres(p_parameters->get_from()), to_metres(p_parameters->get_to()),
			filter_of(**p_parameters), p_parameters->is_hit_from_inside_enabled());
	// No collider means that the ray met nothing. An empty dictionary says so, and scripts can
	// test for it.
	if (!found.collider) {
		return Dictionary();
	}
	Dictionary description = describe(found);
	description["position"] = from_metres<D>(found.gap.point);
	description["normal"] = from_direction<D>(found.gap.normal);
	return description;
}

template <class D>
TypedArray<Dictionary> SpaceState<D>::intersect_point(
		const Ref<typename D::PointQuery> &p_parameters, int32_t p_max_results) {
	ERR_FAIL_COND_V(p_parameters.is_null(), TypedArray<Dictionary>());
	// A point has no margin and no motion, so it needs no Probe.
	return describe(space.find_at(to_metres(p_parameters->get_position()), filter_of(**p_parameters)), p_max_results);
}

template <class D>
TypedArray<Dictionary> SpaceState<D>::intersect_shape(
		const Ref<typename D::ShapeQuery> &p_parameters, int32_t p_max_results) {
	ERR_FAIL_COND_V(p_parameters.is_null(), TypedArray<Dictionary>());
	const Probe<D> probe(**p_parameters);
	return describe(probe.find_touching(space, **p_parameters), p_max_results);
}

template <class D>
PackedFloat32Array SpaceState<D>::cast_motion(const Ref<typename D::ShapeQuery> &p_parameters) {
	ERR_FAIL_COND_V(p_parameters.is_null(), PackedFloat32Array());
	const Probe<D> probe(**p_parameters);
	PackedFloat32Array shares;
	// Without a usable shape the answer is empty. Otherwise it has exactly two numbers, so its
	// size tells the cases apart.
	if (probe.pieces.empty()) {
		return shares;
	}
	const std::pair<double, double> found = space.cast(probe.pieces, to_metres(p_parameters->get_motion()),
			p_parameters->get_margin() * D::METRES, filter_of(**p_parameters));
	shares.push_back(float(found.first));
	shares.push_back(float(found.second));
	return shares;
}

template <class D>
Dictionary SpaceState<D>::get_rest_info(const Ref<typename D::ShapeQuery> &p_parameters) {
	ERR_FAIL_COND_V(p_parameters.is_null(), Dictionary());
	const Probe<D> probe(**p_parameters);
	const Found *deepest = nullptr;
	// Has to stay in a variable: deepest points into it until the description is complete.
	const std::vector<Found> touching = probe.find_touching(space, **p_parameters);
	for (const Found &found : touching) {
		// The smaller the distance, the deeper the overlap. Of equals the first stays: distances
		// of 0.01, -0.02 and -0.02 give the second.
		if (!deepest || found.gap.distance < deepest->gap.distance) {
			deepest = &found;
		}
	}
	if (!deepest) {
		return Dictionary();
	}
	Dictionary description = describe(*deepest);
	// The shared description includes the node, which this answer leaves out. The id and the RID
	// remain.
	description.erase("collider");
	description["point"] = from_metres<D>(deepest->gap.point);
	description["normal"] = from_direction<D>(deepest->gap.normal);
	// Asked for at the point of contact, in metres, and so before that point is turned into the
	// caller's units.
	description["linear_velocity"] = from_metres<D>(deepest->collider->get_velocity_at(deepest->gap.point));
	return description;
}

template <class D>
template <class T>
void SpaceState<D>::bind() {
	Binder<T> bind;
	bind.method(D_METHOD("intersect_ray", "parameters"), &T::intersect_ray);
	bind.method(D_METHOD("intersect_point", "parameters", "max_results"), &T::intersect_point, 32);
	bind.method(D_METHOD("intersect_shape", "parameters", "max_results"), &T::intersect_shape, 32);
	bind.method(D_METHOD("cast_motion", "parameters"), &T::cast_motion);
	bind.method(D_METHOD("get_rest_info", "parameters"), &T::get_rest_info);
}

// What a question says.

template <class T>
void QueryParameters::bind() {
	// Called from the bind of each kind of question with the final class, so the shared properties
	// are bound for that class.
	Binder<T> bind;
	bind.property("collision_mask", &T::set_collision_mask, &T::get_collision_mask);
	bind.property("exclude", &T::set_exclude, &T::get_exclude);
	// The getter's name can't be derived from the property's, so both names are given. The other
	// properties follow the usual get and set.
	bind.property("collide_with_bodies", "set_collide_with_bodies", &T::set_collide_with_bodies,
			"is_collide_with_bodies_enabled", &T::is_collide_with_bodies_enabled);
	bind.property("collide_with_areas", "set_collide_with_areas", &T::set_collide_with_areas,
			"is_collide_with_areas_enabled", &T::is_collide_with_areas_enabled);
}

// Whether a hit from inside counts isn't among the arguments. It stays off until it is set on the
// result.
template <class D>
Ref<typename D::RayQuery> RayQuery<D>::create(
		const Vector &p_from, const Vector &p_to, uint32_t p_collision_mask, const TypedArray<RID> &p_exclude) {
	Ref<typename D::RayQuery> query;
	query.instantiate();
	query->set_from(p_from);
	query->set_to(p_to);
	query->set_collision_mask(p_collision_mask);
	query->set_exclude(p_exclude);
	return query;
}

template <class D>
template <class T>
void RayQuery<D>::bind() {
	Binder<T> bind;
	// These defaults are for scripts, those in the header for C++. They have to be changed
	// together.
	ClassDB::bind_static_method(T::get_class_static(), D_METHOD("create", "from", "to", "collision_mask", "exclude"),
			&T::create, UINT32_MAX, TypedArray<RID>());
	bind.property("from", &T::set_from, &T::get_from);
	bind.property("to", &T::set_to, &T::get_to);
	bind.property("hit_from_inside", "set_hit_from_inside", &T::set_hit_from_inside, "is_hit_from_inside_enabled",
			&T::is_hit_from_inside_enabled);
	QueryParameters::bind<T>();
}

template <class D>
template <class T>
void PointQuery<D>::bind() {
	Binder<T>().property("position", &T::set_position, &T::get_position);
	QueryParameters::bind<T>();
}

template <class D>
template <class T>
void ShapeQuery<D>::bind() {
	Binder<T> bind;
	bind.property("margin", &T::set_margin, &T::get_margin);
	bind.property("motion", &T::set_motion, &T::get_motion);
	bind.property("shape", &T::set_shape, &T::get_shape);
	bind.property("transform", &T::set_transform, &T::get_transform);
	QueryParameters::bind<T>();
}

// Point and shape questions are missing here because, apart from their bind templates, their
// members are all defined in the header.
template class SpaceState<In2D>;
template class SpaceState<In3D>;
template class RayQuery<In2D>;
template class RayQuery<In3D>;

} // namespace physics

// The bind templates are defined in this file only, so the classes that use them have to be bound
// here as well.
void PhysicsDirectSpaceState2D::_bind_methods() {
	bind<PhysicsDirectSpaceState2D>();
}

void PhysicsDirectSpaceState3D::_bind_methods() {
	bind<PhysicsDirectSpaceState3D>();
}

void PhysicsRayQueryParameters2D::_bind_methods() {
	bind<PhysicsRayQueryParameters2D>();
}

void PhysicsRayQueryParameters3D::_bind_methods() {
	bind<PhysicsRayQueryParameters3D>();
}

void PhysicsPointQueryParameters2D::_bind_methods() {
	bind<PhysicsPointQueryParameters2D>();
}

void PhysicsPointQueryParameters3D::_bind_methods() {
	bind<PhysicsPointQueryParameters3D>();
}

void PhysicsShapeQueryParameters2D::_bind_methods() {
	bind<PhysicsShapeQueryParameters2D>();
}

void PhysicsShapeQueryParameters3D::_bind_methods() {
	bind<PhysicsShapeQueryParameters3D>();
}

} // namespace godot
