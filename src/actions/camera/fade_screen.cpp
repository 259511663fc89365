#include "kind/kind.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/property_tween.hpp"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/color_rect.hpp>

using namespace godot;

enum { BELOW_ZERO };

class TWFadeScreenAction : public ActionThatEnds {
	TW_KIND(TWFadeScreenAction, TWMachineAction,
			"Fade the whole screen to a colour, or back from it, such as black when the player dies, white for a flash of lightning or a blast, a level that opens out of black or a dream that fades to white. It finishes once the fade is done, so the next state can wait for it. Out covers the screen with the colour, and In takes the colour away again. The colour stays over the screen until a Fade Screen fades it back in, even through a change of scene, so a level can fade out, change, and the next one fade in. For a plain fade across a change of scene, Change Scene's own fade is enough. Like Change Scene's fade it counts real seconds, so it keeps going while the game is paused or slowed down, and it carries on to the end even when the state is left before it is done.")

	TW_ENUM(Fade, OUT, IN)

	Fade fade = OUT;
	Color fade_colour = Color(0, 0, 0);
	double fade_seconds = 1.0;

	String summary_default() const override;
	bool finishes_as_it_starts_default() const override { return fade_seconds <= 0 && is_typed_in("fade_seconds"); }

	TW_WARNING(_warn_fade, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Fade Screen on {machine} has Fade Seconds set to {seconds}. It is how long the fade takes, so it cannot be below 0, and the screen changed at once instead.",
		};
		report_warning(warnings, which, m, index, { { "seconds", number(fade_seconds) } });
	}
};

static String colour_in_words(const Color &colour) {
	if (colour.is_equal_approx(Color(0, 0, 0))) {
		return "black";
	}
	return colour.is_equal_approx(Color(1, 1, 1)) ? String("white") : "#" + colour.to_html(false);
}

String TWFadeScreenAction::summary_default() const {
	return fade == IN
			? vformat("Fade the screen in%s", over_seconds(fade_seconds))
			: vformat("Fade the screen out to %s%s", colour_in_words(fade_colour), over_seconds(fade_seconds));
}

// All fades share one overlay under the root, which outlives states, machines and scenes. Whatever a fade needs later
// therefore belongs to the overlay: its tween ("fading"), and what finishes the slot that waits for it ("when_done").

static ColorRect *cover_of(const CanvasLayer *overlay) {
	return overlay->get_child_count() > 0 ? Object::cast_to<ColorRect>(overlay->get_child(0)) : nullptr;
}

static Variant take_meta(Object *object, const StringName &name) {
	const Variant held = object->has_meta(name) ? object->get_meta(name) : Variant();
	object->remove_meta(name);
	return held;
}

// Stops the fade that owns the overlay where it stands. The answer finishes its slot, which may carry a machine into
// another fade: call it last.
[[nodiscard]] static Callable release(CanvasLayer *overlay) {
	const Ref<Tween> fading = take_meta(overlay, TW_NAME("fading"));
	if (fading.is_valid() && fading->is_valid()) {
		fading->kill();
	}
	return take_meta(overlay, TW_NAME("when_done"));
}

static void tell(const Callable &waiting) {
	if (waiting.is_valid()) {
		waiting.call();
	}
}

// Its fade never arrives once it is freed. The root is busy just then, so whoever waits is told afterwards; at the end
// of the game nobody is.
static void leave(CanvasLayer *overlay, const LateArguments &) {
	const Callable waiting = overlay->is_queued_for_deletion() ? release(overlay) : Callable();
	if (waiting.is_valid()) {
		waiting.call_deferred();
	}
}

static CanvasLayer *new_overlay() {
	CanvasLayer *overlay = memnew(CanvasLayer);
	overlay->set_name("TarnwickScreenFade");
	overlay->set_layer(128);
	overlay->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	ColorRect *cover = memnew(ColorRect);
	cover->set_anchors_preset(Control::PRESET_FULL_RECT);
	cover->set_mouse_filter(Control::MOUSE_FILTER_IGNORE);
	cover->set_color(Color(0, 0, 0, 0));
	overlay->add_child(cover);
	overlay->connect(TW_NAME("tree_exiting"), late_call(overlay, "Fade Screen: leave", &leave));
	return overlay;
}

