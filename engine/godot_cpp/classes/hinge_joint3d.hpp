/*
 * Adds limits and a motor to the 3D joint, both off at first; the limits span a quarter turn
 * either way.
 */
#pragma once

#include <godot_cpp/classes/joint3d.hpp>

namespace godot {

class HingeJoint3D : public Joint3D {
	GDCLASS(HingeJoint3D, Joint3D)

	float bias = 0.3f;
	bool limit_enabled = false;
	float limit_upper = float(Math::PI / 2);
	float limit_lower = float(-Math::PI / 2);
	bool motor_enabled = false;
	float motor_target_velocity = 1;

protected:
	static void _bind_methods();
};

} // namespace godot
