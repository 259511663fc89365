#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Where something new appears. A place is a node, whose turn it takes too, or a point, or nil for none.

// Keeps what appears at a distance from a node. Where no place is that far, the farthest has to do.
struct KeepAway {
	const Node *from = nullptr;
	double at_least = 0;

	bool counts() const { return from && at_least > 0; }
};

// One of the node's children at random. Nil for no node, and for one without any.
Variant place_under(const Node *holder, const KeepAway &away);

// A point in the collision shape that a node is or has at random, in 3D at the height of its middle. Nil when it is not
// of a plain form.
Variant place_inside(Node *holder, const KeepAway &away);

// Both are for a node that is about to join the parent. It keeps its own size.
void put_at(Node *node, const Node *parent, const Variant &place, const Variant &offset);
// Turns a 3D node's up to a direction, with a spin about it at random.
void stand_on(Node *node, const Node *parent, const Vector3 &direction);

} // namespace godot
