/*
 * Changes at most one display setting in a run and then reads four of them back into variables.
 * The way in is set_display: it finds the root window, lets change_display act on the chosen
 * Change, and then has store_settings ask the engine what holds now, so the variables show the
 * outcome and not the wish. Border, position and centring go through change_window, which first
 * asks whether the window can be changed at all. In the editor the change is left out and only the
 * reading takes place.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/display_server.hpp>

using namespace godot;

// Which of its two texts _warn_display gives.
enum { NEGATIVE_LIMIT, SCALE_OUT_OF_RANGE };
// The answers of why_window_is_fixed. In _warn_window the text for FULLSCREEN is the starting one,
// so a reason that is added here needs a branch of its own there.
enum { FREE_TO_CHANGE, NO_WINDOW, IN_EDITOR, FULLSCREEN };

class TWDisplaySettingsAction : public ActionWithoutUpdates {
	TW_KIND(TWDisplaySettingsAction, TWMachineAction,
			"For an options menu: limit the frame rate, take away the window's border, draw the 3D world at another resolution, or move the window. It also reads all of these into variables. Fullscreen and window size are under Screen Settings.")

	TW_ENUM(Change, NOTHING, MAX_FRAME_RATE, BORDERLESS, RESOLUTION_SCALE, WINDOW_POSITION, CENTRE_WINDOW)

	Change change = MAX_FRAME_RATE;
	int64_t max_fps = 60;
	bool borderless = true;
	double scaling_3d_scale = 1;
	Vector2 window_position = Vector2(100, 100);
	StringName store_max_fps_in;
	StringName store_borderless_in;
	StringName store_scaling_3d_scale_in;
	StringName store_window_position_in;

	String summary_default() const override;
	// These are the field names as text, so a field that is renamed has to be renamed here too.
	TypedArray<StringName> optional_names_default() const override {
		return { StringName("store_max_fps_in"), StringName("store_borderless_in"),
			StringName("store_scaling_3d_scale_in"), StringName("store_window_position_in") };
	}

	// Both limits stand once more as text in the range of the Scaling 3D Scale setting. Change
	// them together.
	TW_BOUND(static double, lowest_scale) { return 0.25; }
	TW_BOUND(static double, highest_scale) { return 2; }
	// A scale of 3 gives 2, and 0.1 gives 0.25. The summary, the warning and the change itself all
	// use this value, so they agree.
	double allowed_scale() const { return std::fmin(std::fmax(scaling_3d_scale, lowest_scale()), highest_scale()); }

	TW_PLAIN_WARNING_OF(_warn_display, int32_t which,
			which == NEGATIVE_LIMIT
					? "Display Settings on {machine}: Max FPS is {fps}, and it cannot be below 0. 0 means no limit, so there is none now."
					: "Display Settings on {machine}: Scaling 3D Scale is {wanted}, and Godot draws from {lowest} to {highest}, so it is {allowed} now.",
			{ "fps", max_fps }, { "wanted", number(scaling_3d_scale) }, { "lowest", number(lowest_scale()) },
			{ "highest", number(highest_scale()) }, { "allowed", number(allowed_scale()) })
	TW_WARNING(_warn_window, TWMachineBase *m, int32_t index, int32_t why) {
		const char *reason = "the game is fullscreen, so its window has no border to take away and nowhere to move";
		if (why == NO_WINDOW) {
			reason = "the game is running with no window at all, so there is none to change";
		} else if (why == IN_EDITOR) {
			reason =
					"the game is running inside the editor's Game tab, where its window cannot lose its border or move";
		}
		report_warning("Display Settings on {machine}: {reason}. Run the game in its own window to see it.", m, index,
				{ { "reason", reason } });
	}
	// `now` is what the variable holds and `told` is what was to go into it. The warning names
	// only their kinds.
	TW_WARNING(_warn_store, TWMachineBase *m, int32_t index, const StringName &variable, const Variant &now,
			const Variant &told) {
		report_warning(
				"Display Settings on {machine}: {variable} holds {held}, and this is {told}, so {variable} is left as it was. Store it in a variable of that kind.",
				m, index,
				{ { "variable", variable }, { "held", kind_in_words(now) }, { "told", kind_in_words(told) } });
	}
};

String TWDisplaySettingsAction::summary_default() const {
	// In the order of Change, as the line is picked by its number. The lines for the frame rate
	// and the border have two wordings each, so they are filled in whole below.
	static constexpr const char *lines[] = { "Read the display settings", "{rate}", "{border}",
		"Draw the 3D world at {share}% resolution", "Move the window to {place}",
		"Put the window in the middle of the screen" };
	// A Max FPS below 1 reads as no limit, since change_display turns a negative one into 0. The
	// share is taken after limiting, so a scale of 3 reads as 200%.
	return line_for(change, lines,
			{ { "rate",
					  max_fps < 1 ? String("Let the game draw as fast as it can")
								  : vformat("Limit the game to %d FPS", max_fps) },
					{ "border", borderless ? "Take away the window's border" : "Give the window its border" },
					{ "share", to_whole(allowed_scale() * 100) }, { "place", said(window_position) } },
			NOTHING);
}

// The first reason that holds is the one given, and the mode of the window is asked for last, once
// it is known that the game has a window of its own.
static int32_t why_window_is_fixed() {
	const DisplayServer *display = DisplayServer::get_singleton();
	if (display->get_name() == "headless") {
		return NO_WINDOW;
	}
	if (Engine::get_singleton()->is_embedded_in_editor()) {
		return IN_EDITOR;
	}
	// Both kinds of fullscreen count. A maximized window is not among them, so it is free to
	// change.
	const bool fills_screen = is_any_of(display->window_get_mode(), DisplayServer::WINDOW_MODE_FULLSCREEN,
			DisplayServer::WINDOW_MODE_EXCLUSIVE_FULLSCREEN);
	return fills_screen ? FULLSCREEN : FREE_TO_CHANGE;
}

// Far enough for any desktop, with room to add a window's size to it.
static int32_t pixel_at(double place) {
	constexpr int64_t furthest = 1 << 24;
	// Limited before the cast, because a place beyond the range of int32_t would not survive it.
	// 1e12 becomes 16777216, and adding a window's width to that still fits.
	return int32_t(CLAMP(to_whole(place), -furthest, furthest));
}

static void change_window(Work<TWDisplaySettingsAction> &work, Window *root) {
	if (const int32_t why = why_window_is_fixed(); why != FREE_TO_CHANGE) {
		TW_WARN(work, _warn_window, why);
	} else if (work->change == TWDisplaySettingsAction::BORDERLESS) {
		root->set_flag(Window::FLAG_BORDERLESS, work->borderless);
	} else if (work->change == TWDisplaySettingsAction::CENTRE_WINDOW) {
		root->move_to_center();
	} else {
		// What is left is WINDOW_POSITION, as change_display sends only three of the changes here.
		DisplayServer::get_singleton()->window_set_position(
				Vector2i(pixel_at(work->window_position.x), pixel_at(work->window_position.y)));
	}
}

static void change_display(Work<TWDisplaySettingsAction> &work, Window *root) {
	switch (work->change) {
		case TWDisplaySettingsAction::MAX_FRAME_RATE:
			// The warning doesn't stop the change: -5 is limited to 0 below, which lifts the frame
			// limit.
			if (work->max_fps < 0) {
				TW_WARN(work, _warn_display, NEGATIVE_LIMIT);
			}
			// Limited on both sides, as the setting has 64 bits and the engine takes 32.
			return Engine::get_singleton()->set_max_fps(int32_t(CLAMP(work->max_fps, int64_t(0), int64_t(INT32_MAX))));
		case TWDisplaySettingsAction::RESOLUTION_SCALE:
			// Compared approximately, so a tiny rounding difference at a limit gives no warning.
			// The allowed scale is set in either case.
			if (!Math::is_equal_approx(work->allowed_scale(), work->scaling_3d_scale)) {
				TW_WARN(work, _warn_display, SCALE_OUT_OF_RANGE);
			}
			return root->set_scaling_3d_scale(float(work->allowed_scale()));
		case TWDisplaySettingsAction::BORDERLESS:
		case TWDisplaySettingsAction::WINDOW_POSITION:
		case TWDisplaySettingsAction::CENTRE_WINDOW:
			return change_window(work, root);
		// NOTHING ends up here, and the run goes on to the reading.
		default:
			return;
	}
}

static void store_settings(Work<TWDisplaySettingsAction> &work, const Window *root) {
	// A variable that is named twice is written once, with the later value.
	Dictionary found;
	// The names are the keys, so outputs that are left empty share one entry. The values come from
	// the engine and not from the action: after a wish of 3 for the scale, the variable gets 2.
	found[work->store_max_fps_in] = Engine::get_singleton()->get_max_fps();
	found[work->store_borderless_in] = root->get_flag(Window::FLAG_BORDERLESS);
	found[work->store_scaling_3d_scale_in] = root->get_scaling_3d_scale();
	// The display server answers in whole pixels as a Vector2i, and the setting promises a
	// Vector2.
	found[work->store_window_position_in] = Vector2(DisplayServer::get_singleton()->window_get_position());
	for (const StringName variable : found.keys()) {
		const Variant value = found[variable];
		// A value that doesn't fit is not stored, and the loop goes on, so one unfit variable
		// doesn't keep the others from being written.
		if (!work.store_fitted(variable, value)) {
			TW_WARN(work, _warn_store, variable, work.variable(variable), value);
		}
	}
}

static void set_display(Work<TWDisplaySettingsAction> &work) {
	Window *root = work.tree() ? work.tree()->get_root() : nullptr;
	if (!root) {
		return;
	}
	// There the window is the editor's own.
	if (!Engine::get_singleton()->is_editor_hint()) {
		change_display(work, root);
	}
	store_settings(work, root);
}

TW_DESCRIBE(TWDisplaySettingsAction) {
	kind.does_once<set_display>();

	TW_SETTING(change, "What to change. Nothing only reads the settings, as a menu does when it opens.");
	// The 240 only bounds the steps in the inspector: or_greater lets a higher limit be typed.
	TW_SETTING(max_fps, "The most frames a second the game draws. 0 means no limit.")
			.range("0,240,1,or_greater,hide_slider")
			.shown_for<&self_type::change, MAX_FRAME_RATE>();
	TW_SETTING(borderless, "On takes away the window's border and title bar, off gives them back.")
			.shown_for<&self_type::change, BORDERLESS>();
	TW_SETTING(scaling_3d_scale,
			"The share of the window's resolution that the 3D world is drawn at. 1 is full sharpness, less is faster.")
			.range("0.25,2,0.01,hide_slider")
			.shown_for<&self_type::change, RESOLUTION_SCALE>();
	TW_SETTING(window_position, "Where the window's top left corner goes, in pixels from the top left of the screen.")
			.shown_for<&self_type::change, WINDOW_POSITION>();
	TW_SETTING(store_max_fps_in,
			"The variable for the frame limit after the change, which is 0 for none. Empty stores nothing.");
	TW_SETTING(
			store_borderless_in, "The variable for whether the window is without a border now. Empty stores nothing.");
	TW_SETTING(store_scaling_3d_scale_in, "The variable for the resolution scale. Empty stores nothing.");
	TW_SETTING(store_window_position_in,
			"The Vector2 variable for the window's place on the screen. Empty stores nothing.");
}
