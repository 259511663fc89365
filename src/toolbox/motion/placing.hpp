#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Writing where a node is, how it is turned and how large it is, beside others who do so too.

// As long as it lives, a body reads and takes its place like any other node, in as many steps as it needs:
//     const Placing placing(node);
//     node->set_global_position(node->get_global_position() + way);
// By itself a rigid body reads as it was before the last physics step, and a write would take it back there; in 2D it
// may even be ignored. An AnimatableBody reads as it was until the next step, so that every write undoes those before.
class Placing {
public:
	// Any object, or none.
	explicit Placing(Object *p_node);
	~Placing();
	Placing(const Placing &) = delete;
	Placing &operator=(const Placing &) = delete;

private:
	// 0 unless it is an AnimatableBody that waits for the physics.
	uint64_t platform = 0;
};

// One step of a 2D or a 3D node that isn't moved by a velocity. What somebody carries stays in his hand: false when it
// stays where it is. In 2D the way has no z.
bool step_by(Node *node, const Vector3 &way);

// An AnimatableBody pushes others as hard as it moves from one physics frame to the next, and so is moved and turned in
// those only. So is a rigid body with physics on a thread of its own: a write at any other time takes it back to where
// it was before the step that is being made.
bool moves_in_physics(const Object *node);

// Of two numbers, two vectors of a kind, or a vector and a number.
Variant worked_out(const Variant &left, Variant::Operator how, const Variant &right);

// change_for_good() of any property, be it where the node is: claims and nudges stay on it.
void change_or_move_for_good(Object *object, const StringName &property, const Variant &value);
// What that changes: without claims and nudges.
Variant lasting_value(Object *object, const StringName &property);
// Adds to its place or its rotation, so that whatever else changes that isn't undone.
void move_or_turn_by(Node *node, const StringName &property, const Variant &change);

} // namespace godot
