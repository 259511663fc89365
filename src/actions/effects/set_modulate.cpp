/*
 * Changes the tint or the transparency of a canvas item, a 3D sprite or a 3D label, at once or
 * over time. On entering, tint asks find_tinted for the node, gathers one or two property changes
 * and hands them to change_together with the action's pace. The test in can_tint decides which
 * named node find_tinted accepts, and is also registered as a native helper. Where no node can be
 * tinted, the action gives up with one of two warnings.
 */
#include "fade_settings.hpp"

#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/sprite_base3d.hpp>

using namespace godot;

enum { NO_COLOUR, NOTHING_TO_TINT };

class TWSetModulateAction : public FadingAction {
	TW_KIND(TWSetModulateAction, TWMachineAction,
			"Tint a sprite, a shape, a Control, a 3D sprite or a 3D label, or make it see-through, at once or over time: flash red on a hit, fade a ghost away.")

	TW_ENUM(Property, MODULATE, SELF_MODULATE)
	TW_ENUM(Change, ALL, COLOR, ALPHA)

	NodePath node_path;
	Property property = MODULATE;
	Change change = ALL;
	Color color = Color(1.0, 0.35, 0.35);
	// Counts when change is ALPHA. Otherwise the alpha inside color is the one that matters.
	double alpha = 1;

	String summary_default() const override {
		const String what =
				vformat("%s's %s", name_in_line(node_path), property == SELF_MODULATE ? "Self Modulate" : "Modulate");
		// A COLOR change leaves the transparency alone, so the colour is described with its alpha
		// put to 1.
		const String to = change == ALPHA ? " alpha to " + number(alpha)
				: change == COLOR		  ? " colour to " + said(Color(color, 1))
										  : " to " + said(color);
		return "Set " + what + to + over_seconds(duration);
	}

	// The colour, how see-through it is, or both.
	const StringName &property_to_change(bool only_itself) const {
		// The rows follow the order of Change and the columns the flag: COLOR with only_itself
		// true reads names[1][1], "self_modulate:rgb". A new kind of change needs its row at the
		// same index.
		static CachedName names[][2] = { { CachedName("modulate"), CachedName("self_modulate") },
			{ CachedName("modulate:rgb"), CachedName("self_modulate:rgb") },
			{ CachedName("modulate:a"), CachedName("self_modulate:a") } };
		// A number that is neither COLOR nor ALPHA falls back to the first row, so it cannot index
		// past the table.
		return names[is_any_of(change, COLOR, ALPHA) ? change : ALL][only_itself].get();
	}
	// The separate alpha is held between 0 and 1: 1.5 becomes 1 and -0.2 becomes 0. The one in
	// color passes as it is.
	double wanted_alpha() const { return change == ALPHA ? std::fmin(std::fmax(alpha, 0.0), 1.0) : color.a; }

	TW_BOUND(static bool, can_tint, Node *node) {
		return as_class<CanvasItem>(node) || as_class<SpriteBase3D>(node) || as_class<Label3D>(node);
	}

	TW_WARNING(_warn_modulate, TWMachineBase *m, int32_t index, int32_t which, Node *named) {
		report_warning(which == NO_COLOUR
						? "Set Modulate on {machine}: {node} is a {class}, which has no colour to tint, so nothing changed. Pick a sprite, a shape, a Control, a 3D sprite or a 3D label under Node. A 3D model is coloured with Set Material Color."
						: "Set Modulate on {machine}: there is nothing here to tint. Pick a sprite, a shape, a Control, a 3D sprite or a 3D label under Node.",
				m, index, { { "node", named }, { "class", named ? named->get_class() : String() } });
	}
};

static Node *find_tinted(Work<TWSetModulateAction> &work) {
	Node *node = work.node(work->node_path);
	if (TWSetModulateAction::can_tint(node)) {
		return node;
	}
	// Reached when the node itself cannot be tinted. A sprite is looked for before a label, so it
	// wins where both could be found.
	Node *sprite = find_picked<SpriteBase3D>(work, work->node_path);
	return sprite ? sprite : find_picked<Label3D>(work, work->node_path);
}

static void tint(Work<TWSetModulateAction> &work) {
	Node *node = find_tinted(work);
	if (!node) {
		// An empty path names no node, so it gets the general warning; a named node of the wrong
		// class is reported together with its class.
		Node *named = work->node_path.is_empty() ? nullptr : work.node(work->node_path);
		return TW_GIVE_UP(work, _warn_modulate, named ? NO_COLOUR : NOTHING_TO_TINT, named);
	}
	// The 3D classes have no self_modulate, so for them Self Modulate falls back to modulate.
	const bool only_itself = work->property == TWSetModulateAction::SELF_MODULATE && as_class<CanvasItem>(node);
	std::vector<PropertyChange> changes;
	// The outline has a colour of its own, which would stay behind when the letters fade.
	const Label3D *label = as_class<Label3D>(node);
	if (label && work->change != TWSetModulateAction::COLOR) {
		const double now = lasting_value(node, TW_NAME("modulate:a"));
		const double outline = label->get_outline_modulate().a;
		const double goal = work->wanted_alpha();
		// Keeps the outline in proportion to the letters: with letters at 0.8, an outline at 0.4
		// and a goal of 0.4, it goes to 0.4 * 0.4 / 0.8 = 0.2. The result is capped at 1. Letters
		// at 0 give no ratio to divide by, so the outline takes the goal itself.
		changes.push_back({ node, "outline_modulate:a", now > 0 ? MIN(outline * goal / now, 1.0) : goal });
	}
	changes.push_back({ node, work->property_to_change(only_itself),
			work->change == TWSetModulateAction::ALPHA ? Variant(work->wanted_alpha()) : Variant(work->color) });
	change_together(work, changes, work->pace("tarnwick_modulate_tween"), node);
}

static const NativeHelperEntry can_tint_entry("set_modulate_can_tint", helper_of<&TWSetModulateAction::can_tint>);

TW_DESCRIBE(TWSetModulateAction) {
	kind.enter<tint>();

	TW_SETTING(node_path, "What to tint. Leave empty for Self, or in 3D the first sprite or label under it.");
	TW_SETTING(property, "Modulate tints the node and everything under it, Self Modulate only the node itself.");
	TW_SETTING(change, "All sets the whole colour. Color keeps how see-through it is, and Alpha changes only that.");
	TW_SETTING(color, "The tint. White is none.").hidden_for<&self_type::change, ALPHA>();
	TW_SETTING(alpha, "How solid it is, from 0 for invisible to 1.")
			.range("0,1,0.01,hide_slider")
			.shown_for<&self_type::change, ALPHA>();
	TW_SETTING(duration, "Seconds the change takes. 0 changes it at once.").seconds();
	describe_fade(kind);
}
