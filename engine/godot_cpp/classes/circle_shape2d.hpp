/*
 * A 2D collision circle, of radius 10 until set otherwise, given to the physics code as a Form.
 */
#pragma once

#include <godot_cpp/classes/shape2d.hpp>

namespace godot {

class CircleShape2D : public Shape2D {
	GDCLASS(CircleShape2D, Shape2D)

	float radius = 10;

protected:
	static void _bind_methods();

public:
	physics::Form get_form() const override;

	void set_radius(float p_radius);
	float get_radius() const { return radius; }
};

} // namespace godot
