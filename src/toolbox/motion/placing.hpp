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

// In place of node->set() and node->set_indexed(), for a change that is meant to stay: claims and nudges stay on it.
void put_on(Object *object, const StringName &property, const Variant &value);
void put_on(Object *object, const NodePath &property, const Variant &value);
// What those change: without claims and nudges.
Variant lasting_value(Object *object, const NodePath &property);
// Adds to what the property holds, so that whatever else changes it isn't undone.
void add_on(Node *node, const StringName &property, const Variant &change);
// What a node's property holds but for its nudges.
Variant without_nudges(Node *node, const StringName &property);

// What is added for a while to where a node is, how it is turned or how large it is: a kick, a step, a recoil. Only the
// difference is written, so several add up, and whatever else happens to the node stays.
//     own.kick = Nudge(coin, TW_NAME("scale"));
//     own.kick.set(Vector2(0.3, -0.3));
//     own.kick.end();
class Nudge {
public:
	// None. It may be set and ended all the same.
	Nudge() = default;
	// That of "global_position" is told in the world's directions, however the node's parent turns meanwhile.
	Nudge(Node *p_node, const StringName &p_property);

	// In place of what it was.
	void set(const Variant &p_amount) const;
	// Does nothing the second time, or once the node is gone.
	void end();
	bool is_none() const { return serial == 0; }

private:
	uint64_t id = 0;
	int64_t serial = 0;
};

// As long as it lives, a node is free of its nudges. For whoever copies it, gives it another parent, or writes where it
// is in several steps.
class NudgesOff {
public:
	// Any object, or none.
	explicit NudgesOff(Object *p_object);
	~NudgesOff();
	NudgesOff(const NudgesOff &) = delete;
	NudgesOff &operator=(const NudgesOff &) = delete;

private:
	// 0 unless it has any.
	uint64_t id = 0;
};

} // namespace godot
