/*
 * Holds the points, width and colour of a 2D line; set_points replaces the whole list at once.
 */
#pragma once

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class Line2D : public Node2D {
	GDCLASS(Line2D, Node2D)

	PackedVector2Array points;
	float width = 10.0;
	Color default_color = Color(1, 1, 1, 1);

protected:
	static void _bind_methods();

public:
	void set_points(const PackedVector2Array &p_points) { points = p_points; }
};

} // namespace godot
