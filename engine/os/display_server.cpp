/*
 * Stands in for a display with plain state held in memory: a clipboard, a screen size, an
 * orientation and a queue of speech. Window calls are passed on to the root window of the scene
 * tree, so they need a running tree. set_up() chooses the features, set_feature() adjusts them,
 * and orientation and speech do nothing but report when their feature is missing. Speech makes no
 * sound here but takes time, which advance() counts down.
 */
#include <godot_cpp/classes/display_server.hpp>

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

namespace godot {

DisplayServer *DisplayServer::singleton = nullptr;

DisplayServer::DisplayServer() {
	singleton = this;
}

DisplayServer::~DisplayServer() {
	singleton = nullptr;
}

void DisplayServer::set_up(const String &p_name) {
	name = p_name;
	// Features set before are lost, so set_feature() has to come after set_up(). A headless
	// display starts with none.
	features.clear();
	if (!is_headless()) {
		features = { FEATURE_MOUSE_WARP, FEATURE_CLIPBOARD };
	}
}

void DisplayServer::set_feature(Feature p_feature, bool p_has) {
	if (p_has) {
		features.insert(p_feature);
	} else {
		features.erase(p_feature);
	}
}

void DisplayServer::clipboard_set(const String &p_clipboard) {
	clipboard = p_clipboard;
}

String DisplayServer::clipboard_get() const {
	return clipboard;
}

// The screen.

Vector2i DisplayServer::screen_get_size(int32_t p_screen) const {
	// There is one screen size, whichever screen is asked for. It changes when the orientation
	// turns the screen.
	return screen_size;
}

void DisplayServer::screen_set_orientation(ScreenOrientation p_orientation, int32_t p_screen) {
	// Without the feature neither the orientation nor any size changes.
	if (!has_feature(FEATURE_ORIENTATION)) {
		WARN_PRINT("Orientation not supported by this display server.");
		return;
	}
	orientation = p_orientation;
	// A screen that may turn by itself stays as it is held.
	const bool upright = p_orientation == SCREEN_PORTRAIT || p_orientation == SCREEN_REVERSE_PORTRAIT ||
			p_orientation == SCREEN_SENSOR_PORTRAIT;
	// Turns the screen only when its shape does not fit yet. At 1920 by 1080, portrait wants an
	// upright screen and the sizes swap to 1080 by 1920; reverse portrait after that finds it
	// upright already and swaps nothing.
	if (p_orientation != SCREEN_SENSOR && upright != (screen_size.y > screen_size.x)) {
		screen_size = Vector2i(screen_size.y, screen_size.x);
		Window *window = main_window();
		// The window swaps its own sides and does not take the screen's size, so 1280 by 720
		// becomes 720 by 1280.
		window->set_size(Vector2i(window->get_size().y, window->get_size().x));
	}
}

// The game's window.

Window *DisplayServer::main_window() const {
	// The window id that callers pass is not looked at; each window call ends up at this one.
	return SceneTree::get_singleton()->get_root();
}

void DisplayServer::window_set_mode(WindowMode p_mode, int32_t p_window_id) {
	// The cast carries the number over, so both enums must give the same value to the same mode.
	// The same holds for the way back in window_get_mode().
	main_window()->set_mode(Window::Mode(p_mode));
}

DisplayServer::WindowMode DisplayServer::window_get_mode(int32_t p_window_id) const {
	// A headless display reports minimized whatever mode was set on the window.
	return is_headless() ? WINDOW_MODE_MINIMIZED : WindowMode(main_window()->get_mode());
}

void DisplayServer::window_set_position(const Vector2i &p_position, int32_t p_window_id) {
	main_window()->set_position(p_position);
}

Vector2i DisplayServer::window_get_position(int32_t p_window_id) const {
	// Headless, the position reads as zero even after one was set.
	return is_headless() ? Vector2i() : main_window()->get_position();
}

void DisplayServer::window_set_vsync_mode(VSyncMode p_vsync_mode, int32_t p_window_id) {
	// Headless, the request is dropped without a message and the former mode stays.
	if (!is_headless()) {
		vsync_mode = p_vsync_mode;
	}
}

// Speech.

PackedStringArray DisplayServer::tts_get_voices_for_language(const String &p_language) const {
	const auto found = voices.find(p_language);
	// A language without voices gives an empty list and no error.
	return found == voices.end() ? PackedStringArray() : found->second;
}

void DisplayServer::tts_speak(const String &p_text, const String &p_voice, int32_t p_volume, float p_pitch,
		float p_rate, int64_t p_utterance_id, bool p_interrupt) {
	ERR_FAIL_COND_MSG(!has_feature(FEATURE_TEXT_TO_SPEECH), "TTS is not supported by this display server.");
	// The queue is cleared before the text is looked at, so an empty text with p_interrupt just
	// silences what is being said.
	if (p_interrupt) {
		speech.clear();
	}
	if (!p_text.is_empty()) {
		// The time an utterance lasts is estimated from its length: 30 letters take 2 seconds at
		// rate 1.0 and 1 second at rate 2.0.
		const double letters_a_second = 15.0;
		speech.push_back({ p_text, p_voice, p_volume, p_pitch, p_rate, p_utterance_id,
				p_text.length() / letters_a_second / p_rate });
	}
}

bool DisplayServer::tts_is_speaking() const {
	// True as long as anything is queued, including the utterance now running down.
	return !speech.empty();
}

void DisplayServer::tts_stop() {
	speech.clear();
}

void DisplayServer::advance(double p_delta) {
	// Only the first utterance runs down; the others wait with their full time. The check for an
	// empty queue must come first, as front() needs an element. At most one utterance ends per
	// call, and time left over is not taken from the next: with 0.1 seconds left and a step of
	// 0.5, the next still starts whole.
	if (!speech.empty() && (speech.front().seconds_left -= p_delta) <= 0.0) {
		speech.erase(speech.begin());
	}
}

void DisplayServer::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_name"), &DisplayServer::get_name);
	ClassDB::bind_method(D_METHOD("has_feature", "feature"), &DisplayServer::has_feature);
	ClassDB::bind_method(D_METHOD("is_touchscreen_available"), &DisplayServer::is_touchscreen_available);
	ClassDB::bind_method(D_METHOD("clipboard_set", "clipboard"), &DisplayServer::clipboard_set);
	ClassDB::bind_method(D_METHOD("clipboard_get"), &DisplayServer::clipboard_get);
	ClassDB::bind_method(D_METHOD("screen_get_size", "screen"), &DisplayServer::screen_get_size, DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("screen_set_orientation", "orientation", "screen"),
			&DisplayServer::screen_set_orientation, DEFVAL(-1));
	ClassDB::bind_method(
			D_METHOD("screen_get_orientation", "screen"), &DisplayServer::screen_get_orientation, DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("window_set_mode", "mode", "window_id"), &DisplayServer::window_set_mode, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("window_get_mode", "window_id"), &DisplayServer::window_get_mode, DEFVAL(0));
	ClassDB::bind_method(
			D_METHOD("window_set_position", "position", "window_id"), &DisplayServer::window_set_position, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("window_get_position", "window_id"), &DisplayServer::window_get_position, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("window_set_vsync_mode", "vsync_mode", "window_id"),
			&DisplayServer::window_set_vsync_mode, DEFVAL(0));
	ClassDB::bind_method(
			D_METHOD("window_get_vsync_mode", "window_id"), &DisplayServer::window_get_vsync_mode, DEFVAL(0));
	ClassDB::bind_method(
			D_METHOD("tts_get_voices_for_language", "language"), &DisplayServer::tts_get_voices_for_language);
	// Defaults fill the parameters from the end, so these five belong to volume through interrupt,
	// while text and voice must be given.
	ClassDB::bind_method(D_METHOD("tts_speak", "text", "voice", "volume", "pitch", "rate", "utterance_id", "interrupt"),
			&DisplayServer::tts_speak, DEFVAL(50), DEFVAL(1.0), DEFVAL(1.0), DEFVAL(0), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("tts_is_speaking"), &DisplayServer::tts_is_speaking);
	ClassDB::bind_method(D_METHOD("tts_stop"), &DisplayServer::tts_stop);

	// Makes the constants visible to scripts, which otherwise could not name the values that
	// has_feature() and window_set_mode() take.
	BIND_ENUM_CONSTANT(FEATURE_TOUCHSCREEN);
	BIND_ENUM_CONSTANT(FEATURE_MOUSE_WARP);
	BIND_ENUM_CONSTANT(FEATURE_CLIPBOARD);
	BIND_ENUM_CONSTANT(FEATURE_ORIENTATION);
	BIND_ENUM_CONSTANT(FEATURE_TEXT_TO_SPEECH);
	BIND_ENUM_CONSTANT(WINDOW_MODE_WINDOWED);
	BIND_ENUM_CONSTANT(WINDOW_MODE_MINIMIZED);
	BIND_ENUM_CONSTANT(WINDOW_MODE_MAXIMIZED);
	BIND_ENUM_CONSTANT(WINDOW_MODE_FULLSCREEN);
	BIND_ENUM_CONSTANT(WINDOW_MODE_EXCLUSIVE_FULLSCREEN);
}

} // namespace godot
