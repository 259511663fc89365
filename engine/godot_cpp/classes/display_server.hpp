/*
 * Answers a game's questions about screen, window, clipboard and speech out of its own fields and
 * the game's main window. A player or a test first describes the machine with set_up, set_feature
 * and set_voices. The game then uses the engine's usual methods, and what it did can be read back,
 * speech through get_speech. Time only passes for the speech when advance is told how much.
 */
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>
#include <godot_cpp/variant/vector2i.hpp>

#include <map>
#include <set>
#include <vector>

namespace godot {

class Window;

// Without a screen the engine calls itself "headless" and its window can't be changed. Under any other name it has one
// imagined screen with the game's window on it, whose state can be read back.
class DisplayServer : public Object {
	GDCLASS(DisplayServer, Object)

public:
	// A selection of the engine's features under the engine's own numbers, hence the gaps.
	enum Feature : int {
		FEATURE_TOUCHSCREEN = 2,
		FEATURE_MOUSE_WARP = 4,
		FEATURE_CLIPBOARD = 5,
		FEATURE_ORIENTATION = 15,
		FEATURE_TEXT_TO_SPEECH = 19,
	};

	enum ScreenOrientation : int {
		SCREEN_LANDSCAPE = 0,
		SCREEN_PORTRAIT = 1,
		SCREEN_REVERSE_LANDSCAPE = 2,
		SCREEN_REVERSE_PORTRAIT = 3,
		SCREEN_SENSOR_LANDSCAPE = 4,
		SCREEN_SENSOR_PORTRAIT = 5,
		SCREEN_SENSOR = 6,
	};

	enum VSyncMode : int {
		VSYNC_DISABLED = 0,
		VSYNC_ENABLED = 1,
		VSYNC_ADAPTIVE = 2,
		VSYNC_MAILBOX = 3,
	};

	enum WindowMode : int {
		WINDOW_MODE_WINDOWED = 0,
		WINDOW_MODE_MINIMIZED = 1,
		WINDOW_MODE_MAXIMIZED = 2,
		WINDOW_MODE_FULLSCREEN = 3,
		WINDOW_MODE_EXCLUSIVE_FULLSCREEN = 4,
	};

	enum {
		MAIN_WINDOW_ID = 0,
	};

	// Holds what tts_speak was given, so that a test can look at it, and the time still to go.
	struct Utterance {
		String text;
		String voice;
		int32_t volume;
		float pitch;
		float rate;
		int64_t id;
		double seconds_left;
	};

private:
	static DisplayServer *singleton;

	// is_headless compares with exactly this text, so "Headless" would count as a screen.
	String name = "headless";
	// Starts empty: a feature is missing until it is put in.
	std::set<Feature> features;
	Vector2i screen_size = Vector2i(1920, 1080);
	ScreenOrientation orientation = SCREEN_LANDSCAPE;
	VSyncMode vsync_mode = VSYNC_ENABLED;
	String clipboard;
	std::map<String, PackedStringArray> voices;
	std::vector<Utterance> speech;

	// Looked up when needed and not kept in a field, so no pointer here can outlive the window.
	Window *main_window() const;

protected:
	static void _bind_methods();

public:
	static DisplayServer *get_singleton() { return singleton; }

	String get_name() const { return name; }
	bool is_headless() const { return name == "headless"; }
	bool has_feature(Feature p_feature) const { return features.count(p_feature) != 0; }
	bool is_touchscreen_available() const { return has_feature(FEATURE_TOUCHSCREEN); }
	void clipboard_set(const String &p_clipboard);
	String clipboard_get() const;

	Vector2i screen_get_size(int32_t p_screen = -1) const;
	void screen_set_orientation(ScreenOrientation p_orientation, int32_t p_screen = -1);
	// There is one imagined screen, so p_screen makes no difference.
	ScreenOrientation screen_get_orientation(int32_t p_screen = -1) const { return orientation; }

	void window_set_mode(WindowMode p_mode, int32_t p_window_id = 0);
	WindowMode window_get_mode(int32_t p_window_id = 0) const;
	void window_set_position(const Vector2i &p_position, int32_t p_window_id = 0);
	Vector2i window_get_position(int32_t p_window_id = 0) const;
	void window_set_vsync_mode(VSyncMode p_vsync_mode, int32_t p_window_id = 0);
	VSyncMode window_get_vsync_mode(int32_t p_window_id = 0) const { return vsync_mode; }

	PackedStringArray tts_get_voices_for_language(const String &p_language) const;
	void tts_speak(const String &p_text, const String &p_voice, int32_t p_volume = 50, float p_pitch = 1.0,
			float p_rate = 1.0, int64_t p_utterance_id = 0, bool p_interrupt = false);
	bool tts_is_speaking() const;
	void tts_stop();

	// For the player and for tests: the screen to imagine, and what it can do.
	void set_up(const String &p_name);
	void set_feature(Feature p_feature, bool p_has);
	// Replaces the whole list of that language, and adds the language if it is new.
	void set_voices(const String &p_language, const PackedStringArray &p_voices) { voices[p_language] = p_voices; }
	// This is the live list, not a copy: don't hold on to its elements while speech is added,
	// stopped or advanced.
	const std::vector<Utterance> &get_speech() const { return speech; }
	void advance(double p_delta);

	DisplayServer();
	~DisplayServer() override;
};

} // namespace godot

VARIANT_ENUM_CAST(DisplayServer::Feature);
VARIANT_ENUM_CAST(DisplayServer::ScreenOrientation);
VARIANT_ENUM_CAST(DisplayServer::VSyncMode);
VARIANT_ENUM_CAST(DisplayServer::WindowMode);
