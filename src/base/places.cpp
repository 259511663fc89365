/*
 * Reads and sets positions in one way for 2D nodes, controls and 3D nodes, and turns loose values
 * into vectors. Place::of does the reading for nodes, and as_vector3 the conversion for values,
 * asking Place::of when the value is a node. The 2D forms are made from the 3D ones by dropping z,
 * so a new kind of value needs adding in as_vector3 alone.
 */
#include "places.hpp"

#include "values.hpp"

#include "nodes.hpp"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

static Place flat_place(Place::Kind kind, const Vector2 &at) {
	return { kind, Vector3(at.x, at.y, 0) };
}

Place Place::of(const Object *node) {
	if (const Node2D *in_2d = as_class<Node2D>(node)) {
		return flat_place(Place::IN_2D, in_2d->get_global_position());
	}
	if (const Node3D *in_3d = as_class<Node3D>(node)) {
		return { Place::IN_3D, in_3d->get_global_position() };
	}
	const Control *control = as_class<Control>(node);
	return control ? flat_place(Place::ON_SCREEN, control->get_global_position()) : Place();
}

bool godot::is_2d(const Object *node) {
	return as_class<Node2D>(node) || as_class<Control>(node);
}

bool godot::has_a_place(const Object *node) {
	return is_2d(node) || as_class<Node3D>(node);
}

bool godot::is_in_the_world(const Node *node) {
	return has_a_place(node) && node->is_inside_tree();
}

Variant godot::position_of(const Object *node) {
	const Place place = Place::of(node);
	return place.is_flat() ? Variant(place.flat()) : Variant(place.at);
}

// A node of none of the three kinds is left as it is. The value is converted to what the node
// takes, so a Vector2 puts a 3D node at z 0.
void godot::set_position_of(Object *node, const Variant &place) {
	if (Node3D *in_3d = as_class<Node3D>(node)) {
		in_3d->set_global_position(as_vector3(place));
	} else if (Node2D *in_2d = as_class<Node2D>(node)) {
		// The physics hears of a rigid body's new place only if somebody has read the last one.
		in_2d->get_global_transform();
		in_2d->set_global_position(as_vector2(place));
	} else if (Control *control = as_class<Control>(node)) {
		control->set_global_position(as_vector2(place));
	}
}

// If either side is flat, z is left out: from a Node2D at (0, 0) to a Node3D at (3, 4, 12) it is
// 5, not 13.
double godot::distance_between(const Object *a, const Object *b) {
	return Place::of(a).distance_to(Place::of(b));
}

bool godot::says_where(const Variant &value) {
	const Node *node = as_node(value);
	return node ? is_in_the_world(node) : is_vector(value);
}

Variant godot::place_in_world_of(const Object *node, const Variant &value) {
	// Asked first because the conversion makes zero of what is no place, which couldn't be told
	// from the origin.
	return says_where(value) ? as_vector_for(node, value) : Variant();
}

Variant godot::as_vector_for(const Object *node, const Variant &value) {
	return is_2d(node) ? Variant(as_vector2(value)) : Variant(as_vector3(value));
}

Vector2 godot::as_vector2(const Variant &value) {
	const Vector3 in_3d = as_vector3(value);
	return Vector2(in_3d.x, in_3d.y);
}

Vector3 godot::as_vector3(const Variant &value) {
	switch (value.get_type()) {
		case Variant::VECTOR3:
		case Variant::VECTOR3I:
			return value;
		case Variant::VECTOR2:
		case Variant::VECTOR2I: {
			const Vector2 in_2d = value;
			return Vector3(in_2d.x, in_2d.y, 0);
		}
		case Variant::OBJECT: {
			const Node *node = as_node(value);
			return node ? Place::of(node).at : Vector3();
		}
		default:
			return Vector3();
	}
}
