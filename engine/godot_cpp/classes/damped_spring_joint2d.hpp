/*
 * Adds the lengths, stiffness and damping of a spring to what Joint2D holds.
 */
#pragma once

#include <godot_cpp/classes/joint2d.hpp>

namespace godot {

class DampedSpringJoint2D : public Joint2D {
	GDCLASS(DampedSpringJoint2D, Joint2D)

	float length = 50;
	float rest_length = 0;
	float stiffness = 20;
	float damping = 1;

protected:
	static void _bind_methods();
};

} // namespace godot
