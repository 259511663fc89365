/*
 * A box mesh centred on its origin.
 */
#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>

namespace godot {

class BoxMesh : public PrimitiveMesh {
	GDCLASS(BoxMesh, PrimitiveMesh)

	Vector3 size = Vector3(1, 1, 1);

protected:
	static void _bind_methods();

public:
	// Size (2, 4, 6) gives a box from (-1, -2, -3) to (1, 2, 3).
	AABB get_aabb() const override { return AABB(size / -2, size); }
};

} // namespace godot
