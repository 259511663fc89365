/*
 * Adds the modifier keys to events tied to a window, as the shared base of key and mouse events.
 * The protected helpers let those events compare and describe modifiers in the same way.
 */
#pragma once

#include <godot_cpp/classes/input_event_from_window.hpp>

namespace godot {

class InputEventWithModifiers : public InputEventFromWindow {
	GDCLASS(InputEventWithModifiers, InputEventFromWindow)

	bool command_or_control_autoremap = false;
	bool shift = false;
	bool alt = false;
	bool ctrl = false;
	bool meta = false;

protected:
	static void _bind_methods();
	bool modifiers_match(const InputEventWithModifiers *p_event, bool p_exact_match) const;
	String modifiers_text() const;

public:
	void set_command_or_control_autoremap(bool p_enable) { command_or_control_autoremap = p_enable; }
	bool is_command_or_control_autoremap() const { return command_or_control_autoremap; }
	void set_alt_pressed(bool p_pressed) { alt = p_pressed; }
	bool is_alt_pressed() const { return alt; }
	void set_shift_pressed(bool p_pressed) { shift = p_pressed; }
	bool is_shift_pressed() const { return shift; }
	void set_ctrl_pressed(bool p_pressed) { ctrl = p_pressed; }
	// The autoremap counts as ctrl, so after set_ctrl_pressed(false) this still returns true while
	// the autoremap is on. Read the state through this getter, not the field.
	bool is_ctrl_pressed() const { return ctrl || command_or_control_autoremap; }
	void set_meta_pressed(bool p_pressed) { meta = p_pressed; }
	bool is_meta_pressed() const { return meta; }
	BitField<KeyModifierMask> get_modifiers_mask() const;
};

} // namespace godot
