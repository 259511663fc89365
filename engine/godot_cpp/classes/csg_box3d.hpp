/*
 * Describes a box centred on the node's origin.
 */
#pragma once

#include <godot_cpp/classes/csg_primitive3d.hpp>

namespace godot {

class CSGBox3D : public CSGPrimitive3D {
	GDCLASS(CSGBox3D, CSGPrimitive3D)

	Vector3 size = Vector3(1, 1, 1);
	Ref<Material> material;

protected:
	static void _bind_methods();

public:
	// The corner lies half the size back: (1, 1, 1) spans -0.5 to 0.5.
	AABB get_aabb() const override { return AABB(size / -2, size); }
};

} // namespace godot
