#pragma once

#include "navigation_map.hpp"

namespace godot {

// What a navigation agent says in one frame of the way to a place.
struct Guidance {
	// Unless it answers, nothing else here is known but how near is near enough.
	MapState ground = MapState::NO_GROUND;
	// The agent's own wish.
	double near_enough = 0;
	bool is_reachable = false;
	// The agent counts its way as walked, to the place or as near to it as one gets.
	bool has_ended = false;
	// The next corner. Past the last one it is the place, if the way leads there, else the very end of the way until
	// the body stands on it. Nil when there is nowhere to go, and when there is no path: the ground may be for others
	// only.
	Variant next;
};

// To be asked in every frame of a walk, with what the slot knows of maps. The agent sends its signals meanwhile, and
// whoever hears them may have ended anything. A node of a script's that has an agent's methods will do.
Guidance ask_the_way(Node *agent, const Variant &place, bool in_2d, KnownMap &map);

// Gives an agent the place to find a way to. Unless forced, it keeps the way it has while it is aimed in every frame
// and the place hardly moves. A 3D agent learns how high above the ground its body is.
void aim_agent(Node *agent, const Variant &place, bool in_2d, KnownMap &map, bool force = false);

// Where the way from the agent's body to a place ends: how far from the place, and how far from the ground that is
// nearest to it. Nothing when there is no path. The map has to answer.
struct EndOfWay {
	double from_place = 0;
	double from_nearest_ground = 0;
};
std::optional<EndOfWay> end_of_way(Node *agent, const Variant &place);

// An agent turns to the next corner well before its body has come to one. This is the first that it leaves out so. Nil
// for a body that is past them, or on a straight.
Variant corner_cut_by(Node *agent);

} // namespace godot
