#pragma once

#include <godot_cpp/classes/node.hpp>

#include <optional>

namespace godot {

// Whether a character walks or stands, for whatever shows it. Each of these takes null for a node.

// Of a character body, or of any node with such a property. Nil for the rest.
Variant velocity_of(Node *node);
// In 3D up and down don't count. Nothing for a node without a velocity.
std::optional<double> ground_speed_of(Node *node);
// Faster than it drifts when it stands, in pixels or in metres a second.
bool counts_as_moving(const Node *node, double speed);

} // namespace godot
