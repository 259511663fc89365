/*
 * Changes one value of a 3D world's Environment, at once or as a fade. set_environment finds the
 * node that holds the Environment and gives up with a warning if nothing there can be changed. It
 * then prepares the feature that the value belongs to, and only after that hands over the goal,
 * since a fade has to set out from the prepared value. Fog takes its own path, as two values have
 * to move together. The properties table is indexed by Property, so its rows must stay in the
 * order of the enum.
 */
#include "environments.hpp"
#include "fade_settings.hpp"

#include "toolbox/nodes/class_search.hpp"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/world_environment.hpp>

using namespace godot;

// The numbers pick a message from warnings[] in _warn_environment, so both lists have to keep the
// same order.
enum { NO_ENVIRONMENT, NO_HOLDER, NONE_IN_SCENE, SHOWS_CANVAS, LIT_BY_BACKGROUND };

class TWSetEnvironmentAction : public FadingAction {
	TW_KIND(TWSetEnvironmentAction, TWMachineAction,
			"Change the fog, the ambient light, the glow or the background of a 3D world, at once or over time: let fog roll in, or day turn to night. The Environment saved in the project stays as it is.")

	TW_ENUM(Property, FOG_DENSITY, FOG_LIGHT_COLOR, AMBIENT_LIGHT_COLOR, AMBIENT_LIGHT_ENERGY, GLOW_INTENSITY,
			BACKGROUND_COLOR, BACKGROUND_ENERGY_MULTIPLIER)

	NodePath environment_path;
	Property property = FOG_DENSITY;
	Color color = Color(0.62, 0.68, 0.78);
	double fog_density = 0.02;
	double ambient_light_energy = 1;
	double glow_intensity = 0.8;
	double background_energy_multiplier = 1;

	String summary_default() const override;

	// Keeps a stored number that is out of range from reading past properties[]: 9 becomes 6, the
	// background energy multiplier, and -1 becomes 0, the fog density.
	Property picked() const { return CLAMP(property, FOG_DENSITY, BACKGROUND_ENERGY_MULTIPLIER); }
	Variant goal() const;

	TW_BOUND(static TypedArray<int>, colours) {
		return { int64_t(FOG_LIGHT_COLOR), int64_t(AMBIENT_LIGHT_COLOR), int64_t(BACKGROUND_COLOR) };
	}

	TW_WARNING(_warn_environment, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Set Environment on {machine}: {node} has no Environment to change. Give it one in the Inspector under Environment.",
			"Set Environment on {machine}: {node} is neither a WorldEnvironment nor a Camera3D, so it has no Environment to change. Pick one under Environment, or leave it empty for the one the game is shown with.",
			"Set Environment on {machine}: there is no WorldEnvironment in the scene to change. Add one to the scene, or pick a Camera3D with an Environment of its own under Environment.",
			"Set Environment on {machine}: {node} shows the 2D game as its background, so it has no background colour to change. The colour behind a 2D game is Default Clear Color, under Rendering > Environment in the Project Settings.",
			"Set Environment on {machine}: the ambient light of {node} comes from its background, so Ambient Light Energy changes nothing that can be seen. Give it a colour of its own with Ambient Light Color first, or change Background Energy Multiplier.",
		};
		report_warning(warnings, which, m, index, { { "node", node } });
	}
};

// By Property.
static constexpr struct {
	const char *name;
	const char *in_words;
	// Null for a colour.
	double TWSetEnvironmentAction::*setting;
} properties[] = {
	{ "fog_density", "fog density", &TWSetEnvironmentAction::fog_density },
	{ "fog_light_color", "fog colour", nullptr },
	{ "ambient_light_color", "ambient light colour", nullptr },
	{ "ambient_light_energy", "ambient light energy", &TWSetEnvironmentAction::ambient_light_energy },
	{ "glow_intensity", "glow intensity", &TWSetEnvironmentAction::glow_intensity },
	{ "background_color", "background colour", nullptr },
	{ "background_energy_multiplier", "background energy multiplier",
			&TWSetEnvironmentAction::background_energy_multiplier },
};

