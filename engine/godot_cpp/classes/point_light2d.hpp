/*
 * A 2D light with a texture scale, 1 at first.
 */
#pragma once

#include <godot_cpp/classes/light2d.hpp>

namespace godot {

class PointLight2D : public Light2D {
	GDCLASS(PointLight2D, Light2D)

	float texture_scale = 1.0;

protected:
	static void _bind_methods();
};

} // namespace godot
