#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// How far a body has still to walk. In 3D up and down don't count; for a 2D character that falls to the ground only
// sideways does.
double distance_to_walk(const Node *body, const Variant &place, bool falls);

} // namespace godot
