#pragma once

#include "arrival.hpp"
#include "body.hpp"
#include "navigation_map.hpp"

namespace godot {

enum class Walk {
	GOES_ON,
	// The scene's navigation ground is still being made.
	WAITS,
	// Near enough, and it stands.
	IS_THERE,
	// It stands where its way ends, short of the place.
	ENDS_SHORT,
	// It stands, as something has held it up for a while. Whoever walks as far as possible gives up there.
	IS_HELD_UP,
};

enum class AtEdge { STEPS_OFF, STOPS };

// What a slot knows of whom it walks.
struct Underway {
	KnownMap map;
	Arrival arrival;
};

// One physics frame of a body that is steered. Places and ways have no z in 2D.
//
// A character body is given a velocity and slides, any other 2D or 3D node is put where it goes, and the rest, like all
// that is outside the tree, stay where they are. In 3D the way is level. A 2D character that falls is seen from the
// side, and only goes left and right.
//     const Walker walker(work, body, delta);
//     const double out_of_reach_by = walker.out_of_reach_by(place, work->stop_within, target);
//     if (walker.steer_to(place, speed, out_of_reach_by) == Walk::IS_THERE) { ... }
//
// It is made for each frame, and must not be used after an event.
class Walker {
public:
	// For every action with the settings `falls`, `turn_to_face` and `turn_speed`.
	template <typename T>
	Walker(const Work<T> &work, Node *p_body, double p_delta) :
			Walker(work.machine, work.template remembered<Underway>(), p_body, action_falls(work, p_body),
					work->turn_to_face, work->turn_speed, p_delta) {}

	bool is_character() const { return character; }
	bool is_in_2d() const { return flat; }
	bool goes_sideways() const { return flat && character && falls; }
	// As far as it has to walk.
	double distance_to(const Vector3 &p_place) const;
	// And how far that is too far. See Arrival.
	double out_of_reach_by(const Vector3 &p_place, double p_within, Node *p_goal = nullptr) const {
		return known.arrival.out_of_reach_by(body(), p_goal, distance_to(p_place), p_within);
	}
	bool has_just_come(double p_out_of_reach_by, double p_speed) const {
		return known.arrival.is_news(p_out_of_reach_by, p_speed, delta);
	}
	// Level and 1 long, or zero.
	Vector3 direction_to(const Vector3 &p_place) const { return unit_along(way_to(p_place, false)); }

	// Each of these three is the whole frame's move.

	// Along the path of its navigation agent, which leads round pits, and straight where there is no agent or no ground
	// for it. Only on a straight way may it come to an edge.
	Walk steer_to(const Vector3 &p_place, double p_speed, double p_out_of_reach_by,
			AtEdge p_at_edge = AtEdge::STEPS_OFF) const;
	// Straight toward a point on its way, and no further than the distance that is left.
	void walk_toward(const Vector3 &p_point, double p_speed, double p_distance_left) const;
	// It still falls.
	void stand_still() const;

	// For several who drive a character between them, as one that circles and one that keeps its distance do. It sets
	// the part of the velocity along a direction, and leaves the rest to the others. The body has still to be moved.
	void drive_along(const Vector3 &p_direction, double p_speed) const;
	// For who has set the velocity by other means.
	void move() const;
	// If it turns at all.
	void face(const Vector3 &p_direction) const;

	// The point to walk to, so that nobody cuts a corner where there is a wall or, for who falls, a pit.
	Vector3 clear_of_edges(Node *p_agent, const Vector3 &p_next, double p_speed) const;

private:
	MachineHandle machine;
	Underway &known;
	// One of the two, or neither for what can't be moved, and for whom somebody carries.
	Node2D *flat = nullptr;
	Node3D *solid = nullptr;
	bool character;
	bool falls;
	bool turns;
	double turn_weight;
	double delta;
	// Nowhere until somebody asks, and once it has moved.
	mutable Place here;

	Walker(TWMachineBase *p_machine, Underway &p_known, Node *p_body, bool p_falls, bool p_turns, double p_turn_speed,
			double p_delta);
	Node *body() const { return flat ? static_cast<Node *>(flat) : solid; }
	// Level.
	Vector3 way_to(const Vector3 &p_place, bool p_sideways) const;
	template <typename F>
	void with_body(F p_then) const;
};

// The add-on wants to know of a body that is moved without physics.
void note_moved_by_position(Node *body);

// At random, level and 1 long. What is in 2D has no z.
Vector3 any_direction(bool in_2d);
// At random, no further from home. Who is seen from the side has to keep level with it.
Vector3 place_to_stroll_to(const Vector3 &home, double radius, bool in_2d, bool keeps_level);

} // namespace godot
