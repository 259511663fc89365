#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

// A control that is being hidden takes neither the mouse nor the focus any more, though a fade may still show it for a
// while. It gets them back as soon as it is shown, whoever shows it.

void take_input_from(Control *control);
void give_input_back(Control *control);

} // namespace godot
