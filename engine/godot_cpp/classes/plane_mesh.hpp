/*
 * A flat mesh described by its size and the axis it faces, with a bounding box asked for through
 * get_aabb.
 */
#pragma once

#include <godot_cpp/classes/primitive_mesh.hpp>

namespace godot {

class PlaneMesh : public PrimitiveMesh {
	GDCLASS(PlaneMesh, PrimitiveMesh)

public:
	enum Orientation : int {
		FACE_X = 0,
		FACE_Y = 1,
		FACE_Z = 2,
	};

private:
	Vector2 size = Vector2(2, 2);
	// Derived classes may start otherwise: QuadMesh turns it to FACE_Z.
	Orientation orientation = FACE_Y;

protected:
	static void _bind_methods();

public:
	void set_size(const Vector2 &p_size) { size = p_size; }
	void set_orientation(Orientation p_orientation) { orientation = p_orientation; }
	AABB get_aabb() const override;
};

} // namespace godot

VARIANT_ENUM_CAST(PlaneMesh::Orientation);
