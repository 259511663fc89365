#pragma once

#include "toolbox/nodes/dimensions.hpp"

#include "base/values.hpp"

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

// How characters use the ground. In 3D up and down don't count; a 2D character that falls is seen from the side, and
// for it only sideways does.

// A way that is told in 3D for both worlds, and has no z in 2D.
inline Vector3 in_3d(const Vector2 &way) {
	return Vector3(way.x, way.y, 0);
}
inline Vector3 in_3d(const Vector3 &way) {
	return way;
}
// The same as the node's own world has it.
inline Vector2 in_world_of(const Node2D &, const Vector3 &way) {
	return Vector2(way.x, way.y);
}
inline Vector3 in_world_of(const Node3D &, const Vector3 &way) {
	return way;
}

// The part of a way or a velocity that is walked. The rest is gravity's.
inline Vector2 walked(const Vector2 &way, bool sideways = false) {
	return sideways ? Vector2(way.x, 0) : way;
}
inline Vector3 walked(const Vector3 &way, bool = false) {
	return Vector3(way.x, 0, way.z);
}

// The way from one place to another.
inline Vector3 way_to_walk(const Place &from, const Vector3 &to, bool sideways = false) {
	const Vector3 way = to - from.at;
	return from.is_flat() ? Vector3(way.x, sideways ? 0 : way.y, 0) : walked(way, sideways);
}

// How far somebody is, for whom it matters who is near. What is on the screen is near nobody.
inline real_t measured(const Place &from, const Place &to, bool ignore_height) {
	if (to.kind != Place::IN_2D && to.kind != Place::IN_3D) {
		return real_t(Math::INF);
	}
	const bool is_level = ignore_height && from.kind == Place::IN_3D && to.kind == Place::IN_3D;
	return real_t(is_level ? walked(to.at - from.at).length() : from.distance_to(to));
}

template <typename Body>
void set_walked_velocity(Body &body, const VectorOf<Body> &velocity, bool sideways) {
	const VectorOf<Body> own = finite_or_zero(body.get_velocity());
	body.set_velocity(own - walked(own, sideways) + finite_or_zero(velocity));
}

} // namespace godot
