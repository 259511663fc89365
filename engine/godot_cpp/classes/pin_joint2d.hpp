/*
 * Settings of a 2D joint. Limit and motor each have a switch, off at first, apart from their
 * values.
 */
#pragma once

#include <godot_cpp/classes/joint2d.hpp>

namespace godot {

class PinJoint2D : public Joint2D {
	GDCLASS(PinJoint2D, Joint2D)

	float softness = 0;
	bool angular_limit_enabled = false;
	float angular_limit_lower = 0;
	float angular_limit_upper = 0;
	bool motor_enabled = false;
	float motor_target_velocity = 0;

protected:
	static void _bind_methods();
};

} // namespace godot
