/*
 * Makes paths::Line a resource for space, with Resource as registered parent.
 */
#pragma once

#include <paths/line.hpp>

#include <godot_cpp/variant/packed_vector3_array.hpp>

namespace godot {

class Curve3D : public paths::Line<Vector3, PackedVector3Array> {
	GDCLASS(Curve3D, Resource)

protected:
	static void _bind_methods();
};

} // namespace godot
