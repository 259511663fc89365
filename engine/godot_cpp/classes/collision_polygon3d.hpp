/*
 * Gives a flat polygon a depth and brings it to a 3D body as collision shapes.
 */
#pragma once

#include <physics/collision_shape.hpp>

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/shape3d.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>

namespace godot {

class CollisionPolygon3D : public physics::ShapeBringer<physics::In3D> {
	GDCLASS(CollisionPolygon3D, Node3D)

	PackedVector2Array polygon;
	// The extent along the third axis, which the 2D points lack.
	float depth = 1;

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }

	// A list, which leaves room for a polygon that needs several shapes.
	std::vector<Ref<Shape3D>> get_shapes() const override;

public:
	void set_polygon(const PackedVector2Array &p_polygon);
	PackedVector2Array get_polygon() const { return polygon; }
	void set_depth(float p_depth);
	float get_depth() const { return depth; }
};

} // namespace godot
