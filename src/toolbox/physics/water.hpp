#pragma once

#include "base/few_list.hpp"
#include "machine/machine_base.hpp"

namespace godot {

// Water is any area in the group "water", and whichever area is named as water. In 2D down is where y grows.

// The node itself when it is an area, else its first child that is water.
Node *water_area_of(Node *node);

// The waters that somebody may be in: the one that a setting names, or all there are.
struct Water {
	// As the warnings count them.
	enum Trouble { NONE_THERE, NO_WATER, NOT_MONITORING, NO_PLACE, NO_TROUBLE };

	Trouble trouble = NO_TROUBLE;
	// Whom a warning about it names.
	Node *named = nullptr;
	FewList<Node *, 4> areas;

	static Water find(TWMachineBase *machine, Node *who, const NodePath &water_path);
	// The second half of a warning.
	static String words_for(int32_t trouble, const Node *node);
};

// How far below the surface somebody is, in metres or pixels. What is above it counts as less than 0.
struct Dip {
	double feet = 0;
	double head = 0;
};
// False for whoever isn't in the water.
bool find_dip(Node *who, Node *water, Dip &r_dip);

} // namespace godot
