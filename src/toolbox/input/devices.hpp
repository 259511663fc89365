#pragma once

#include <godot_cpp/classes/scene_tree.hpp>

namespace godot {

// "keyboard", "mouse", "gamepad" or "touch". Empty outside the tree and without the add-on.
String device_used_last(SceneTree *tree);
// Any key or button at all, in this frame. For who asks in every one.
bool anything_just_pressed(SceneTree *tree);

} // namespace godot
