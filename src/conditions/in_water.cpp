/*
 * Answers whether a node is in water to a chosen depth. Water::find gathers the areas to look at,
 * find_dip measures the node against one of them, and depth_of picks the measure that the setting
 * asks for. One area that is deep enough settles it. Trouble met during the search is passed with
 * its node through TW_REFUSE to the warning, which gets its words from Water.
 */
#include "kind/kind.hpp"
#include "toolbox/physics/water.hpp"

using namespace godot;

class TWInWaterCondition : public TWMachineCondition {
	TW_KIND(TWInWaterCondition, TWMachineCondition,
			"True while someone is in the water, as deep as you choose. Think of a player who wades slower once the water is waist deep, a splash as their feet go in, or an air bar that runs down while their head is under. Works in 2D and in 3D. Water is an Area2D or an Area3D. A Terrain's lake or sea is already water, and so is any Area you put in the group water. Who is in it is Godot's own answer, so water of any shape works. How deep is measured from the top of the water to Who's own collision shapes, the bottom of them for its feet, the middle for its waist and the top for its head. A node with no shapes is measured at its place. What happens next is yours to build, with the states and actions you already have. Swim lets a character move through the water, and Get Water Depth says how deep it is.")

	TW_ENUM(HowDeep, FEET_IN_WATER, WAIST_DEEP, HEAD_UNDER)

	NodePath node_path;
	NodePath water_path;
	HowDeep how_deep = FEET_IN_WATER;

	String summary_default() const override {
		const char *caption = how_deep == HEAD_UNDER ? "%s has its head under %s"
				: how_deep == WAIST_DEEP			 ? "%s is waist deep in %s"
													 : "%s has its feet in %s";
		return vformat(caption, name_in_line(node_path), name_in_line(water_path, "the water"));
	}
	bool wants_physics_default() const override { return true; }

	TW_WARNING(_warn_in_water, TWMachineBase *m, int32_t which, Node *node) {
		report_warning("In Water on {machine}: {trouble}", m, { { "trouble", Water::words_for(which, node) } });
	}
};

// Above 0 counts as under the surface. The waist is taken as half way between feet and head, so
// feet at 1.2 and head at -0.6 give 0.3, which is waist deep but not head under.
static double depth_of(const Dip &dip, TWInWaterCondition::HowDeep how_deep) {
	switch (how_deep) {
		case TWInWaterCondition::FEET_IN_WATER:
			return dip.feet;
		case TWInWaterCondition::WAIST_DEEP:
			return (dip.feet + dip.head) / 2;
		default:
			return dip.head;
	}
}

static bool is_that_deep(Question<TWInWaterCondition> &question) {
	Node *who = question.node(question->node_path);
	const Water water = Water::find(question.machine, who, question->water_path);
	// This comes before the loop so that a failed search is reported. A search without trouble
	// that finds no areas just falls through to a quiet no.
	if (water.trouble != Water::NO_TROUBLE) {
		return TW_REFUSE(question, _warn_in_water, water.trouble, water.named);
	}
	for (Node *area : water.areas) {
		Dip dip;
		// dip is read only once find_dip has said yes, and each area starts with a fresh one.
		// Depths of overlapping areas are not added up, so each has to be deep enough by itself.
		if (find_dip(who, area, dip) && depth_of(dip, question->how_deep) > 0) {
			return true;
		}
	}
	return false;
}

TW_DESCRIBE(TWInWaterCondition) {
	kind.check<is_that_deep>();

	TW_SETTING(node_path, "Who to ask about. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(water_path,
			"The water to ask about, an Area2D or an Area3D, or a Terrain with a lake or sea. Leave empty for any water in the level, which is every Area in the group water.");
	TW_SETTING(how_deep,
			"How deep counts as in the water. Feet In Water is as soon as Who's feet are in it, Waist Deep is when the water reaches Who's middle, and Head Under is when it is over Who's head.");
}
