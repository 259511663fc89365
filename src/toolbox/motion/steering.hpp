#pragma once

#include "body.hpp"

namespace godot {

class NavigationAgent2D;
class NavigationAgent3D;

// A 2D or 3D node, a control too, whose place can be asked for.
bool is_in_the_world(const Node *node);

// One physics frame of a body that is steered. A character body is given a velocity and slides, any other 2D or 3D node
// is put where it goes, and the rest, like all that is outside the tree, stay where they are. In 3D the way is level.
// A 2D character that falls is seen from the side, and only goes left and right.
//     if (Walker(work, body, delta).steer_to(position_of(target), speed, work->stop_within)) { ... }
//
// It is made for each frame, and must not be used after an event.
class Walker {
public:
	Walker(TWMachineBase *p_machine, Node *p_body, bool p_falls, bool p_turns, double p_turn_speed, double p_delta);
	// For every action with the settings `falls`, `turn_to_face` and `turn_speed`.
	template <typename T>
	Walker(const Work<T> &work, Node *p_body, double p_delta) :
			Walker(work.machine, p_body, action_falls(work, p_body), work->turn_to_face, work->turn_speed, p_delta) {}

	bool is_character() const { return character; }
	bool goes_sideways() const { return flat && character && falls; }
	// As far as it has to walk.
	double distance_to(const Variant &p_place) const;
	// Level and 1 long, or zero.
	Variant direction_to(const Variant &p_place) const;
	// It falls, stands on a floor, and would step off its edge on the way to the place.
	bool is_at_ledge_toward(const Variant &p_place) const;

	// Each of these three is the whole frame's move.

	// Along the path of its navigation agent while that has one to go, else straight. True when it is there already,
	// and stands.
	bool steer_to(const Variant &p_place, double p_speed, double p_stop_within) const;
	// Straight toward a point on its way, and no further than the distance that is left.
	void walk_toward(const Variant &p_point, double p_speed, double p_distance_left) const;
	// It still falls.
	void stand_still() const;

	// These are for actions that share a character between them.

	// Sets the part of the velocity along a direction, and leaves the rest to whoever else drives the body.
	void drive_along(const Variant &p_direction, double p_speed) const;
	void move() const;
	// If it turns at all.
	void face(const Variant &p_direction) const;

private:
	MachineHandle machine;
	// One of the two, or neither for what can't be moved.
	Node2D *flat = nullptr;
	Node3D *solid = nullptr;
	bool character;
	bool falls;
	bool turns;
	double turn_weight;
	double delta;

	Node *body() const { return flat ? static_cast<Node *>(flat) : solid; }
	template <typename F>
	void with_body(F p_then) const;
	template <typename F>
	void with_character_body(F p_then) const;
};

// Gives a navigation agent the place to find a way to. Unless forced, it keeps the way it has while it is aimed in
// every frame and the place hardly moves. A 3D agent learns how high above the ground its body is.
void aim_agent(Node *agent, const Variant &place, bool in_2d, bool force = false);
// Asking an agent for its way is an error before its map was first made.
bool may_be_asked(const NavigationAgent2D &agent);
bool may_be_asked(const NavigationAgent3D &agent);

// The add-on wants to know of a body that is moved without physics.
void note_moved_by_position(Node *body);

// At random, level and 1 long. What is in 2D has no z.
Vector3 any_direction(bool in_2d);

} // namespace godot
