#pragma once

#include "kind/work.hpp"
#include "toolbox/motion/placing.hpp"

namespace godot {

// What the kinds share that move, turn and scale a 2D node, a 3D node or a Control.

// "Tip 10, Roll -5", and `if_none` when all three are 0.
String axis_words(double tip, double turn, double roll, const char *if_none);
// Part of a warning: why there is nothing to move or to turn.
String missing_node_words(const NodePath &path, const Node *node, const char *verb);
// The same for a node that `lacks` something: "no scale".
String lacking_node_words(const Node *node, const char *lacks, const char *verb);

// A rigid body has its size from physics, which undoes any other. Only a 3D one that is frozen may be scaled.
bool keeps_its_size(const Node *node);

// A number or a vector that a node can be given. One that isn't would leave it nowhere, for good.
bool is_finite_value(const Variant &value);
// For whatever goes on and on with a node.
template <typename T>
void keep_in_step(const Work<T> &work, const Node *node) {
	if (moves_in_physics(node)) {
		work.machine->update_in_physics(work.index);
	}
}

// A Vector2 or a Vector3, as the node takes it. A single number is for every direction.
Variant as_scale_for(const Node *node, const Variant &value);
// A way in the world as the node's parent measures it. The parent may be under way, and takes the node along.
Variant way_under_parent(const Node *node, const Variant &way);

// Has a Control that nobody has turned, scaled or given a pivot do so about its middle.
void centre_control_pivot(Node *node);

} // namespace godot
