/*
 * Measures how far a node's feet are below the surface and stores the greatest depth found.
 * Water::find settles which areas count as water and what is wrong, if anything, and measure then
 * asks find_dip about each area. One warning at most is raised per run.
 */
#include "kind/kind.hpp"
#include "toolbox/physics/water.hpp"

using namespace godot;

// After the water's own troubles.
enum { NO_VARIABLE = 4 };

class TWGetWaterDepthAction : public PhysicsAction {
	TW_KIND(TWGetWaterDepthAction, TWMachineAction,
			"Read how deep someone is in the water, from the surface down to their feet, into a variable. Out of the water it is 0. Use it to slow a player down the deeper they wade, or to show how far below the surface a diver is. Works in 2D, in pixels, and in 3D, in metres. Water is an Area2D or an Area3D, as In Water finds it. A Terrain's lake or sea is already water, and so is any Area you put in the group water. Set Run Mode to Every Frame to keep the variable up to date while someone moves about.")

	NodePath node_path;
	NodePath water_path;
	StringName store_in;

	String summary_default() const override {
		const String who = name_in_line(node_path);
		return store_in.is_empty() ? vformat("Pick a variable for how deep %s is in the water", who)
								   : vformat("%s = how deep %s is in the water", store_in, who);
	}

	TW_WARNING(_warn_water_depth, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		// which carries either NO_VARIABLE or one of Water's own troubles, so the two sets of
		// numbers must not overlap.
		if (which == NO_VARIABLE) {
			report_warning(
					"Get Water Depth on {machine}: Store In is empty, so the depth goes nowhere. Pick a variable under Store In.",
					m, index);
		} else {
			report_warning("Get Water Depth on {machine}: {trouble}", m, index,
					{ { "trouble", Water::words_for(which, node) } });
		}
	}
};

static void measure(Work<TWGetWaterDepthAction> &work) {
	Node *who = work.node(work->node_path);
	const Water water = Water::find(work.machine, who, work->water_path);
	// With NO_PLACE nothing is stored at all, so the variable keeps its former value and does not
	// get a 0 that would read as out of the water. Other troubles still warn and then store a
	// depth.
	const bool has_place = water.trouble != Water::NO_PLACE;
	if (has_place && is_empty(work->store_in)) {
		TW_WARN(work, _warn_water_depth, NO_VARIABLE, who);
	} else if (water.trouble != Water::NO_TROUBLE) {
		TW_WARN(work, _warn_water_depth, water.trouble, water.named);
	}
	// Areas that overlap are not added up: depths of 0.5 and 1.2 give 1.2. Starting from 0 makes
	// that the answer when no area gives a dip, and keeps the result from going negative.
	double deepest = 0;
	for (Node *area : water.areas) {
		Dip dip;
		if (find_dip(who, area, dip)) {
			deepest = MAX(deepest, dip.feet);
		}
	}
	if (has_place) {
		work.store(work->store_in, deepest);
	}
}

TW_DESCRIBE(TWGetWaterDepthAction) {
	kind.does<measure>();

	TW_SETTING(node_path, "Who to measure. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(water_path,
			"The water to measure in, an Area2D or an Area3D, or a Terrain with a lake or sea. Leave empty for any water in the level, which is every Area in the group water.");
	TW_SETTING(store_in,
			"The float variable the depth goes into, in metres in 3D or pixels in 2D, or 0 out of the water.");
}
