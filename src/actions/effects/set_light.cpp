/*
 * Switches a 2D or 3D light on or off, or changes one of its values, at once or over time.
 * set_light finds the light and splits by property: a switch goes through a Fading, which works on
 * the energy as well as the on and off flag, shadows flip in one step, and the rest are plain
 * property changes. Light2D and the 3D lights name the same things differently, so the names are
 * looked up per light in setting_for and shine_of.
 */
#include "fade_settings.hpp"
#include "lights.hpp"

#include "toolbox/nodes/fading.hpp"

#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/point_light2d.hpp>
#include <godot_cpp/classes/spot_light3d.hpp>

using namespace godot;

enum { NO_LIGHT, NO_RANGE };

class TWSetLightAction : public FadingAction {
	TW_KIND(TWSetLightAction, TWMachineAction,
			"Switch a 2D or 3D light on or off, or change its colour, energy, range or shadows, at once or over time: a torch, a lamp that dims, an alarm that turns the room red.")

	TW_ENUM(Property, ENABLED, COLOR, ENERGY, RANGE, SHADOW_ENABLED)
	TW_ENUM(Switch, ON, OFF, TOGGLE)

	NodePath light_path;
	Property property = ENABLED;
	Switch enabled = ON;
	Color color = Color(1.0, 0.8, 0.55);
	double energy = 1;
	double light_range = 3;
	bool shadow_enabled = true;

	String summary_default() const override {
		static constexpr const char *lines[] = { "Switch {on or off}{fade}", "Set {light}'s colour to {colour}{fade}",
			"Set {light}'s energy to {energy}{fade}", "Set {light}'s range to {range}{fade}",
			"{turn} shadows for {light}" };
		const String light = name_in_line(light_path, "the light");
		// Where the light reads Lamp, the three give "Switch Lamp on or off", "Switch off Lamp"
		// and "Switch on Lamp".
		const char *way = enabled == TOGGLE ? "%s on or off" : enabled == OFF ? "off %s" : "on %s";
		return line_for(property, lines,
				{ { "on or off", vformat(way, light) }, { "light", light }, { "colour", said(color) },
						{ "energy", number(energy) }, { "range", number(light_range) },
						{ "turn", shadow_enabled ? "Turn on" : "Turn off" }, { "fade", over_seconds(duration) } },
				ENABLED);
	}
	bool finishes_as_it_starts_default() const override {
		// Shadows can't fade, so they are done at once even while a duration set for another
		// property is still stored.
		return property == SHADOW_ENABLED || FadingAction::finishes_as_it_starts_default();
	}

	// A 2D light has a flag of its own for this, while a 3D one is on when it is visible. Only the
	// light's own flag is read, so a 3D lamp under a hidden parent still counts as on. Null gives
	// false.
	TW_BOUND(static bool, is_on, Node *light) {
		if (const Light2D *flat = Object::cast_to<Light2D>(light)) {
			return flat->is_enabled();
		}
		const Node3D *solid = Object::cast_to<Node3D>(light);
		return solid && solid->is_visible();
	}
	TW_BOUND(static void, set_on, Node *light, bool on) {
		if (Object::cast_to<Light2D>(light) || Object::cast_to<Node3D>(light)) {
			change_for_good(light, setting_for(light, ENABLED), on);
		}
	}
	// What the light calls it. Empty for the range of one that has none.
	TW_BOUND(static StringName, setting_for, Node *light, int64_t which);

	// The values are filled in for both messages, so the class has to allow for the null light
	// that comes with NO_LIGHT.
	TW_WARNING(_warn_light, TWMachineBase *m, int32_t index, int32_t which, Node *light) {
		report_warning(which == NO_LIGHT
						? "Set Light on {machine}: there is no light here to change. Pick a PointLight2D, DirectionalLight2D, OmniLight3D, SpotLight3D or DirectionalLight3D under Light."
						: "Set Light on {machine}: {light} is a {class}, which lights everything wherever it is, so it has no range to set. Use an OmniLight3D, a SpotLight3D or a PointLight2D for a light that reaches so far.",
				m, index, { { "light", light }, { "class", light ? light->get_class() : String() } });
	}
};

StringName TWSetLightAction::setting_for(Node *light, int64_t which) {
	const bool is_flat = Object::cast_to<Light2D>(light);
	switch (which) {
		case COLOR:
			return is_flat ? "color" : "light_color";
		case ENERGY:
			return light_energy_name(light);
		case RANGE:
			// A 2D light reaches as far as its texture, so a range of 3 draws that texture at
			// three times its size.
			if (Object::cast_to<PointLight2D>(light)) {
				return "texture_scale";
			}
			if (Object::cast_to<OmniLight3D>(light)) {
				return "omni_range";
			}
			// A directional light, 2D or 3D, ends here with an empty name, which makes change()
			// give up.
			return Object::cast_to<SpotLight3D>(light) ? "spot_range" : "";
		case SHADOW_ENABLED:
			return "shadow_enabled";
		default:
			return is_flat ? "enabled" : "visible";
	}
}

