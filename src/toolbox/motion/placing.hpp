#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Writing where a node is, how it is turned and how large it is, beside others who do so too.

// As long as it lives, a body reads and takes its place like any other node, in as many steps as it needs:
//     const Placing placing(node);
//     node->set_global_position(node->get_global_position() + way);
// By itself a moving RigidBody2D ignores a write unless its place was read since the last physics step. An
// AnimatableBody reads as it was until the next step, so that every write undoes those before it.
class Placing {
public:
	// Any object, or none.
	explicit Placing(Object *p_node);
	~Placing();
	Placing(const Placing &) = delete;
	Placing &operator=(const Placing &) = delete;

	// For whoever leaves the writing to the engine where that will do.
	static bool is_needed_for(const Object *node);

private:
	// 0 unless it is an AnimatableBody that waits for the physics.
	uint64_t platform = 0;
};

// Of two numbers, two vectors of a kind, or a vector and a number.
Variant worked_out(const Variant &left, Variant::Operator how, const Variant &right);

// In place of node->set() and node->set_indexed().
void put_on(Object *node, const StringName &property, const Variant &value);
void put_on(Object *node, const NodePath &property, const Variant &value);
// Adds to what the property holds, so that whatever else changes it isn't undone.
void add_on(Node *node, const StringName &property, const Variant &change);

// What a punch has added to a node's `global_position`, `rotation` or `scale`, and will take off again. It counts for
// as long as it lives.
class PunchKick {
public:
	PunchKick(const Node *p_node, const StringName &p_property, const Array &p_left);
	~PunchKick();
	PunchKick(const PunchKick &) = delete;
	PunchKick &operator=(const PunchKick &) = delete;

	const uint64_t node;
	const StringName property;
	// Its one entry is how much is on the node now.
	const Array left;
};

// Whoever leads a node along a way of their own has to leave the kicks on it, or they would be taken off twice. These
// two go from a value on that way to the one the property is given, and back. They know rotations in degrees too.
Variant with_kicks(const Node *node, const StringName &property, const Variant &value);
Variant without_kicks(const Node *node, const StringName &property, const Variant &value);

} // namespace godot
