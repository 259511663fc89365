#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot {

// The project's names for its physics layers.

// For captions: "World, 3", where the third layer has no name.
String layers_in_line(int64_t bits, bool in_2d);

// The layers on which an area stops a ray: the one named Pickups, else the fourth, and that of hit and hurt boxes.
uint32_t pickup_layers(bool in_2d);

} // namespace godot
