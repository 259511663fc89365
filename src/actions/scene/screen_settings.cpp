/*
 * Changes one display setting per run, picked by `change`, and then stores the fullscreen and
 * V-Sync state that results. The work enters at screen_settings, which calls change_screen unless
 * it runs in the editor. It then asks DisplayServer for the state, so the variables hold what the
 * system reports and not what was asked for. is_fullscreen serves the toggle, the stored value and
 * the helper entry alike, so the three agree on what counts as fullscreen.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/display_server.hpp>

using namespace godot;

class TWScreenSettingsAction : public ActionWithoutUpdates {
	TW_KIND(TWScreenSettingsAction, TWMachineAction,
			"Switch between fullscreen and a window, set the window's size, or turn V-Sync on or off, for an options menu. It also tells how they are set, so that the menu can show it.")

	TW_ENUM(Change, NOTHING, FULLSCREEN, WINDOWED, TOGGLE_FULLSCREEN, WINDOW_SIZE, V_SYNC)

	Change change = TOGGLE_FULLSCREEN;
	Vector2 window_size = Vector2(1280, 720);
	bool v_sync_on = true;
	StringName store_fullscreen_in;
	StringName store_v_sync_in;

	String summary_default() const override {
		// One text for each value of Change, in the enum's order. A value added to the enum needs
		// its text at the same place.
		static constexpr const char *lines[] = { "Read the screen settings", "Go fullscreen", "Show in a window",
			"Switch fullscreen on or off", "Window size {width} × {height}", "V-Sync {on}" };
		return line_for(change, lines,
				{ { "width", whole_part(window_size.x) }, { "height", whole_part(window_size.y) },
						{ "on", v_sync_on ? "on" : "off" } },
				NOTHING);
	}

	TW_BOUND(static bool, is_fullscreen) {
		// Both fullscreen modes count, so a toggle out of exclusive fullscreen leads to a window
		// and not to the other fullscreen.
		return is_any_of(DisplayServer::get_singleton()->window_get_mode(), DisplayServer::WINDOW_MODE_FULLSCREEN,
				DisplayServer::WINDOW_MODE_EXCLUSIVE_FULLSCREEN);
	}
};

static void set_fullscreen(bool on) {
	DisplayServer::get_singleton()->window_set_mode(
			on ? DisplayServer::WINDOW_MODE_FULLSCREEN : DisplayServer::WINDOW_MODE_WINDOWED);
}

static int32_t pixels(real_t length) {
	// Clamped while still 64 bits wide, so the narrowing can't overflow: 0 and -5 both become 1,
	// and anything above INT32_MAX becomes INT32_MAX.
	return int32_t(CLAMP(whole_part(length), int64_t(1), int64_t(INT32_MAX)));
}

static void change_screen(Work<TWScreenSettingsAction> &work) {
	switch (work->change) {
		case TWScreenSettingsAction::FULLSCREEN:
		case TWScreenSettingsAction::WINDOWED:
			set_fullscreen(work->change == TWScreenSettingsAction::FULLSCREEN);
			break;
		case TWScreenSettingsAction::TOGGLE_FULLSCREEN:
			set_fullscreen(!TWScreenSettingsAction::is_fullscreen());
			break;
		case TWScreenSettingsAction::WINDOW_SIZE: {
			set_fullscreen(false);
			// Not the system's window: where the system doesn't tell of the change, the game would be drawn as before.
			if (SceneTree *tree = work.tree()) {
				tree->get_root()->set_size(Vector2i(pixels(work->window_size.x), pixels(work->window_size.y)));
			}
		} break;
		case TWScreenSettingsAction::V_SYNC:
			DisplayServer::get_singleton()->window_set_vsync_mode(
					work->v_sync_on ? DisplayServer::VSYNC_ENABLED : DisplayServer::VSYNC_DISABLED);
			break;
		// NOTHING ends here and goes straight on to the storing.
		default:
			break;
	}
}

static void screen_settings(Work<TWScreenSettingsAction> &work) {
	// There the window is the editor's own.
	if (!Engine::get_singleton()->is_editor_hint()) {
		change_screen(work);
	}
	// Done in the editor too, where both values describe the editor's window.
	work.store(work->store_fullscreen_in, TWScreenSettingsAction::is_fullscreen());
	// Adaptive and mailbox V-Sync count as on, since DISABLED is the one mode that is compared
	// with.
	work.store(work->store_v_sync_in,
			DisplayServer::get_singleton()->window_get_vsync_mode() != DisplayServer::VSYNC_DISABLED);
}

static const NativeHelperEntry is_fullscreen_entry(
		"screen_settings_is_fullscreen", helper_of<&TWScreenSettingsAction::is_fullscreen>);

TW_DESCRIBE(TWScreenSettingsAction) {
	kind.does_once<screen_settings>();

	TW_SETTING(change, "What to change. Nothing only reads the settings into the variables below.");
	TW_SETTING(window_size, "The window's new size in pixels. A game in fullscreen goes back to a window first.")
			.shown_for<&self_type::change, WINDOW_SIZE>();
	TW_SETTING(v_sync_on, "Draw in step with the screen, so that the picture never tears.")
			.shown_for<&self_type::change, V_SYNC>();
	TW_SETTING(store_fullscreen_in,
			"Store whether the game is fullscreen afterwards in this variable. Empty stores nothing.");
	TW_SETTING(store_v_sync_in, "Store whether V-Sync is on afterwards in this variable. Empty stores nothing.");
}