Variant TWSetEnvironmentAction::goal() const {
	// A row with a member pointer takes its number from that setting, and one with null takes the
	// shared color. The ranges below hold only in the Inspector, so a negative number from
	// elsewhere is raised here: a fog_density of -0.5 gives 0.
	const auto setting = properties[picked()].setting;
	return setting ? Variant(std::fmax(this->*setting, 0.0)) : Variant(color);
}

String TWSetEnvironmentAction::summary_default() const {
	const String whose = environment_path.is_empty() ? String() : vformat("%s's ", name_in_line(environment_path));
	// The words are looked up only while property is in range. Otherwise picked() differs from it,
	// and the name is left out rather than read from outside the table.
	return vformat("Set %s%s to %s%s", whose, property == picked() ? properties[property].in_words : "", said(goal()),
			over_seconds(duration));
}

// The one that the game is shown with.
static Node *shown_holder(Work<TWSetEnvironmentAction> &work) {
	SceneTree *tree = work.tree();
	if (!tree) {
		return nullptr;
	}
	// A camera comes before a WorldEnvironment because in Godot a camera's own Environment
	// overrides the world's.
	Node *holder = camera_with_environment(work.machine);
	holder = holder ? holder : self_or_first_below(tree->get_current_scene(), { "WorldEnvironment" });
	return holder ? holder : self_or_first_below(tree->get_root(), { "WorldEnvironment" });
}

// A value shows only once its feature is on. A glow that was off begins from nothing.
static void make_it_show(Environment &environment, const TWSetEnvironmentAction &action) {
	switch (action.picked()) {
		case TWSetEnvironmentAction::GLOW_INTENSITY:
			// At a goal of 0 a glow that is off stays off. Otherwise the intensity drops to 0
			// before the glow comes on, so a change to 0.8 climbs from 0 and not from whatever
			// number was stored.
			if (!environment.is_glow_enabled() && action.glow_intensity > 0) {
				environment.set_glow_intensity(0);
				environment.set_glow_enabled(true);
			}
			break;
		case TWSetEnvironmentAction::AMBIENT_LIGHT_COLOR:
			environment.set_ambient_source(Environment::AMBIENT_SOURCE_COLOR);
			break;
		case TWSetEnvironmentAction::BACKGROUND_COLOR:
			environment.set_background(Environment::BG_COLOR);
			break;
		default:
			break;
	}
}

// However thin the fog is, the engine hides the sky in it by a share of its own. That has to come and go with the fog.
static std::vector<PropertyChange> fog_changes(const Ref<Environment> &environment, double density) {
	const StringName &full_share = TW_NAME("tarnwick_fog_sky_affect");
	// Recorded once, before the share is touched, as later calls may find it at 0 or halfway
	// through a fade. With a share of 1, thinning the fog to 0 takes it to 0, and the next change
	// to 0.02 still knows to bring back 1.
	if (!environment->has_meta(full_share)) {
		environment->set_meta(full_share, environment->get_fog_sky_affect());
	}
	if (!environment->is_fog_enabled() && density > 0) {
		environment->set_fog_density(0);
		environment->set_fog_sky_affect(0);
		environment->set_fog_enabled(true);
	}
	return { { environment, "fog_density", density },
		{ environment, "fog_sky_affect", density > 0 ? environment->get_meta(full_share) : Variant(0.0) } };
}

// A sky lights by itself, or together with the ambient light's own colour.
static bool has_own_ambient_light(const Environment &environment) {
	const Environment::AmbientSource source = environment.get_ambient_source();
	// With the background as the source and a sky behind it, a contribution of 0.7 leaves room for
	// the ambient colour and gives true, while 1 gives false. A plain colour background gives
	// false as well.
	const bool is_lit_by_sky = source == Environment::AMBIENT_SOURCE_SKY ||
			(source == Environment::AMBIENT_SOURCE_BG && environment.get_background() == Environment::BG_SKY);
	return source == Environment::AMBIENT_SOURCE_COLOR ||
			(is_lit_by_sky && environment.get_ambient_light_sky_contribution() < 1);
}

