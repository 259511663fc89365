/*
 * A 2D node with a list of points and one colour, opaque white at first.
 */
#pragma once

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class Polygon2D : public Node2D {
	GDCLASS(Polygon2D, Node2D)

	PackedVector2Array polygon;
	Color color = Color(1, 1, 1, 1);

protected:
	static void _bind_methods();
};

} // namespace godot