// Each Fading is built on the first call and shared by all lights of its side. The third name is
// the prefix in change() with the energy property added, so alter the two together.
static Fading &shine_of(const Node *light) {
	static Fading flat(
			{ "enabled", "energy", "tarnwick_light_fade_energy", "tarnwick_light_going", "tarnwick_light_energy" });
	static Fading solid({ "visible", "light_energy", "tarnwick_light_fade_light_energy", "tarnwick_light_going",
			"tarnwick_light_energy" });
	return Object::cast_to<Light2D>(light) ? flat : solid;
}

static void switch_light(Work<TWSetLightAction> &work, Node *light) {
	Fading &shine = shine_of(light);
	const bool was_on = shine.is_there(light);
	// Then it has been switched already.
	const bool goes_on = work.machine->goes_on_from_a_save();
	// For a toggle, a light that is on gives off on a fresh start, but on when going on from a
	// save, so that the toggle isn't undone.
	const bool on =
			work->enabled == TWSetLightAction::TOGGLE ? was_on == goes_on : work->enabled != TWSetLightAction::OFF;
	const Pace pace = work->pace();
	// A light that is already as wanted has nothing to fade, so the action ends without waiting
	// out the duration. A fade that is under way, or one resumed from a save, has to run on.
	if (pace.seconds > 0 && on == was_on && !goes_on && !shine.is_under_way(light)) {
		return work.finish();
	}
	const Ref<Tween> fade = pace.seconds > 0 ? tween_for(work.machine, light, pace) : Ref<Tween>();
	const EndedChange earlier(light, light_energy_name(light));
	if (fade.is_valid()) {
		shine.begin(light, on, fade, pace.seconds);
	} else {
		// Switching can set off handlers that free the light, so it is looked up again before
		// shine.end touches it.
		const HeldNode held(light);
		TWSetLightAction::set_on(light, on);
		if (held.get()) {
			shine.end(light);
		}
	}
	// Whoever saw it come on or go out may have freed the machine.
	if (work.machine_exists()) {
		finish_with_change(work, fade, pace);
	}
}

static void change(Work<TWSetLightAction> &work, Node *light, const Variant &goal) {
	const StringName property = TWSetLightAction::setting_for(light, work->property);
	if (property.is_empty()) {
		return TW_GIVE_UP(work, _warn_light, NO_RANGE, light);
	}
	change_property(work, light, property, goal, work->pace("tarnwick_light_fade_"));
}

static void set_light(Work<TWSetLightAction> &work) {
	Node *light = find_light(work, work->light_path);
	if (!light) {
		return TW_GIVE_UP(work, _warn_light, NO_LIGHT, light);
	}
	switch (work->property) {
		case TWSetLightAction::COLOR:
			return change(work, light, work->color);
		case TWSetLightAction::ENERGY:
			// Fading on or off moves the same energy property, so its Fading is told before the
			// energy is changed.
			shine_of(light).hold(light);
			return change(work, light, std::fmax(work->energy, 0.0));
		case TWSetLightAction::RANGE:
			return change(work, light, std::fmax(work->light_range, 0.0));
		case TWSetLightAction::SHADOW_ENABLED:
			// Light2D and Light3D share this name, so setting_for isn't needed. There is no tween
			// to wait for, hence the finish right away.
			change_for_good(light, TW_NAME("shadow_enabled"), work->shadow_enabled);
			return work.finish();
		default:
			return switch_light(work, light);
	}
}

static const NativeHelperEntry is_on_entry("set_light_is_on", helper_of<&TWSetLightAction::is_on>);
static const NativeHelperEntry set_on_entry("set_light_set_on", helper_of<&TWSetLightAction::set_on>);
static const NativeHelperEntry setting_for_entry("set_light_setting_for", helper_of<&TWSetLightAction::setting_for>);

TW_DESCRIBE(TWSetLightAction) {
	kind.enter<set_light>();

	TW_SETTING(light_path, "The light. Leave empty for Self, or the first light under it.");
	TW_SETTING(property, "What to change about it.");
	TW_SETTING(enabled,
			"Switch it on, off, or to the opposite of what it is now. With a Duration it fades, and keeps its energy for the next time it is on.")
			.shown_for<&self_type::property, ENABLED>();
	TW_SETTING(color, "The colour it shines in.").shown_for<&self_type::property, COLOR>();
	TW_SETTING(energy, "How bright it is. 1 is a usual light, 0 gives none.")
			.range("0,16,0.01,or_greater,hide_slider")
			.shown_for<&self_type::property, ENERGY>();
	TW_SETTING(light_range, "How far it reaches: metres in 3D, and in 2D how many times the size of its texture.")
			.amount()
			.shown_for<&self_type::property, RANGE>();
	TW_SETTING(shadow_enabled, "Whether things cast shadows in its light.")
			.shown_for<&self_type::property, SHADOW_ENABLED>();
	TW_SETTING(duration, "Seconds the change takes. 0 changes it at once.")
			.seconds()
			.hidden_for<&self_type::property, SHADOW_ENABLED>();
	// Matches finishes_as_it_starts_default in leaving out shadows, which change in one step.
	describe_fade<self_type>(
			kind, [](const self_type &action) { return action.property != SHADOW_ENABLED && action.duration > 0; });
}
