/*
 * A plane mesh that starts 1 by 1 facing z, instead of 2 by 2 facing y.
 */
#pragma once

#include <godot_cpp/classes/plane_mesh.hpp>

namespace godot {

class QuadMesh : public PlaneMesh {
	GDCLASS(QuadMesh, PlaneMesh)

protected:
	static void _bind_methods() {}

public:
	QuadMesh() {
		set_size(Vector2(1, 1));
		set_orientation(FACE_Z);
	}
};

} // namespace godot
