#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// A character that stands on a floor would step off its edge on the way to a place. A slope that it can walk, up or
// down, is no edge, and neither is a step down.
bool is_at_ledge(Node *body, const Variant &on_the_way_to);

} // namespace godot
