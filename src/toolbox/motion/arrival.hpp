#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Whether a walker is where he is going. Each slot has one.
class Arrival {
public:
	Arrival() = default;
	explicit Arrival(bool p_is_there) : is_there(p_is_there) {}

	// How far he is out of reach, and 0 or less when he is there: told how far he has to go, and how near is near
	// enough. The goal may be null, for a mere place.
	//
	// Two bodies meet before their middles do: a building may be wider than the distance to keep from it. So who has
	// run into his goal goes by the gap between them, for as long as nothing else stands there.
	double out_of_reach_by(Node *p_body, Node *p_goal, double p_distance, double p_within);
	// For a way that ends short of the goal, as at the edge of the navigation ground around a building: the gap counts
	// there as well.
	void note_end_of_way() { has_met = true; }
	// True at each arrival. Whoever follows somebody who walks on is out of reach and there again all the time: a step
	// or two is no leaving.
	bool is_news(double p_out_of_reach_by, double p_speed, double p_delta);

private:
	uint64_t goal = 0;
	bool has_met = false;
	bool is_there = false;
};

} // namespace godot
