#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

class CSGShape3D : public GeometryInstance3D {
	GDCLASS(CSGShape3D, GeometryInstance3D)

	bool use_collision = false;

protected:
	static void _bind_methods();

public:
	// The outermost draws all the shapes of a solid.
	bool is_root_shape() const { return !cast_to<CSGShape3D>(get_parent()); }
};

} // namespace godot
