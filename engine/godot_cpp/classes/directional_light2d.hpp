/*
 * Gives Light2D another registered type, with no state or bindings added.
 */
#pragma once

#include <godot_cpp/classes/light2d.hpp>

namespace godot {

class DirectionalLight2D : public Light2D {
	GDCLASS(DirectionalLight2D, Light2D)

protected:
	static void _bind_methods() {}
};

} // namespace godot
