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
// The other way round. Empty for an event that is no key and no button.
String full_name_of(const Ref<InputEvent> &p_event);
// As a player reads it: "W", "Mouse Right Button", "Pad A".
String label_for(const Ref<InputEvent> &p_event);

enum InputKind { EITHER, KEYBOARD_AND_MOUSE, GAMEPAD };

bool is_of_kind(const Ref<InputEvent> &p_event, int64_t p_kind);
// A trigger is none.
bool is_stick_push(const Ref<InputEvent> &p_event);

} // namespace godot
