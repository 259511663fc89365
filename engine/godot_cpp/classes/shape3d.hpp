#pragma once

#include <physics/shape.hpp>

namespace godot {

class Shape3D : public physics::ShapeResource {
	GDCLASS(Shape3D, Resource)

protected:
	static void _bind_methods();
};

} // namespace godot
