/*
 * A 2D node that holds one tint colour, white at first.
 */
#pragma once

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class CanvasModulate : public Node2D {
	GDCLASS(CanvasModulate, Node2D)

	Color color = Color(1, 1, 1, 1);

protected:
	static void _bind_methods();
};

} // namespace godot
