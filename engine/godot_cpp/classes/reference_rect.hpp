/*
 * A Control under a class name of its own, with nothing added.
 */
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class ReferenceRect : public Control {
	GDCLASS(ReferenceRect, Control)

protected:
	static void _bind_methods() {}
};

} // namespace godot
