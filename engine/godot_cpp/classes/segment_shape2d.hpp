/*
 * A line between two points as a collision shape, given to the physics code through get_form.
 */
#pragma once

#include <godot_cpp/classes/shape2d.hpp>

namespace godot {

class SegmentShape2D : public Shape2D {
	GDCLASS(SegmentShape2D, Shape2D)

	Vector2 a;
	// The default runs from (0, 0) to (0, 10).
	Vector2 b = Vector2(0, 10);

protected:
	static void _bind_methods();

public:
	physics::Form get_form() const override;

	void set_a(const Vector2 &p_a);
	Vector2 get_a() const { return a; }
	void set_b(const Vector2 &p_b);
	Vector2 get_b() const { return b; }
};

} // namespace godot