static CanvasLayer *overlay_of(const SceneTree *tree) {
	// The root takes it in at the end of the frame. Until then it is only known by this.
	static uint64_t made_last = 0;

	Window *root = tree->get_root();
	if (CanvasLayer *standing = Object::cast_to<CanvasLayer>(root->get_node_or_null("TarnwickScreenFade"))) {
		return standing;
	}
	CanvasLayer *overlay = Object::cast_to<CanvasLayer>(ObjectDB::get_instance(made_last));
	if (!overlay || overlay->is_inside_tree() || overlay->is_queued_for_deletion()) {
		overlay = new_overlay();
		made_last = overlay->get_instance_id();
		add_child_later(root, overlay, [](CanvasLayer *) {});
	}
	return overlay;
}

static void settle(CanvasLayer *overlay, const Color &colour) {
	if (ColorRect *cover = cover_of(overlay)) {
		cover->set_color(colour);
	}
	overlay->set_visible(colour.a > 0);
}

// A tween counts the real seconds, also in a frozen game. Its frames are counted up to a most each: one that a level
// took to load is no part of the fade.
static void run_fade(CanvasLayer *overlay, const Color &from, const Color &goal, double seconds) {
	constexpr double longest_frame = 0.1;
	constexpr double a_day = 86400;

	const auto step = [=, time = std::make_shared<double>(0), faded = std::make_shared<double>(0)](
							  CanvasLayer *overlay, const LateArguments &now) {
		*faded += MIN(double(now[0]) - std::exchange(*time, double(now[0])), longest_frame);
		ColorRect *cover = cover_of(overlay);
		if (cover && *faded < seconds) {
			cover->set_color(from.lerp(goal, float(*faded / seconds)));
		} else {
			settle(overlay, goal);
			// Killed, it doesn't say itself that it has finished.
			const Ref<Tween> fading(Object::cast_to<Tween>(object_in(overlay->get_meta(TW_NAME("fading"), false))));
			const Callable waiting = release(overlay);
			if (fading.is_valid()) {
				fading->emit_signal(TW_NAME("finished"));
			}
			tell(waiting);
		}
	};
	const Ref<Tween> clock = overlay->create_tween();
	clock->set_ignore_time_scale(true);
	clock->tween_method(late_call(overlay, "Fade Screen: step", step), 0.0, a_day, a_day);
	overlay->set_meta(TW_NAME("fading"), clock);
}

static void begin_fade(const Work<TWFadeScreenAction> &work, CanvasLayer *overlay, ColorRect *cover) {
	const bool fades_in = work->fade == TWFadeScreenAction::IN;
	const Color now = cover->get_color();
	const Color from = now.a > 0 ? now : Color(work->fade_colour, fades_in ? 1 : 0);
	const Color goal = fades_in ? Color(from, 0) : Color(work->fade_colour, 1);
	const double seconds = work->fade_seconds;
	if (!(seconds > 0)) {
		settle(overlay, goal);
		return work.finish();
	}
	cover->set_color(from);
	overlay->set_visible(true);
	const Callable finisher = work.machine->finisher(work.index);
	overlay->set_meta(TW_NAME("when_done"), finisher);
	if (overlay->is_inside_tree()) {
		return run_fade(overlay, from, goal, seconds);
	}
	const auto unless_taken_over = [=](CanvasLayer *joined, const LateArguments &) {
		if (joined->get_meta(TW_NAME("when_done"), false) == Variant(finisher)) {
			run_fade(joined, from, goal, seconds);
		}
	};
	overlay->connect(
			TW_NAME("ready"), late_call(overlay, "Fade Screen: start", unless_taken_over), Object::CONNECT_ONE_SHOT);
}

static void fade_screen(Work<TWFadeScreenAction> &work) {
	if (work.tree() && work->fade_seconds < 0) {
		TW_WARN(work, _warn_fade, BELOW_ZERO);
	}
	if (!work.tree()) {
		return work.finish();
	}
	CanvasLayer *overlay = overlay_of(work.tree());
	const Callable earlier = release(overlay);
	if (ColorRect *cover = cover_of(overlay)) {
		begin_fade(work, overlay, cover);
	} else {
		work.finish();
	}
	tell(earlier);
}

TW_DESCRIBE(TWFadeScreenAction) {
	kind.enter<fade_screen>();

	TW_SETTING(fade, "Out covers the screen with the colour. In takes it away again.");
	TW_SETTING(fade_colour,
			"The colour the screen fades to. With In, the colour it fades back from when the screen is not covered already. A screen already covered keeps the colour it has.");
	TW_SETTING(fade_seconds, "How many seconds the fade takes. 0 covers or uncovers the screen straight away.")
			.seconds();
}
