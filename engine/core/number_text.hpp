#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot {

// The shortest text that reads back as the same number: 0.1, 3, 1e-05. A number kept in single precision needs fewer
// digits.
String shortest_text(double p_number);
String shortest_text(float p_number);

// As people are shown it: always with a point, and without the last digits, which are seldom meant. 3.0, 0.1.
String shown_text(double p_number);
String shown_text(float p_number);

} // namespace godot
