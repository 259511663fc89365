/*
 * Gives CSGShape3D a type of its own, with nothing added.
 */
#pragma once

#include <godot_cpp/classes/csg_shape3d.hpp>

namespace godot {

class CSGCombiner3D : public CSGShape3D {
	GDCLASS(CSGCombiner3D, CSGShape3D)

protected:
	static void _bind_methods() {}
};

} // namespace godot
