#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Where things are, the same for 2D nodes, controls and 3D nodes. A null node counts as one without a place.

// For who has several questions about one node.
struct Place {
	enum Kind { NOWHERE, IN_2D, ON_SCREEN, IN_3D };
	Kind kind = NOWHERE;
	// What is in 2D or on the screen has no z.
	Vector3 at;

	static Place of(const Object *node);
	bool is_flat() const { return kind == IN_2D || kind == ON_SCREEN; }
	Vector2 flat() const { return Vector2(at.x, at.y); }
	double distance_to(const Place &p_other) const {
		return is_flat() || p_other.is_flat() ? flat().distance_to(p_other.flat()) : at.distance_to(p_other.at);
	}
};

bool is_2d(const Object *node);
bool has_a_place(const Object *node);
// Whether it has one that can be asked for.
bool is_in_the_world(const Node *node);

// A Vector2 or a Vector3, as the node is; zero in 3D for one that has no place.
Variant position_of(const Object *node);
void set_position_of(Object *node, const Variant &place);
double distance_between(const Object *a, const Object *b);

// Whether that is a place: a vector, or a node that has one and is in the scene. A variable may hold one that has gone.
bool says_where(const Variant &value);
// The same place as the node's world has it, and nil for none.
Variant place_in_world_of(const Object *node, const Variant &value);

// Vectors of any kind, and nodes by their position. Anything else is zero.
Vector2 as_vector2(const Variant &value);
Vector3 as_vector3(const Variant &value);
// As the node takes it.
Variant as_vector_for(const Object *node, const Variant &value);

// Of length 1, or zero for what points nowhere.
template <typename Vector>
Vector unit_along(const Vector &vector) {
	return vector.is_finite() ? vector.normalized() : Vector();
}

} // namespace godot
