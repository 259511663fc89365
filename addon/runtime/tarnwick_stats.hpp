#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

// A variable that holds an int stays one.
void set_number(Object *p_machine, const StringName &p_variable, double p_number);

// What changes its stats, and for how long still: for a saved scene and for the next one. The values go with the other
// variables.
Dictionary stats_of(Object *p_machine);
void take_up_stats(Object *p_machine, const Dictionary &p_stats);

} // namespace godot
