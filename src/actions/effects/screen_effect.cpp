/*
 * Changes the brightness, contrast or saturation of an environment, or the colour of the 2D
 * canvas. start chooses by the effect: tint looks for a CanvasModulate, while adjust prepares an
 * environment for the other three. Both pass their goal to change, which leaves the way there to
 * change_property. When there is nothing to change, each of them gives up with the same warning,
 * whose wording follows the effect.
 */
#include "environments.hpp"

#include "kind/kind.hpp"
#include "toolbox/input/pointer.hpp"
#include "toolbox/nodes/class_search.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/property_tween.hpp"

using namespace godot;

class TWScreenEffectAction : public TWMachineAction {
	TW_KIND(TWScreenEffectAction, TWMachineAction,
			"Change the look of the whole screen, at once or over time: drain the colour when the hero falls, dim it behind a menu, tint a 2D world blue for the night.")

	TW_ENUM(Effect, BRIGHTNESS, CONTRAST, SATURATION, TINT)

	Effect effect = SATURATION;
	double amount = 1;
	Color tint = Color(1, 1, 1, 1);
	double over_seconds = 0;

	String summary_default() const override {
		const String line = effect == TINT
				? vformat("Screen tint %s", said(tint))
				: vformat("Screen %s %s", label_of(text_of_enum(effect), effect).to_lower(), number(amount));
		return line + godot::over_seconds(over_seconds);
	}
	bool finishes_as_it_starts_default() const override { return over_seconds <= 0 && is_typed_in("over_seconds"); }

	TW_PLAIN_WARNING(_warn_screen,
			"Screen Effect on {machine}: there is no {what} in the scene to change. Add one to the scene.",
			{ "what", effect == TINT ? "CanvasModulate" : "WorldEnvironment with an Environment" })
};

static void change(Work<TWScreenEffectAction> &work, Object *screen, const char *property, const Variant &goal) {
	Pace pace = { work->over_seconds };
	pace.known_as = "tarnwick_environment_tween_";
	change_property(work, screen, property, goal, pace, work.machine);
}

static void tint(Work<TWScreenEffectAction> &work, SceneTree *tree) {
	// The first one in the order of the tree is used, and the node that the search starts from
	// counts too.
	Node *canvas = self_or_first_below(scene_or_root(tree), { "CanvasModulate" });
	if (!canvas) {
		return TW_GIVE_UP(work, _warn_screen);
	}
	change(work, canvas, "color", work->tint);
}

static void adjust(Work<TWScreenEffectAction> &work, SceneTree *tree, const char *property) {
	// A camera's own environment comes first, because the engine uses it in place of the one in
	// the WorldEnvironment.
	Node *camera = camera_with_environment(work.machine);
	Node *holder = camera ? camera : self_or_first_below(scene_or_root(tree), { "WorldEnvironment" });
	const Ref<Environment> environment = holder ? own_environment_of(holder) : Ref<Environment>();
	// Covers both a scene without any holder and a WorldEnvironment that has no environment set.
	if (environment.is_null()) {
		return TW_GIVE_UP(work, _warn_screen);
	}
	// The engine ignores all three values while adjustments are off, so without this the change
	// would not be seen.
	environment->set_adjustment_enabled(true);
	// A 2D game is drawn apart from the environment unless that has it as its background.
	Node *target = work.target();
	// A sky is left alone, as the canvas background would take its place.
	if (environment->get_background() != Environment::BG_SKY && is_2d_game(target ? target : work.machine)) {
		environment->set_background(Environment::BG_CANVAS);
	}
	change(work, environment.ptr(), property, work->amount);
}

static void start(Work<TWScreenEffectAction> &work) {
	SceneTree *tree = work.tree();
	if (!tree) {
		return TW_GIVE_UP(work, _warn_screen);
	}
	// In the order of the enum, since the effect is the index: SATURATION is 2 and gives
	// adjustment_saturation. TINT has to stay last, because the check below takes it as the end of
	// this list.
	static constexpr const char *const adjustments[] = { "adjustment_brightness", "adjustment_contrast",
		"adjustment_saturation" };
	if (work->effect == TWScreenEffectAction::TINT) {
		return tint(work, tree);
	}
	if (work->effect >= 0 && work->effect < TWScreenEffectAction::TINT) {
		return adjust(work, tree, adjustments[work->effect]);
	}
	// An effect outside the enum changes nothing, but the action still finishes.
	work.finish();
}

TW_DESCRIBE(TWScreenEffectAction) {
	kind.enter<start>();

	TW_SETTING(effect,
			"Brightness, Contrast and Saturation change the Environment of the camera or the WorldEnvironment. Tint changes the scene's CanvasModulate.");
	TW_SETTING(amount,
			"1 leaves the picture as it was made, less takes away and more adds. Saturation 0 is black and white.")
			.range("0,8,0.01,or_greater,hide_slider")
			.hidden_for<&self_type::effect, TINT>();
	TW_SETTING(tint, "The colour that the 2D world is tinted with. White takes the tint away.")
			.shown_for<&self_type::effect, TINT>();
	TW_SETTING(over_seconds, "Seconds the change takes. 0 changes it at once.").seconds();
}
