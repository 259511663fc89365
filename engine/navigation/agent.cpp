/*
 * Leads a parent node along a path from the navigation server and enters the agent among movers
 * that steer round each other. Setters for target and layers just empty the path; the queries for
 * next point, end, finish and reach first run update_path, which asks the server again when
 * needed, moves along the points and sends the signals. The map drives avoidance instead: while
 * listed there, the agent gives its place and wish through note_place and passes the answer on
 * through tell_velocity. Both halves share has_target, without which the wish is to stand.
 */
#include "agent.hpp"

#include <core/bind.hpp>
#include <navigation/region.hpp>

#include <godot_cpp/classes/navigation_agent2d.hpp>
#include <godot_cpp/classes/navigation_agent3d.hpp>
#include <godot_cpp/classes/navigation_server2d.hpp>
#include <godot_cpp/classes/navigation_server3d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

#include <algorithm>

namespace godot {
namespace navigation {

// Null when the parent is of another type or outside the tree, which every caller here checks.
template <class D>
typename D::Node *Agent<D>::get_body() const {
	typename D::Node *body = Object::cast_to<typename D::Node>(get_parent());
	return body && body->is_inside_tree() ? body : nullptr;
}

template <class D>
RID Agent<D>::get_navigation_map() const {
	const typename D::Node *body = get_body();
	return body ? map_of(body)->get_rid() : RID();
}

// Lowers a copy, so path keeps the points as the server gave them. A point at height 2 with an
// offset of 0.5 comes out at 1.5. The index has to lie within the path.
template <class D>
typename Agent<D>::Vector Agent<D>::get_path_point(int32_t p_index) const {
	Vector point = path[p_index];
	point.y -= path_height_offset;
	return point;
}

template <class D>
bool Agent<D>::ends_at_target() const {
	// The empty path is ruled out first, as its last index would be -1.
	return !path.is_empty() &&
			get_path_point(int32_t(path.size()) - 1).distance_to(target_position) <= target_desired_distance;
}

// Whether it was pushed too far from the way that it is on.
template <class D>
bool Agent<D>::is_lost(const Vector &p_from) const {
	// No stretch leads up to the first point, so there is none to stray from.
	if (next == 0) {
		return false;
	}
	const Vector start = get_path_point(next - 1);
	const Vector along = get_path_point(next) - start;
	// How far along the stretch the nearest point lies; the divisor stays above 0 even for two
	// equal points. From (0, 0) to (10, 0), an agent at (4, 3) gets 40 / 100 = 0.4 and is 3 away:
	// not lost while path_max_distance is 5.
	const real_t share = along.dot(p_from - start) / std::max(along.length_squared(), real_t(CMP_EPSILON));
	return p_from.distance_to(start + along * CLAMP(share, real_t(0), real_t(1))) >= path_max_distance;
}

template <class D>
void Agent<D>::update_path() {
	const typename D::Node *body = get_body();
	if (!body || !has_target) {
		return;
	}
	const Vector here = body->get_global_position();
	const Map *map = map_of(body);
	// is_lost reads points of the path, so it has to come after the check for an empty one.
	if (map->get_iteration() != map_iteration || path.is_empty() || is_lost(here)) {
		map_iteration = map->get_iteration();
		path = D::Server::get_singleton()->map_get_path(map->get_rid(), here, target_position, true, navigation_layers);
		next = 0;
		last_point_reached = false;
		finished = false;
		emit_signal(SNAME("path_changed"));
	}
	// The server may find nothing, and a listener to path_changed may set a new target, which
	// empties the path as well.
	if (path.is_empty() || finished) {
		return;
	}
	const bool arrived = here.distance_to(target_position) < target_desired_distance;
	// Several close points can be passed in one call. At the last one next stays a valid index:
	// with three points it goes 0, 1, 2, and then just last_point_reached changes.
	while (!last_point_reached && here.distance_to(get_path_point(next)) < path_desired_distance) {
		last_point_reached = next == int32_t(path.size()) - 1;
		next += !last_point_reached;
	}
	// At the end of a path that leads to the target, the body still has to come within
	// target_desired_distance. A path that ends short is finished there, without target_reached.
	if (arrived || (last_point_reached && !ends_at_target())) {
		// Both are set before the signals, so that a target set by a listener is kept.
		finished = true;
		has_target = false;
		if (arrived) {
			emit_signal(SNAME("target_reached"));
		}
		emit_signal(SNAME("navigation_finished"));
	}
}

// The empty path is what makes the next update_path ask the server. Nothing is searched here, so
// several changes in a row cost one search.
template <class D>
void Agent<D>::look_again() {
	path.clear();
	next = 0;
	finished = false;
	last_point_reached = false;
}

// The same position again starts over too, and sets an agent going that had finished.
template <class D>
void Agent<D>::set_target_position(const Vector &p_position) {
	target_position = p_position;
	has_target = true;
	look_again();
}

template <class D>
void Agent<D>::set_navigation_layers(uint32_t p_navigation_layers) {
	if (navigation_layers != p_navigation_layers) {
		navigation_layers = p_navigation_layers;
		look_again();
	}
}

// Without a path the answer is the body's own place, so whoever steers towards it stays put.
template <class D>
typename Agent<D>::Vector Agent<D>::get_next_path_position() {
	update_path();
	const typename D::Node *body = get_body();
	ERR_FAIL_NULL_V_MSG(body, Vector(), "The agent has no parent.");
	return path.is_empty() ? body->get_global_position() : get_path_point(next);
}

template <class D>
bool Agent<D>::is_navigation_finished() {
	update_path();
	return finished;
}

template <class D>
bool Agent<D>::is_target_reachable() {
	update_path();
	return ends_at_target();
}

template <class D>
typename D::Vector Agent<D>::get_final_position() {
	update_path();
	return path.is_empty() ? Vector() : get_path_point(int32_t(path.size()) - 1);
}

// Past others.

template <class D>
Agent<D>::Agent() {
	// Mover gives the three fields below no value of its own, so they have to be set here.
	const bool flat = D::DIMENSIONS == 2;
	radius = flat ? 10.0f : 0.5f;
	neighbor_distance = flat ? 500.0f : 50.0f;
	max_speed = flat ? 100.0f : 10.0f;
}

template <class D>
void Agent<D>::notified(int p_what) {
	if (p_what == NOTIFICATION_ENTER_TREE) {
		join_or_leave();
	} else if (p_what == NOTIFICATION_EXIT_TREE && avoidance_map) {
		// join_or_leave would not do: during this notification the node still counts as inside the
		// tree, so the map would still be wanted.
		avoidance_map->remove(this);
		avoidance_map = nullptr;
	}
}

// avoidance_map is set just while the agent is on that map's list. This keeps it from being listed
// twice, and Map::remove from being asked for a mover that it doesn't hold.
template <class D>
void Agent<D>::join_or_leave() {
	const typename D::Node *body = get_body();
	Map *wanted = body && is_inside_tree() && avoidance_enabled ? map_of(body) : nullptr;
	if (avoidance_map == wanted) {
		return;
	}
	if (avoidance_map) {
		avoidance_map->remove(this);
	}
	avoidance_map = wanted;
	if (avoidance_map) {
		avoidance_map->add(this);
	}
}

template <class D>
void Agent<D>::set_avoidance_enabled(bool p_enabled) {
	avoidance_enabled = p_enabled;
	join_or_leave();
}

// An agent that is paused or has no body sits this frame out, and the others don't give way to it.
// In 2D a body at (3, 4) is at (3, 0, 4) on the ground, which gives place (3, 4) and floor 0.
template <class D>
bool Agent<D>::note_place() {
	const typename D::Node *body = get_body();
	if (!body || !can_process()) {
		return false;
	}
	const Vector3 on_ground = D::to_ground(body->get_global_position());
	place = Vector2(on_ground.x, on_ground.z);
	floor = on_ground.y;
	const Vector3 wished = has_target ? D::to_ground(wished_velocity) : Vector3();
	wish = Vector2(wished.x, wished.z);
	return true;
}

// Avoidance works on the flat, so the wished rise is put back in. In 3D a wish of (1, 2, 3)
// answered with (0.5, 2.5) is sent as (0.5, 2, 2.5); in 2D from_ground drops the rise.
template <class D>
void Agent<D>::tell_velocity() {
	// Up and down is the body's own affair.
	const real_t rising = has_target ? D::to_ground(wished_velocity).y : 0;
	emit_signal(SNAME("velocity_computed"), D::from_ground(Vector3(velocity.x, rising, velocity.y)));
}

template <class D>
template <class T>
void Agent<D>::bind() {
	Binder<T> bind;
	bind.property("target_position", &T::set_target_position, &T::get_target_position);
	bind.field("path_desired_distance", &T::path_desired_distance);
	bind.field("target_desired_distance", &T::target_desired_distance);
	bind.field("path_max_distance", &T::path_max_distance);
	bind.property("navigation_layers", &T::set_navigation_layers, &T::get_navigation_layers,
			PROPERTY_HINT_LAYERS_3D_NAVIGATION);
	bind.method(D_METHOD("get_navigation_map"), &T::get_navigation_map);
	bind.method(D_METHOD("get_next_path_position"), &T::get_next_path_position);
	bind.method(D_METHOD("is_navigation_finished"), &T::is_navigation_finished);
	bind.method(D_METHOD("is_target_reachable"), &T::is_target_reachable);
	bind.method(D_METHOD("get_final_position"), &T::get_final_position);
	bind.method(D_METHOD("get_current_navigation_path"), &T::get_current_navigation_path);
	bind.method(D_METHOD("get_current_navigation_path_index"), &T::get_current_navigation_path_index);

	bind.property("avoidance_enabled", &T::set_avoidance_enabled, &T::get_avoidance_enabled);
	bind.property("velocity", &T::set_velocity, &T::get_velocity);
	bind.field("radius", &T::radius);
	bind.field("neighbor_distance", &T::neighbor_distance);
	bind.field("max_neighbors", &T::max_neighbors);
	bind.field("time_horizon_agents", &T::time_horizon);
	bind.field("max_speed", &T::max_speed);

	bind.signal("velocity_computed", PropertyInfo(variant_type_of<Vector>(), "safe_velocity"));
	bind.signal("path_changed");
	bind.signal("target_reached");
	bind.signal("navigation_finished");
}

// The bodies of the template are in this source, so others can link to these two dimensions and no
// further one.
template class Agent<In2D>;
template class Agent<In3D>;

} // namespace navigation

void NavigationAgent2D::_bind_methods() {
	bind<NavigationAgent2D>();
}

void NavigationAgent3D::_bind_methods() {
	bind<NavigationAgent3D>();
	Binder<NavigationAgent3D>().field("path_height_offset", &NavigationAgent3D::path_height_offset);
}

} // namespace godot
