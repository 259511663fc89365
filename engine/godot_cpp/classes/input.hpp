/*
 * Keeps the current state of keys, mouse, joypads, sensors and actions, so that code can ask for
 * it at any time instead of following events. Events come in through parse_input_event, and those
 * that wait are held in a buffer until flush_buffered_events. Device state and action state are
 * stored apart, because an action can be driven by several devices or by code. Sensor values
 * bypass the events and are simply set and read.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector3.hpp>

#include <map>
#include <set>
#include <utility>
#include <vector>

namespace godot {

class Input : public Object {
	GDCLASS(Input, Object)

public:
	enum MouseMode : int {
		MOUSE_MODE_VISIBLE = 0,
		MOUSE_MODE_HIDDEN = 1,
		MOUSE_MODE_CAPTURED = 2,
		MOUSE_MODE_CONFINED = 3,
		MOUSE_MODE_CONFINED_HIDDEN = 4,
	};

	enum CursorShape : int {
		CURSOR_ARROW = 0,
		// Not a shape but the size of custom_cursors, so usable shapes run from 0 to 16.
		CURSOR_MAX = 17,
	};

	// Serves both each joypad and the handheld device, which is why it names no device itself.
	struct Vibration {
		double weak = 0.0;
		double strong = 0.0;
		double seconds_left = 0.0;
	};

private:
	static Input *singleton;

	struct Joypad {
		// Events alone plug none in.
		bool is_connected = false;
		String name;
		std::set<JoyButton> buttons;
		std::map<JoyAxis, double> axes;
		Vibration vibration;
	};

	// Physics and process frames advance separately, so a moment is recorded in both counts and
	// can be compared from either kind of frame.
	struct Frames {
		// No real frame count reaches this value, so an action that was never pressed or released
		// matches no current frame. A default of 0 could be taken for the first frame.
		uint64_t physics = UINT64_MAX;
		uint64_t process = UINT64_MAX;
		bool is_now() const;
	};

	// The sources of an action are kept apart from the result in now. With one entry in drives for
	// each device and listed event, two held inputs have separate entries, and letting go of one
	// need not erase the other.
	struct ActionState {
		InputEvent::Match now;
		Frames pressed;
		Frames released;
		bool exact = true;
		// Separate from drives because action_press and action_release have no device or listed
		// event to serve as a key.
		InputEvent::Match pressed_by_code;
		// By device and the place of the listed event.
		std::map<std::pair<int32_t, int>, InputEvent::Match> drives;
	};

	// Logical and physical codes need separate sets, since they differ by layout: on an AZERTY
	// keyboard the key in the physical place of Q gives A.
	std::set<Key> keys_pressed;
	std::set<Key> physical_keys_pressed;
	BitField<MouseButtonMask> mouse_button_mask;
	Vector2 mouse_position;
	MouseMode mouse_mode = MOUSE_MODE_VISIBLE;
	Ref<Resource> custom_cursors[CURSOR_MAX];
	std::map<int32_t, Joypad> joypads;
	HashMap<StringName, ActionState> action_states;
	Vector3 accelerometer;
	Vector3 gravity;
	Vector3 gyroscope;
	Vector3 magnetometer;
	Vibration handheld;
	// The references keep a waiting event alive even after its sender has let go of it.
	std::vector<Ref<InputEvent>> buffered;
	bool use_accumulated_input = true;
	bool emulate_touch_from_mouse = false;
	bool emulate_mouse_from_touch = true;
	// Finger indices start at 0, so -1 can stand for no finger acting as the mouse.
	int32_t finger_as_mouse = -1;

	void take_in(const Ref<InputEvent> &p_event);
	void emulate_mouse(const InputEvent *p_event);
	void emulate_touch(const InputEvent *p_event);
	void update_actions(const InputEvent *p_event);
	// Static, because it needs no device state: it works on the sources that the given action
	// state already holds.
	static void sum_up(ActionState &r_state);
	const ActionState *state_of(const StringName &p_action, bool p_exact_match) const;

protected:
	static void _bind_methods();

public:
	static Input *get_singleton() { return singleton; }

	bool is_anything_pressed() const;
	bool is_key_pressed(Key p_keycode) const { return keys_pressed.count(p_keycode) != 0; }
	bool is_physical_key_pressed(Key p_keycode) const { return physical_keys_pressed.count(p_keycode) != 0; }
	bool is_mouse_button_pressed(MouseButton p_button) const;
	BitField<MouseButtonMask> get_mouse_button_mask() const { return mouse_button_mask; }
	bool is_joy_button_pressed(int32_t p_device, JoyButton p_button) const;
	double get_joy_axis(int32_t p_device, JoyAxis p_axis) const;
	String get_joy_name(int32_t p_device);
	TypedArray<int> get_connected_joypads();
	void start_joy_vibration(
			int32_t p_device, double p_weak_magnitude, double p_strong_magnitude, double p_duration = 0);
	void stop_joy_vibration(int32_t p_device);
	Vector2 get_joy_vibration_strength(int32_t p_device);
	// The duration is in milliseconds, while Vibration counts seconds: the default of 500 is 0.5
	// there.
	void vibrate_handheld(int32_t p_duration_ms = 500, double p_amplitude = -1.0);

	bool is_action_pressed(const StringName &p_action, bool p_exact_match = false) const;
	bool is_action_just_pressed(const StringName &p_action, bool p_exact_match = false) const;
	bool is_action_just_released(const StringName &p_action, bool p_exact_match = false) const;
	double get_action_strength(const StringName &p_action, bool p_exact_match = false) const;
	double get_action_raw_strength(const StringName &p_action, bool p_exact_match = false) const;
	double get_axis(const StringName &p_negative_action, const StringName &p_positive_action) const;
	// A real deadzone is not negative, so the default can mark that the caller gave none.
	Vector2 get_vector(const StringName &p_negative_x, const StringName &p_positive_x, const StringName &p_negative_y,
			const StringName &p_positive_y, double p_deadzone = -1.0) const;
	void action_press(const StringName &p_action, double p_strength = 1.0);
	void action_release(const StringName &p_action);

	Vector3 get_accelerometer() const { return accelerometer; }
	void set_accelerometer(const Vector3 &p_value) { accelerometer = p_value; }
	Vector3 get_gravity() const { return gravity; }
	void set_gravity(const Vector3 &p_value) { gravity = p_value; }
	Vector3 get_gyroscope() const { return gyroscope; }
	void set_gyroscope(const Vector3 &p_value) { gyroscope = p_value; }
	Vector3 get_magnetometer() const { return magnetometer; }
	void set_magnetometer(const Vector3 &p_value) { magnetometer = p_value; }

	void set_mouse_mode(MouseMode p_mode);
	MouseMode get_mouse_mode() const { return mouse_mode; }
	void warp_mouse(const Vector2 &p_position);
	void set_custom_mouse_cursor(
			const Ref<Resource> &p_image, CursorShape p_shape = CURSOR_ARROW, const Vector2 &p_hotspot = Vector2(0, 0));

	void parse_input_event(const Ref<InputEvent> &p_event);
	void flush_buffered_events();
	void set_use_accumulated_input(bool p_enable) { use_accumulated_input = p_enable; }
	bool is_using_accumulated_input() { return use_accumulated_input; }

	// For tests and for whatever has real devices: plug pads in and out, and look at what was set.
	void joy_connection_changed(int32_t p_device, bool p_connected, const String &p_name = String());
	// The shape is used directly as an array index, so it must be below CURSOR_MAX.
	Ref<Resource> get_custom_mouse_cursor(CursorShape p_shape) const { return custom_cursors[p_shape]; }
	// Returns a reference to the live state, so later changes show through it; copy the value to
	// keep a snapshot.
	const Vibration &get_handheld_vibration() const { return handheld; }
	Vector2 get_mouse_position() const { return mouse_position; }
	// Lets go of everything, as when the window loses the focus.
	void release_pressed_events();
	void advance(double p_delta);

	Input();
	~Input() override;
};

} // namespace godot

VARIANT_ENUM_CAST(Input::MouseMode);
VARIANT_ENUM_CAST(Input::CursorShape);
