#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

// What the player does. An input is an action of the input map, or has one of the add-on's names: "Key: W", "Pad: Right
// Trigger", "Key: E or Pad: Top Button (Y / Triangle)", "Any Key or Button".
//
// The add-on can hold input back, as it does while the player picks a new key. Then none of these hears of it, so ask
// them and never the engine's Input.

bool input_held(const StringName &input);
// How far it is pressed, 0 to 1.
double input_strength(const StringName &input);
// In this frame. `asker` is any node of the running scene.
bool input_just_pressed(const Node *asker, const StringName &input);
bool input_just_released(const Node *asker, const StringName &input);
// The way that four inputs point, as a stick gives it: nothing up to its dead zone, then up to 1 long. A pair of which
// either isn't known counts for nothing.
Vector2 input_direction(const StringName &left, const StringName &right, const StringName &up, const StringName &down);

// The action of the input map that an input stands for, empty for one that nobody knows.
StringName input_action_for(const StringName &input);

// The add-on says when it begins to hold input back. Until then it isn't asked.
void look_for_held_back_input();

} // namespace godot
