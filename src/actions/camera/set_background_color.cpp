/*
 * Changes the colour shown behind the scene, at once or through a tween. The action first finds
 * the Environment that the machine's view is drawn with, then settles whether the colour belongs
 * to that Environment or to the RenderingServer's clear colour. From there on a null Environment
 * stands for the clear colour, both in reading the colour to start from and in painting.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/nodes/property_tween.hpp"

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/rendering_server.hpp>
#include <godot_cpp/classes/world3d.hpp>

using namespace godot;

class TWSetBackgroundColorAction : public ActionThatEnds {
	TW_KIND(TWSetBackgroundColorAction, TWMachineAction,
			"Change the colour behind everything, where nothing else is drawn. Think of a sky that turns orange at sunset, a flash of red when the player is hit, a dark room when the lights go out, or a new colour for each level. At once, or eased over a number of seconds. In a 2D game it is Godot's clear colour, the one set in Project Settings under Rendering > Environment > Default Clear Color, and it stays changed into the next scene. In a 3D game with a WorldEnvironment whose Background Mode is Custom Color, it is that colour. With a sky there, no colour shows behind it, and a printed warning explains why.")

	Color color = Color(0.1, 0.1, 0.2);
	double over_seconds = 0.0;

	String summary_default() const override {
		return vformat("Background colour to %s%s", said(color), godot::over_seconds(over_seconds));
	}
	// Both halves are needed: a zero that isn't typed in doesn't count as finishing at the start.
	bool finishes_as_it_starts_default() const override { return over_seconds <= 0 && is_typed_in("over_seconds"); }

	TW_WARNING(_warn_background, TWMachineBase *m, int32_t index);
};

// The camera's own, or else the world's. A world without one is left to the project's fallback.
static Ref<Environment> environment_shown(const Node *node, bool or_fallback) {
	// Without a 3D camera the result is null, which set_background takes as the clear colour. A 2D
	// game ends up there.
	const Camera3D *camera = camera_showing(node);
	if (!camera) {
		return Ref<Environment>();
	}
	Ref<Environment> shown = camera->get_environment();
	const Ref<World3D> world = node->get_viewport()->find_world_3d();
	// The camera's own Environment wins, so the world is asked only when the camera has none.
	if (shown.is_null() && world.is_valid()) {
		shown = world->get_environment();
		if (shown.is_null() && or_fallback) {
			shown = world->get_fallback_environment();
		}
	}
	return shown;
}

static const char *background_in_words(const Ref<Environment> &environment) {
	// Null reaches the warning when the world's fallback stopped the action, since the warning's
	// lookup leaves the fallback out.
	if (environment.is_null()) {
		return "background";
	}
	switch (environment->get_background()) {
		case Environment::BG_SKY:
			return "sky";
		case Environment::BG_CANVAS:
			return "2D layer";
		case Environment::BG_CAMERA_FEED:
			return "camera feed";
		// set_background doesn't warn for the two colour modes, which leaves BG_KEEP for this
		// branch.
		default:
			return "picture kept from before";
	}
}

void TWSetBackgroundColorAction::_warn_background(TWMachineBase *m, int32_t index) const {
	report_warning(
			"Set Background Color on {machine}: the WorldEnvironment shows a {background} behind everything, so no colour can show there. Set its Background Mode to Custom Color or Clear Color.",
			m, index, { { "background", background_in_words(environment_shown(m, false)) } });
}

// Without an environment it is the clear colour.
static void paint(const Ref<Environment> &environment, const Color &colour) {
	if (environment.is_valid()) {
		environment->set_bg_color(colour);
	} else {
		RenderingServer::get_singleton()->set_default_clear_color(colour);
	}
}

static void set_background(Work<TWSetBackgroundColorAction> &work) {
	Ref<Environment> painted = environment_shown(work.machine, true);
	// In this mode the Environment's own bg_color isn't drawn. Dropping the reference turns the
	// owner, the starting colour and the painting to the RenderingServer together.
	if (painted.is_valid() && painted->get_background() == Environment::BG_CLEAR_COLOR) {
		painted.unref();
	}
	if (painted.is_valid() && painted->get_background() != Environment::BG_COLOR) {
		return TW_GIVE_UP(work, _warn_background);
	}
	Object *owner = painted.is_valid() ? static_cast<Object *>(painted.ptr()) : RenderingServer::get_singleton();
	const Pace pace = { work->over_seconds };
	const Ref<Tween> tween = pace.seconds > 0 ? tween_for(work.machine, work.machine, pace) : Ref<Tween>();
	// Stays ahead of keep_change, which files the new tween under the same owner and name.
	const EndedChange earlier(owner, TW_NAME("background_color"));
	if (tween.is_null()) {
		paint(painted, work->color);
	} else {
		// Read from the very place that paint writes to, so the ease starts at the colour set
		// there now.
		const Color from = painted.is_valid() ? painted->get_bg_color()
											  : RenderingServer::get_singleton()->get_default_clear_color();
		// The lambda holds its own reference, so the Environment lives as long as the callable,
		// and each step paints the same one even if another camera takes over meanwhile.
		const Callable step = late_call(work.machine, "Set Background Color: paint",
				[painted](TWMachineBase *, const LateArguments &colour) { paint(painted, colour[0]); });
		tween->tween_method(step, from, work->color, pace.seconds);
		keep_change(owner, TW_NAME("background_color"), tween);
	}
	finish_with_change(work, tween, pace);
}

TW_DESCRIBE(TWSetBackgroundColorAction) {
	kind.enter<set_background>();

	TW_SETTING(color, "The colour to show behind everything.");
	TW_SETTING(over_seconds, "Seconds to ease over. Zero changes it at once.").seconds();
}
