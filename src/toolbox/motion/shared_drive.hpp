#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// For actions that drive a character between them, as one that circles and one that keeps its distance do. Sets the
// part of its velocity along a direction, which has no z in 2D, and leaves the rest to whoever else drives it. It has
// still to be moved.
void drive_along(Node *body, const Vector3 &direction, double speed, bool sideways);

} // namespace godot
