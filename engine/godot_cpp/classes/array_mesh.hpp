/*
 * Declares a mesh whose surfaces are added one at a time from arrays.
 */
#pragma once

#include <godot_cpp/classes/mesh.hpp>

namespace godot {

class ArrayMesh : public Mesh {
	GDCLASS(ArrayMesh, Mesh)

protected:
	static void _bind_methods();

public:
	void add_surface_from_arrays(PrimitiveType p_primitive, const Array &p_arrays);
};

} // namespace godot
