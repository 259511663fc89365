/*
 * Carries the position of one joypad axis. Unlike the button event it offers no set_pressed, so
 * callers supply only the axis and its value.
 */
#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

class InputEventJoypadMotion : public InputEvent {
	GDCLASS(InputEventJoypadMotion, InputEvent)

	JoyAxis axis = JOY_AXIS_LEFT_X;
	double axis_value = 0.0;

protected:
	static void _bind_methods();

public:
	void set_axis(JoyAxis p_axis) { axis = p_axis; }
	JoyAxis get_axis() const { return axis; }
	void set_axis_value(double p_axis_value);
	double get_axis_value() const { return axis_value; }

	String as_text() const override;
	bool is_action_type() const override { return true; }
	bool is_match(const Ref<InputEvent> &p_event, bool p_exact_match = true) const override;
	// The deadzone matters for sticks that do not rest exactly at zero: a deadzone of 0.2 covers a
	// drift of 0.05.
	bool drives(const InputEvent *p_event, bool p_exact_match, double p_deadzone, Match &r_match) const override;
};

} // namespace godot
