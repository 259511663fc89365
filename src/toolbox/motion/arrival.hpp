#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

// Whether a body has come, told how far out of reach it is. Whoever follows somebody who walks on is out of reach and
// there again all the time: a step or two is no leaving.
inline bool has_come(bool had_come, double out_of_reach_by, double speed, double delta) {
	constexpr double seconds = 0.1;
	return out_of_reach_by <= (had_come ? Math::abs(speed) * MAX(seconds, 2 * delta) : 0);
}

// True at each arrival. The slot remembers whether the body is there.
inline bool has_just_come(bool &is_there, double out_of_reach_by, double speed, double delta) {
	const bool was_there = is_there;
	is_there = has_come(was_there, out_of_reach_by, speed, delta);
	return is_there && !was_there;
}

// Two bodies meet before their middles do. What a slot knows of the one that it walks to: a building may be wider than
// the distance to keep from it.
class Encounter {
public:
	// How near is near enough: as told, or where the body has met the goal. The goal may be null.
	double reach(Node *p_body, Node *p_goal, double p_distance, double p_told);
	// For a way that ends short of the goal, as at the edge of the navigation ground around a building: so near is near
	// enough if nothing but the goal itself lies ahead.
	void look_ahead(Node *p_body, Node *p_goal, double p_distance, double p_told);

private:
	uint64_t goal = 0;
	double met_at = 0;
};

} // namespace godot
