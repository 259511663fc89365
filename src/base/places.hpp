#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// Where things are, the same for 2D nodes, controls and 3D nodes. A null node counts as one without a place.

bool is_2d(const Object *node);
bool has_a_place(const Object *node);

// A Vector2 or a Vector3, as the node is; zero in 3D for one that has no place.
Variant position_of(const Object *node);
void set_position_of(Object *node, const Variant &place);
double distance_between(const Object *a, const Object *b);

// Vectors of any kind, and nodes by their position. Anything else is zero.
Vector2 as_vector2(const Variant &value);
Vector3 as_vector3(const Variant &value);

// Of length 1, or zero for what points nowhere.
template <typename Vector>
Vector unit_along(const Vector &vector) {
	return vector.is_finite() ? vector.normalized() : Vector();
}

} // namespace godot
