/*
 * Extends the 2D joint with a length, 50 by default.
 */
#pragma once

#include <godot_cpp/classes/joint2d.hpp>

namespace godot {

class GrooveJoint2D : public Joint2D {
	GDCLASS(GrooveJoint2D, Joint2D)

	float length = 50;

protected:
	static void _bind_methods();
};

} // namespace godot
