/*
 * Settings of a 3D joint, with bias 0.3 and damping 1 at first.
 */
#pragma once

#include <godot_cpp/classes/joint3d.hpp>

namespace godot {

class PinJoint3D : public Joint3D {
	GDCLASS(PinJoint3D, Joint3D)

	float bias = 0.3f;
	float damping = 1;

protected:
	static void _bind_methods();
};

} // namespace godot
