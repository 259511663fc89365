#include "lights.hpp"

#include "kind/kind.hpp"

#include <cmath>

namespace godot {

enum { NO_LIGHT, NEVER_DRAWN, HIDDEN_ALREADY };

class TWFlickerAction : public TWMachineAction {
	TW_KIND(TWFlickerAction, TWMachineAction)

public:
	TW_ENUM(Property, VISIBLE, ENERGY)

	NodePath node_path;
	Property property = VISIBLE;
	double flicker = 0.3;

	String summary_default() const override {
		return vformat(property == ENERGY ? "Flicker %s's energy by %s" : "Flicker %s in and out of sight by %s",
				name_in_line(node_path, property == VISIBLE ? "Self" : "the light"), number(flicker));
	}
	bool uses_run_mode_default() const override { return false; }

	void _warn_flicker(TWMachineBase *m, int32_t index, int32_t which, Node *node) const {
		static constexpr Warning warnings[] = {
			{ NO_LIGHT,
					"Flicker on {machine}: there is no light here to flicker. Pick a PointLight2D, OmniLight3D, SpotLight3D or another light under Node." },
			{ NEVER_DRAWN,
					"Flicker on {machine}: {node} cannot be hidden, so it cannot flicker. Pick something drawn, such as a sprite, a mesh or a light, under Node." },
			{ HIDDEN_ALREADY,
					"Flicker on {machine}: {node} is out of sight already, so it stays out of sight rather than flicker. Show it first with Set Visible." },
		};
		report_warning(warnings, which, m, index, { { "node", node ? Variant(node) : Variant("the node") } });
	}
};

// The stronger the flicker, the shorter it stays lit and the longer dark.
static double seconds_until_blink(bool is_shown, double strength) {
	return is_shown ? UtilityFunctions::randf_range(0.04, std::fmax(1 - strength, 0.0) * 2.5 + 0.1)
					: UtilityFunctions::randf_range(0.03, std::fmin(strength, 1.0) * 0.07 + 0.03);
}

// Three waves that never fall into step, as a flame doesn't.
static double share_of_energy(double time, double phase, double strength) {
	const double wave = 0.5 * std::sin(7.3 * time + phase) + 0.3 * std::sin(13.1 * time + 2 * phase) +
			0.2 * std::sin(29.7 * time + 3 * phase);
	return std::fmax(1 - 0.35 * strength * (0.5 + 0.5 * wave), 0.0);
}

// What "was" tells what flickers, whatever the setting has become since.
static bool blinks(const Variant &was) {
	return was.get_type() == Variant::BOOL;
}

static void start(Work<TWFlickerAction> &work) {
	const bool wavers = work->property == TWFlickerAction::ENERGY;
	Node *node = wavers ? find_light(work, work->node_path) : work.node(work->node_path);
	if (!Object::cast_to<CanvasItem>(node) && !Object::cast_to<Node3D>(node)) {
		return TW_WARN(work, _warn_flicker, wavers ? NO_LIGHT : NEVER_DRAWN, node);
	}
	const Variant was = node->get(wavers ? light_energy_name(node) : TW_NAME("visible"));
	Dictionary &memory = work.memory();
	memory[TW_NAME("node")] = node;
	memory[TW_NAME("time")] = 0.0;
	memory[TW_NAME("seed")] = UtilityFunctions::randf() * 100;
	memory[TW_NAME("was")] = was;
	if (!wavers) {
		memory[TW_NAME("next")] = seconds_until_blink(true, work->flicker);
		if (!as_truth(was)) {
			TW_WARN(work, _warn_flicker, HIDDEN_ALREADY, node);
		}
	}
}

static void go_on(Work<TWFlickerAction> &work, double delta) {
	Dictionary &memory = work.memory();
	Node *node = as_node(memory[TW_NAME("node")]);
	if (!node) {
		return;
	}
	Variant &clock = memory[TW_NAME("time")];
	const double time = double(clock) + delta;
	clock = time;
	const Variant was = memory[TW_NAME("was")];
	const double strength = work->flicker;
	if (!blinks(was)) {
		set_light_energy(node, float(double(was) * share_of_energy(time, memory[TW_NAME("seed")], strength)));
	} else if (strength > 0 && bool(was) && double(memory[TW_NAME("next")]) <= time) {
		const bool shows = !bool(node->get(TW_NAME("visible")));
		memory[TW_NAME("next")] = time + seconds_until_blink(shows, strength);
		node->set(TW_NAME("visible"), shows);
	}
}

static void put_back(Work<TWFlickerAction> &work) {
	Dictionary &memory = work.memory();
	if (Node *node = as_node(memory[TW_NAME("node")])) {
		const Variant was = memory[TW_NAME("was")];
		node->set(blinks(was) ? TW_NAME("visible") : light_energy_name(node), was);
	}
}

TW_DESCRIBE(TWFlickerAction) {
	kind.category("effects");
	kind.help(
			"Make something blink at random, as a broken sign does, or a light waver like a flame, for as long as the state runs. Afterwards it is as it was before.");
	kind.enter<start>();
	kind.update<go_on>();
	kind.exit<put_back>();

	TW_SETTING(node_path).help(
			"What flickers. Leave empty for Self, or with Energy for the first light on or under it.");
	TW_SETTING(property).help("Visible blinks it in and out of sight. Energy makes a light brighter and dimmer.");
	TW_SETTING(flicker)
			.range("0,1,0.01,hide_slider")
			.help("How strongly, from 0 for not at all to 1: how often it blinks, or how deep the light dips.");

	TW_WARNING(_warn_flicker, "which", "node");
}

} // namespace godot
