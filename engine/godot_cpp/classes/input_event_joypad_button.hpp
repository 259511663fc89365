/*
 * Describes a joypad button going down or up. An action lists one instance as a pattern; drives is
 * called on that pattern with the incoming event and hands back the strength through r_match.
 */
#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

class InputEventJoypadButton : public InputEvent {
	GDCLASS(InputEventJoypadButton, InputEvent)

	JoyButton button_index = JOY_BUTTON_A;
	// Independent of pressed: setting one leaves the other unchanged, so a sender has to set both.
	double pressure = 0.0;

protected:
	static void _bind_methods();

public:
	void set_button_index(JoyButton p_button_index) { button_index = p_button_index; }
	JoyButton get_button_index() const { return button_index; }
	void set_pressure(double p_pressure) { pressure = p_pressure; }
	double get_pressure() const { return pressure; }
	void set_pressed(bool p_pressed) { pressed = p_pressed; }

	String as_text() const override;
	bool is_action_type() const override { return true; }
	bool is_match(const Ref<InputEvent> &p_event, bool p_exact_match = true) const override;
	bool drives(const InputEvent *p_event, bool p_exact_match, double p_deadzone, Match &r_match) const override;
};

} // namespace godot
