#pragma once

#include <godot_cpp/classes/scene_tree.hpp>

namespace godot {

// The add-on tracks the fingers on the screen. Each has a record, the same Dictionary for as long as it is down:
//     start, where   on the screen, in pixels
//     since          when it came down, in seconds of the engine's clock
//     travel         how far it has moved
// and once it is lifted also
//     finger         its number
//     end, seconds   where it was lifted, and after how long
//     at             when, in microseconds

// The number of the mouse pointer, which is a finger while its left button is down.
constexpr int64_t mouse_finger = -1;

// Nothing is tracked before this, nor outside the tree.
void track_fingers(SceneTree *tree);
// The records by the fingers' numbers.
Dictionary fingers_down(SceneTree *tree);
// The records of those that were lifted in this tick.
Array fingers_lifted(SceneTree *tree);

} // namespace godot
