#pragma once

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

// A 2D node looks along its own x axis. One that is mirrored looks the other way, as its picture does.

// In the world, from -π up to π.
double heading_2d(const Node2D &node);
// The `rotation` that gives a heading: of all that do, the nearest to the present one.
double rotation_for_heading_2d(const Node2D &node, double heading);

// Part of the way round toward a direction, by a weight of 0 to 1. A node that is seen from the side flips instead.
void turn_toward(Node2D *node, const Vector2 &direction, double weight);

} // namespace godot
