#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

// A variable that holds an int stays one.
void set_number(Object *p_machine, const StringName &p_variable, double p_number);

} // namespace godot
