#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

// A collision shape or polygon, and a body or an area, in 2D or 3D.
bool is_collision_shape(const Object *node);
bool is_collision_object(const Object *node);

// The node if it is a shape, then every shape under it, also those of other bodies in there.
TypedArray<Node> all_shapes_in(Node *node);
// The same, and whatever else others can stand on: tile layers, grid maps and CSG.
TypedArray<Node> ground_in(Node *node);

} // namespace godot
