#pragma once

#include <godot_cpp/classes/input_event.hpp>

#include <vector>

namespace godot {

// How the add-on names a key, a mouse button and what a gamepad has: a kind, then the name. A setting may offer
// several: "Key: E or Pad: Top Button (Y / Triangle)".
constexpr const char *key_prefix = "Key: ";
constexpr const char *mouse_prefix = "Mouse: ";
constexpr const char *pad_prefix = "Pad: ";

// The events that press what is named. An action of the input map may be among the names. Empty when one isn't known.
std::vector<Ref<InputEvent>> events_named(const String &p_names);

} // namespace godot
