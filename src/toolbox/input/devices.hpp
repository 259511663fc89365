#pragma once

#include <godot_cpp/classes/scene_tree.hpp>

namespace godot {

// "keyboard", "mouse", "gamepad" or "touch". Empty outside the tree and without the add-on.
String device_used_last(SceneTree *tree);

} // namespace godot
