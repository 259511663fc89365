/*
 * A canvas layer that starts at -100, behind the layers with higher numbers.
 */
#pragma once

#include <godot_cpp/classes/canvas_layer.hpp>

namespace godot {

class ParallaxBackground : public CanvasLayer {
	GDCLASS(ParallaxBackground, CanvasLayer)

protected:
	static void _bind_methods() {}

public:
	ParallaxBackground() { set_layer(-100); }
};

} // namespace godot
