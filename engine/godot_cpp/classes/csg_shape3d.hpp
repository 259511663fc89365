#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

class CSGShape3D : public GeometryInstance3D {
	GDCLASS(CSGShape3D, GeometryInstance3D)

protected:
	static void _bind_methods() {}
};

} // namespace godot
