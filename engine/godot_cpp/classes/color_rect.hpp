/*
 * A control that holds one colour for its rectangle, opaque white until it is set.
 */
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class ColorRect : public Control {
	GDCLASS(ColorRect, Control)

	Color color = Color(1, 1, 1, 1);

protected:
	static void _bind_methods();

public:
	void set_color(const Color &p_color) { color = p_color; }
	Color get_color() const { return color; }
};

} // namespace godot
