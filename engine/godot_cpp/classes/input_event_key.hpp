/*
 * Describes a key by its logical code, physical code and label, along with the character typed.
 * The codes start as KEY_NONE, so a pattern listed by an action can fill in just one of them.
 */
#pragma once

#include <godot_cpp/classes/input_event_with_modifiers.hpp>

namespace godot {

class InputEventKey : public InputEventWithModifiers {
	GDCLASS(InputEventKey, InputEventWithModifiers)

	Key keycode = KEY_NONE;
	Key physical_keycode = KEY_NONE;
	Key key_label = KEY_NONE;
	int64_t unicode = 0;
	// Marks the repeats that arrive while a key is held. Callers ask through the virtual is_echo,
	// which is false for events that do not override it.
	bool echo = false;

	bool is_same_key(const InputEventKey *p_key) const;

protected:
	static void _bind_methods();

public:
	static constexpr int32_t DEVICE_ID_KEYBOARD = 16;

	// Without this the device would stay at the base default of 0, a number that a joypad can have
	// too.
	InputEventKey() { set_device(DEVICE_ID_KEYBOARD); }

	void set_pressed(bool p_pressed) { pressed = p_pressed; }
	void set_keycode(Key p_keycode) { keycode = p_keycode; }
	Key get_keycode() const { return keycode; }
	void set_physical_keycode(Key p_physical_keycode) { physical_keycode = p_physical_keycode; }
	Key get_physical_keycode() const { return physical_keycode; }
	void set_key_label(Key p_key_label) { key_label = p_key_label; }
	Key get_key_label() const { return key_label; }
	void set_unicode(int64_t p_unicode) { unicode = p_unicode; }
	int64_t get_unicode() const { return unicode; }
	void set_echo(bool p_echo) { echo = p_echo; }
	bool is_echo() const override { return echo; }

	String as_text() const override;

	bool is_action_type() const override { return true; }
	bool is_match(const Ref<InputEvent> &p_event, bool p_exact_match = true) const override;
	bool drives(const InputEvent *p_event, bool p_exact_match, double p_deadzone, Match &r_match) const override;
};

} // namespace godot
