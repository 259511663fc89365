/*
 * Tells how far a body has to walk to a place, counting only the directions in which it walks.
 */
#include "walking.hpp"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;

double godot::distance_to_walk(const Node *body, const Variant &place, bool falls) {
	if (is_2d(body)) {
		const Vector2 way = as_vector2(place) - as_vector2(position_of(body));
		return walked(way, falls && Object::cast_to<CharacterBody2D>(body)).length();
	}
	return walked(as_vector3(place) - as_vector3(position_of(body)), false).length();
}
