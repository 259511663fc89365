#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

namespace godot {

// A rigid body that sleeps doesn't notice that its floor has gone or that gravity pulls it elsewhere, and hangs in the
// air.

// Wakes it until it moves by itself, for a second at the most: one that has barely begun to move the engine puts back
// to sleep at once. What goes from under it in so many seconds has it stay awake as long. Nothing happens to any other
// node, and to none.
void keep_awake(Node *body, double seconds = 0);

// The same for all that touches what ground_in() finds. Entries that are no enabled ground in the tree are passed over.
void wake_what_rests_on(const Array &ground, double seconds = 0);
// For a part of a node's ground, as the node measures it.
void wake_what_rests_in(const Node2D &node, const Rect2 &box, double seconds = 0);
void wake_what_rests_in(const Node3D &node, const AABB &box, double seconds = 0);

} // namespace godot
