#pragma once

#include "body.hpp"

#include <cmath>

namespace godot {

// A character that stands on a floor would step off its edge on the way to a place. A slope that it can walk, up or
// down, is no edge, and neither is a step down.
bool is_at_ledge(Node *body, const Variant &on_the_way_to);
// There is a wall between a character and a place. Others who walk are none.
bool is_at_wall(Node *body, const Variant &on_the_way_to);

// Whether a surface is ground to a character. One that floats has none.
template <typename Body>
bool is_floor_to(const Body &body, const VectorOf<Body> &normal) {
	return body.get_motion_mode() == Body::MOTION_MODE_GROUNDED &&
			normal.dot(body.get_up_direction()) >= std::cos(body.get_floor_max_angle());
}

// What a character would meet first on a straight way. Null when it is free.
template <typename Body>
auto met_ahead(Body &body, const VectorOf<Body> &way) {
	// Of a floor and a wall the engine may name the floor, so this looks from a little above it.
	const bool has_floors = body.get_motion_mode() == Body::MOTION_MODE_GROUNDED;
	const VectorOf<Body> raised = has_floors ? body.get_up_direction() * a_little<Body> : VectorOf<Body>();
	return met_from(body, body.get_global_transform().translated(raised), way);
}

} // namespace godot
