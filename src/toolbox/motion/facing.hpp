#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

namespace godot {

// A node that is seen from the side faces left or right, and its pictures are flipped. All others turn.

bool is_side_on(const Node *node);
void mark_side_on(Node *node);

// As the node says, or the nearest above it that does.
bool faces_left(const Node *node);
void set_faces_left(Node *node, bool left);

// Straight ahead.
Vector2 way_ahead_of(const Node2D &node);
Vector3 way_ahead_of(const Node3D &node);
// A direction of the node's own as the world has it. It keeps its length, however large the node was scaled. In a
// mirrored branch only the sides are swapped: up and down stay.
Vector2 turned_with(const Node2D &node, const Vector2 &direction);
Vector3 turned_with(const Node3D &node, const Vector3 &direction);

// A 2D node looks along its own x axis. One that is mirrored looks the other way, as its picture does.

// In the world, from -π up to π.
double heading_2d(const Node2D &node);
// The `rotation` that gives a heading: of all that do, the nearest to the present one.
double rotation_for_heading_2d(const Node2D &node, double heading);

// Part of the way round toward a direction, by a weight of 0 to 1. In 3D up and down don't count. A 2D node that is
// seen from the side flips instead.
void turn_toward(Node2D *node, const Vector2 &direction, double weight);
void turn_toward(Node3D *node, const Vector3 &direction, double weight);

} // namespace godot
