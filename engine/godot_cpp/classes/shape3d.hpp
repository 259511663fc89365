#pragma once

#include <physics/shape.hpp>

namespace godot {

class ArrayMesh;

class Shape3D : public physics::ShapeResource {
	GDCLASS(Shape3D, Resource)

protected:
	static void _bind_methods();

public:
	// Its outline, made of lines.
	Ref<ArrayMesh> get_debug_mesh();
};

} // namespace godot
