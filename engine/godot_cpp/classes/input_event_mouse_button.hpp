/*
 * Describes a mouse button going down or up, and can act as a pattern in an action. For a control
 * with its own coordinates, xformed_by returns an event instead of changing this one, since it is
 * const.
 */
#pragma once

#include <godot_cpp/classes/input_event_mouse.hpp>

namespace godot {

class InputEventMouseButton : public InputEventMouse {
	GDCLASS(InputEventMouseButton, InputEventMouse)

	MouseButton button_index = MOUSE_BUTTON_NONE;
	double factor = 1.0;
	bool double_click = false;

protected:
	static void _bind_methods();

public:
	void set_factor(double p_factor) { factor = p_factor; }
	double get_factor() const { return factor; }
	void set_button_index(MouseButton p_button_index) { button_index = p_button_index; }
	MouseButton get_button_index() const { return button_index; }
	void set_pressed(bool p_pressed) { pressed = p_pressed; }
	// Cancelling overrides both states: with pressed and canceled both true, is_pressed and
	// is_released are both false. Code waiting for a release must therefore check is_canceled too.
	void set_canceled(bool p_canceled) { canceled = p_canceled; }
	void set_double_click(bool p_double_click) { double_click = p_double_click; }
	bool is_double_click() const { return double_click; }

	String as_text() const override;
	bool is_action_type() const override { return true; }
	bool is_match(const Ref<InputEvent> &p_event, bool p_exact_match = true) const override;
	bool drives(const InputEvent *p_event, bool p_exact_match, double p_deadzone, Match &r_match) const override;
	Ref<InputEvent> xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs = Vector2()) const override;
};

} // namespace godot
