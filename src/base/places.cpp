#include "places.hpp"

#include "values.hpp"

#include "nodes.hpp"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace godot;

namespace {

// What is in 2D has no z.
struct Place {
	bool is_2d = false;
	Vector3 at;

	Place() = default;
	explicit Place(const Vector2 &p_at) : is_2d(true), at(p_at.x, p_at.y, 0) {}
	explicit Place(const Vector3 &p_at) : at(p_at) {}

	Vector2 flat() const { return Vector2(at.x, at.y); }
};

Place place_of(const Object *node) {
	if (const Node3D *in_3d = Object::cast_to<Node3D>(node)) {
		return Place(in_3d->get_global_position());
	}
	if (const Node2D *in_2d = Object::cast_to<Node2D>(node)) {
		return Place(in_2d->get_global_position());
	}
	const Control *control = Object::cast_to<Control>(node);
	return control ? Place(control->get_global_position()) : Place();
}

} // namespace

bool godot::is_2d(const Object *node) {
	return Object::cast_to<Node2D>(node) || Object::cast_to<Control>(node);
}

bool godot::has_a_place(const Object *node) {
	return is_2d(node) || Object::cast_to<Node3D>(node);
}

Variant godot::position_of(const Object *node) {
	const Place place = place_of(node);
	return place.is_2d ? Variant(place.flat()) : Variant(place.at);
}

void godot::set_position_of(Object *node, const Variant &place) {
	if (Node3D *in_3d = Object::cast_to<Node3D>(node)) {
		in_3d->set_global_position(as_vector3(place));
	} else if (Node2D *in_2d = Object::cast_to<Node2D>(node)) {
		in_2d->set_global_position(as_vector2(place));
	} else if (Control *control = Object::cast_to<Control>(node)) {
		control->set_global_position(as_vector2(place));
	}
}

double godot::distance_between(const Object *a, const Object *b) {
	const Place from = place_of(a);
	const Place to = place_of(b);
	return from.is_2d || to.is_2d ? from.flat().distance_to(to.flat()) : from.at.distance_to(to.at);
}

Vector2 godot::as_vector2(const Variant &value) {
	switch (value.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I:
			return value;
		case Variant::VECTOR3:
		case Variant::VECTOR3I: {
			const Vector3 in_3d = value;
			return Vector2(in_3d.x, in_3d.y);
		}
		case Variant::OBJECT: {
			const Node *node = as_node(value);
			return node ? place_of(node).flat() : Vector2();
		}
		default:
			return Vector2();
	}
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
			return node ? place_of(node).at : Vector3();
		}
		default:
			return Vector3();
	}
}
