/*
 * A button that is in toggle mode from the start.
 */
#pragma once

#include <godot_cpp/classes/button.hpp>

namespace godot {

class CheckBox : public Button {
	GDCLASS(CheckBox, Button)

protected:
	static void _bind_methods() {}

public:
	CheckBox() { set_toggle_mode(true); }
};

} // namespace godot