static void set_environment(Work<TWSetEnvironmentAction> &work) {
	Node *holder = work->environment_path.is_empty() ? shown_holder(work) : work.node(work->environment_path);
	// A cast of null gives null, so a missing node ends up here too. The warning then depends on
	// whether there was a holder at all.
	if (!Object::cast_to<WorldEnvironment>(holder) && !Object::cast_to<Camera3D>(holder)) {
		return TW_GIVE_UP(work, _warn_environment, holder ? NO_HOLDER : NONE_IN_SCENE, holder);
	}
	const Ref<Environment> environment = own_environment_of(holder);
	if (environment.is_null()) {
		return TW_GIVE_UP(work, _warn_environment, NO_ENVIRONMENT, holder);
	}
	// Has to come before make_it_show, which would replace the canvas with a plain colour and so
	// take the 2D game out of the background.
	if (work->picked() == TWSetEnvironmentAction::BACKGROUND_COLOR &&
			environment->get_background() == Environment::BG_CANVAS) {
		return TW_GIVE_UP(work, _warn_environment, SHOWS_CANVAS, holder);
	}
	const Pace pace = work->pace("tarnwick_environment_tween_");
	if (work->picked() == TWSetEnvironmentAction::FOG_DENSITY) {
		change_together(work, fog_changes(environment, work->goal()), pace, holder);
		return;
	}
	// Only a warning: the energy is still set below, and will show once the ambient light has a
	// colour of its own.
	if (work->picked() == TWSetEnvironmentAction::AMBIENT_LIGHT_ENERGY && !has_own_ambient_light(*environment.ptr())) {
		TW_WARN(work, _warn_environment, LIT_BY_BACKGROUND, holder);
	}
	make_it_show(*environment.ptr(), *work);
	change_property(work, environment.ptr(), properties[work->picked()].name, work->goal(), pace, holder);
}

TW_DESCRIBE(TWSetEnvironmentAction) {
	kind.enter<set_environment>();

	TW_SETTING(environment_path,
			"A WorldEnvironment, or a Camera3D with an Environment of its own. Leave empty for the one the game is shown with.");
	TW_SETTING(property,
			"What to change. Fog and glow are switched on if they are off, and a colour takes the place of the sky.");
	// These three have to be the ones with a null setting in properties[], because goal() reads
	// color for exactly those.
	TW_SETTING(color, "The colour it becomes.")
			.shown_for<&self_type::property, FOG_LIGHT_COLOR, AMBIENT_LIGHT_COLOR, BACKGROUND_COLOR>();
	TW_SETTING(fog_density, "How thick the fog is. 0.01 is a haze, 0.1 hides what is a few steps away.")
			.range("0,1,0.001,or_greater,hide_slider")
			.shown_for<&self_type::property, FOG_DENSITY>();
	TW_SETTING(ambient_light_energy,
			"How bright the light is that comes from all around, and so how bright the shadows are.")
			.range("0,16,0.01,hide_slider")
			.shown_for<&self_type::property, AMBIENT_LIGHT_ENERGY>();
	TW_SETTING(glow_intensity, "How strongly bright things glow.")
			.range("0,8,0.01,hide_slider")
			.shown_for<&self_type::property, GLOW_INTENSITY>();
	TW_SETTING(background_energy_multiplier, "How bright the sky or the background is. 1 is as it was made.")
			.range("0,16,0.01,hide_slider")
			.shown_for<&self_type::property, BACKGROUND_ENERGY_MULTIPLIER>();
	TW_SETTING(duration, "Seconds the change takes. 0 changes it at once.").seconds();
	describe_fade(kind);
}
