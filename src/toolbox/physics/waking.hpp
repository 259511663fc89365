#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// A rigid body that sleeps doesn't notice that its floor has gone or that gravity pulls it elsewhere, and hangs in the
// air.

// Wakes it until it moves by itself, for a second at the most: one that has barely begun to move the engine puts back
// to sleep at once. Nothing happens to any other node, and to none.
void keep_awake(Node *body);

// The same for all that touches the shapes. Entries that are no enabled shapes in the tree are passed over.
void wake_what_rests_on(const Array &shapes);

} // namespace godot
