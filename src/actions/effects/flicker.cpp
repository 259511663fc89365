/*
 * Makes a node blink, or a light's energy waver, by showing a changing share of it through a
 * Claim. start picks the node and the way it flickers and fills Memory, go_on advances the clock
 * there and shows the next share, and put_back ends the claim. The property itself is not written
 * here, which is why Memory holds no old value to restore.
 */
#include "lights.hpp"

#include "base/dice.hpp"
#include "kind/kind.hpp"
#include "toolbox/nodes/claims.hpp"

using namespace godot;

enum { NO_LIGHT, NEVER_DRAWN, HIDDEN_ALREADY };

class TWFlickerAction : public TWMachineAction {
	TW_KIND(TWFlickerAction, TWMachineAction,
			"Make something blink at random, as a broken sign does, or a light waver like a flame, for as long as the state runs. Afterwards it is as it was before.")

	TW_ENUM(Property, VISIBLE, ENERGY)

	NodePath node_path;
	Property property = VISIBLE;
	double flicker = 0.3;

	struct Memory {
		// How much of it there is: its energy, or whether it can be seen.
		Claim share;
		// Settled in start, as the claim is on one property: go_on follows this and not the
		// setting.
		bool blinks = false;
		double time = 0;
		// Where a flame's waves begin, or when the next blink is due.
		double phase = 0;
		double next = 0;
	};

	String summary_default() const override {
		return vformat(property == ENERGY ? "Flicker %s's energy by %s" : "Flicker %s in and out of sight by %s",
				name_in_line(node_path, property == VISIBLE ? "Self" : "the light"), number(flicker));
	}

	TW_WARNING(_warn_flicker, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Flicker on {machine}: there is no light here to flicker. Pick a PointLight2D, OmniLight3D, SpotLight3D or another light under Node.",
			"Flicker on {machine}: {node} cannot be hidden, so it cannot flicker. Pick something drawn, such as a sprite, a mesh or a light, under Node.",
			"Flicker on {machine}: {node} is out of sight already, so it stays out of sight rather than flicker. Show it first with Set Visible.",
		};
		report_warning(warnings, which, m, index, { { "node", node ? Variant(node) : Variant("the node") } });
	}
};

// The stronger the flicker, the shorter it stays lit and the longer dark.
static double seconds_until_blink(bool is_shown, double strength) {
	// At strength 0.3 the bounds are 0.04 to 1.85 seconds lit and 0.03 to 0.051 dark. At 1 both
	// upper bounds are 0.1. A strength above 1 changes nothing more, so the upper bound cannot
	// drop below the lower.
	return is_shown ? roll_for_show(0.04, std::fmax(1 - strength, 0.0) * 2.5 + 0.1)
					: roll_for_show(0.03, std::fmin(strength, 1.0) * 0.07 + 0.03);
}

// Three waves that never fall into step, as a flame doesn't.
static double share_of_energy(double time, double phase, double strength) {
	// The weights add up to 1, so the wave stays within -1 and 1, and the share between 1 - 0.35 *
	// strength and 1: down to 0.895 at strength 0.3, to 0.65 at 1. The light dims but gets no
	// brighter than it was.
	const double wave = 0.5 * std::sin(7.3 * time + phase) + 0.3 * std::sin(13.1 * time + 2 * phase) +
			0.2 * std::sin(29.7 * time + 3 * phase);
	return std::fmax(1 - 0.35 * strength * (0.5 + 0.5 * wave), 0.0);
}

static void start(Work<TWFlickerAction> &work) {
	const bool wavers = work->property == TWFlickerAction::ENERGY;
	Node *node = wavers ? find_light(work, work->node_path) : work.node(work->node_path);
	if (!Object::cast_to<CanvasItem>(node) && !Object::cast_to<Node3D>(node)) {
		return TW_WARN(work, _warn_flicker, wavers ? NO_LIGHT : NEVER_DRAWN, node);
	}
	auto &own = work.own();
	own.blinks = !wavers;
	own.phase = roll_for_show(0, 100);
	own.next = seconds_until_blink(true, work->flicker);
	own.share = Claim(node, wavers ? light_energy_name(node) : TW_NAME("visible"), 1.0, Claim::SHARE);
	if (!wavers && !as_truth(value_underneath(node, TW_NAME("visible")))) {
		TW_WARN(work, _warn_flicker, HIDDEN_ALREADY, node);
	}
}

static void go_on(Work<TWFlickerAction> &work, double delta) {
	auto &own = work.own();
	const double strength = work->flicker;
	own.time += delta;
	if (!own.blinks) {
		own.share.show(share_of_energy(own.time, own.phase, strength));
	} else if (strength > 0 && own.next <= own.time) {
		// The claim begins at 1, so the first blink hides. The next one is counted from now and
		// not from when this was due, so a long frame gives one blink and no burst.
		const bool shows = !as_truth(own.share.value());
		own.next = own.time + seconds_until_blink(shows, strength);
		own.share.show(shows);
	}
}

static void put_back(Work<TWFlickerAction> &work) {
	work.own().share.end();
}

TW_DESCRIBE(TWFlickerAction) {
	kind.enter<start>();
	kind.update<go_on>();
	kind.exit<put_back>();

	TW_SETTING(node_path, "What flickers. Leave empty for Self, or with Energy for the first light on or under it.");
	TW_SETTING(property, "Visible blinks it in and out of sight. Energy makes a light brighter and dimmer.");
	TW_SETTING(flicker, "How strongly, from 0 for not at all to 1: how often it blinks, or how deep the light dips.")
			.range("0,1,0.01,hide_slider");
}
