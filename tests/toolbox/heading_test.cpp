/*
 * Runs turn_toward over a table of turns in degrees and compares the node's own rotation, which is
 * relative to its parent, rounded to whole degrees.
 */
#include "support/designs.hpp"
#include "support/test.hpp"

#include "toolbox/motion/facing.hpp"
#include "toolbox/motion/heading.hpp"

using namespace godot;

TEST("A 2D node turns the short way, however it or its parent is turned or mirrored") {
	// From 170 to -170 the short way is 20 through 180, so half of it ends at 180; 725 goes back
	// by 5 to 720, not to 0.
	const struct {
		double parent;
		Vector2 scale;
		double from, toward, weight, to;
	} turns[] = {
		{ 0, { 1, 1 }, 170, -170, 0.5, 180 },
		{ 0, { 1, 1 }, 725, 0, 1, 720 },
		{ 90, { 1, 1 }, -90, 90, 1, 0 },
		{ 0, { -1, 1 }, 0, 90, 1, 90 },
		{ 0, { 1, -1 }, 30, 0, 0, 30 },
	};
	for (const auto &turn : turns) {
		Node *parent = test::in_tree(test::node("Node2D", "Parent", { { "rotation", Math::deg_to_rad(turn.parent) } }));
		Node2D *node = test::in_tree(memnew(Node2D), parent);
		node->set_scale(turn.scale);
		node->set_rotation(Math::deg_to_rad(turn.from));
		turn_toward(node, Vector2::from_angle(Math::deg_to_rad(turn.toward)), turn.weight);
		CHECK_EQ(Math::round(Math::rad_to_deg(double(node->get_rotation()))), turn.to);
	}
}
