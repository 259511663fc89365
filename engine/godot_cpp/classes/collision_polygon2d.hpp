/*
 * Brings collision shapes made from a polygon to a 2D body.
 */
#pragma once

#include <physics/collision_shape.hpp>

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>

namespace godot {

class CollisionPolygon2D : public physics::ShapeBringer<physics::In2D> {
	GDCLASS(CollisionPolygon2D, Node2D)

	PackedVector2Array polygon;

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }

	// A list, which leaves room for a polygon that needs several shapes.
	std::vector<Ref<Shape2D>> get_shapes() const override;

public:
	// get_polygon returns by value, so an edited array counts once it is set here.
	void set_polygon(const PackedVector2Array &p_polygon);
	PackedVector2Array get_polygon() const { return polygon; }
};

} // namespace godot
