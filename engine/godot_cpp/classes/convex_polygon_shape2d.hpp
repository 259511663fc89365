/*
 * Keeps the corner points of a convex shape in the plane and gives the physics its form of them
 * through get_form.
 */
#pragma once

#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>

namespace godot {

class ConvexPolygonShape2D : public Shape2D {
	GDCLASS(ConvexPolygonShape2D, Shape2D)

	PackedVector2Array points;

protected:
	static void _bind_methods();

public:
	physics::Form get_form() const override;

	void set_points(const PackedVector2Array &p_points);
	PackedVector2Array get_points() const { return points; }
};

} // namespace godot
