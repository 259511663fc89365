/*
 * What 3D sprites have in common: a colour, white by default, and two flips, both off.
 */
#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/variant/color.hpp>

namespace godot {

class SpriteBase3D : public GeometryInstance3D {
	GDCLASS(SpriteBase3D, GeometryInstance3D)

	Color modulate = Color(1, 1, 1, 1);
	bool flip_h = false;
	bool flip_v = false;

protected:
	static void _bind_methods();
};

} // namespace godot
