/*
 * Keeps the corner points of a convex solid in space and gives the physics its form of them
 * through get_form.
 */
#pragma once

#include <godot_cpp/classes/shape3d.hpp>
#include <godot_cpp/variant/packed_vector3_array.hpp>

namespace godot {

class ConvexPolygonShape3D : public Shape3D {
	GDCLASS(ConvexPolygonShape3D, Shape3D)

	PackedVector3Array points;

protected:
	static void _bind_methods();

public:
	physics::Form get_form() const override;

	void set_points(const PackedVector3Array &p_points);
	PackedVector3Array get_points() const { return points; }
};

} // namespace godot
