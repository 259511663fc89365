/*
 * Answers questions about maps and regions, which callers name by RID. Points go through
 * D::to_ground() into the map's space, and answers come back through D::from_ground(), so one
 * template serves 2D and 3D. Questions about the ground of a map pass find_ready(), which refuses
 * a map that was never made; the others look up the map or region directly. The servers keep no
 * navigation data of their own.
 */
#include "server.hpp"

#include <core/bind.hpp>
#include <navigation/map.hpp>

#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>

namespace godot {
namespace navigation {

// Null, and an error, while there is nothing to ask.
static const Map *find_ready(const RID &p_rid) {
	const Map *map = Map::find(p_rid);
	ERR_FAIL_NULL_V(map, nullptr);
	// At iteration 0 the map has not been made yet, so an answer would say nothing about the
	// ground. The caller gets null and must return its own empty value.
	ERR_FAIL_COND_V_MSG(map->get_iteration() == 0, nullptr,
			"NavigationServer navigation map query failed because it was made before first map synchronization.");
	return map;
}

template <class D>
typename D::Points Server<D>::map_get_path(const RID &p_map, const typename D::Vector &p_origin,
		const typename D::Vector &p_destination, bool p_optimize, uint32_t p_navigation_layers) {
	typename D::Points path;
	// After a failed lookup the path stays empty, just as it does when there is no ground.
	if (const Map *map = find_ready(p_map)) {
		for (const Vector3 &point :
				map->get_path(D::to_ground(p_origin), D::to_ground(p_destination), p_optimize, p_navigation_layers)) {
			path.push_back(D::from_ground(point));
		}
	}
	return path;
}

template <class D>
typename D::Vector Server<D>::map_get_closest_point(const RID &p_map, const typename D::Vector &p_to_point) const {
	const Map *map = find_ready(p_map);
	// A failed lookup gives the zero vector, which a caller cannot tell from a real point at the
	// origin.
	return map ? D::from_ground(map->get_closest_point(D::to_ground(p_to_point))) : typename D::Vector();
}

template <class D>
RID Server<D>::map_get_closest_point_owner(const RID &p_map, const typename D::Vector &p_to_point) const {
	const Map *map = find_ready(p_map);
	return map ? map->get_closest_region(D::to_ground(p_to_point)) : RID();
}

template <class D>
uint32_t Server<D>::map_get_iteration_id(const RID &p_map) const {
	// Does not use find_ready(), because 0 is a proper answer here: scripts can wait for it to
	// change before they ask for a path.
	const Map *map = Map::find(p_map);
	ERR_FAIL_NULL_V(map, 0);
	return map->get_iteration();
}

template <class D>
TypedArray<RID> Server<D>::map_get_regions(const RID &p_map) const {
	TypedArray<RID> regions;
	const Map *map = Map::find(p_map);
	ERR_FAIL_NULL_V(map, regions);
	// The listing is as of the last frame, so a region just added to the map may not be in it yet.
	// The RIDs come out in ascending order, as the std::map keeps them sorted.
	for (const auto &[region, listing] : map->get_listed()) {
		regions.push_back(region);
	}
	return regions;
}

template <class D>
uint32_t Server<D>::region_get_iteration_id(const RID &p_region) const {
	const Listing *region = Map::find_region(p_region);
	// 0 can mean two things: no map lists the region, or its ground was not made yet.
	return region ? region->iteration : 0;
}

template <class D>
bool Server<D>::region_get_enabled(const RID &p_region) const {
	// The pointer turns into true when some map lists the region. Asking about one that is not
	// listed also reports an error.
	return Map::find_region(p_region);
}

template <class D>
uint64_t Server<D>::region_get_owner_id(const RID &p_region) const {
	const Listing *region = Map::find_region(p_region);
	return region ? region->node : 0;
}

template <class D>
typename D::Bounds Server<D>::region_get_bounds(const RID &p_region) const {
	const Listing *region = Map::find_region(p_region);
	// Until the first making there are no polygons to measure, so the bounds stay empty.
	return region && region->iteration != 0 ? D::from_ground(region->get_bounds()) : typename D::Bounds();
}

template <class D>
typename D::Vector Server<D>::region_get_closest_point(
		const RID &p_region, const typename D::Vector &p_to_point) const {
	const Listing *region = Map::find_region(p_region);
	return region ? D::from_ground(region->get_closest_point(D::to_ground(p_to_point))) : typename D::Vector();
}

// T is the concrete server class, so that the methods are bound under the name scripts use.
template <class D>
template <class T>
void Server<D>::bind() {
	Binder<T> bind;
	// The default for the layers is written here as well as in the header, since scripts do not
	// see C++ default arguments. Keep the two equal.
	bind.method(D_METHOD("map_get_path", "map", "origin", "destination", "optimize", "navigation_layers"),
			&T::map_get_path, DEFVAL(1));
	bind.method(D_METHOD("map_get_closest_point", "map", "to_point"), &T::map_get_closest_point);
	bind.method(D_METHOD("map_get_closest_point_owner", "map", "to_point"), &T::map_get_closest_point_owner);
	bind.method(D_METHOD("map_get_iteration_id", "map"), &T::map_get_iteration_id);
	bind.method(D_METHOD("map_get_regions", "map"), &T::map_get_regions);
	bind.method(D_METHOD("region_get_iteration_id", "region"), &T::region_get_iteration_id);
	bind.method(D_METHOD("region_get_enabled", "region"), &T::region_get_enabled);
	bind.method(D_METHOD("region_get_owner_id", "region"), &T::region_get_owner_id);
	bind.method(D_METHOD("region_get_bounds", "region"), &T::region_get_bounds);
	bind.method(D_METHOD("region_get_closest_point", "region", "to_point"), &T::region_get_closest_point);
}

// Instantiates both servers here, where the bodies of the template are.
template class Server<In2D>;
template class Server<In3D>;

} // namespace navigation

NavigationServer2D *NavigationServer2D::singleton = nullptr;

NavigationServer2D::NavigationServer2D() {
	// The last one constructed is the one that get_singleton() callers rely on, so there should be
	// only one at a time.
	singleton = this;
}

NavigationServer2D::~NavigationServer2D() {
	singleton = nullptr;
}

void NavigationServer2D::_bind_methods() {
	bind<NavigationServer2D>();
}

NavigationServer3D *NavigationServer3D::singleton = nullptr;

NavigationServer3D::NavigationServer3D() {
	singleton = this;
}

NavigationServer3D::~NavigationServer3D() {
	singleton = nullptr;
}

void NavigationServer3D::_bind_methods() {
	bind<NavigationServer3D>();
}

} // namespace godot
