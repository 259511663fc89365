/*
 * Makes paths::Line a resource for the plane, with Resource as registered parent.
 */
#pragma once

#include <paths/line.hpp>

#include <godot_cpp/variant/packed_vector2_array.hpp>

namespace godot {

class Curve2D : public paths::Line<Vector2, PackedVector2Array> {
	GDCLASS(Curve2D, Resource)

protected:
	static void _bind_methods();
};

} // namespace godot
