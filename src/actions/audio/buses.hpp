#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// -1 when there is no such bus. Music, Effects and Voice are made when a running game lacks them.
int32_t bus_index_of(const StringName &bus);
// The same as the add-on has it, for what its scripts play. Without the add-on there is none.
bool addon_has_bus(const StringName &bus);

// A warning without the kind's name before it. `what` plays through Master instead.
String bus_missing(const Node *machine, const StringName &bus, const char *what = "the sound");

} // namespace godot
