/*
 * Describes a finger touching or leaving the screen, told apart from other fingers by its index.
 * It keeps the inherited is_action_type and drives, so a touch drives no action by itself.
 */
#pragma once

#include <godot_cpp/classes/input_event_from_window.hpp>

namespace godot {

class InputEventScreenTouch : public InputEventFromWindow {
	GDCLASS(InputEventScreenTouch, InputEventFromWindow)

	int32_t index = 0;
	Vector2 position;
	bool double_tap = false;

protected:
	static void _bind_methods();

public:
	void set_index(int32_t p_index) { index = p_index; }
	int32_t get_index() const { return index; }
	void set_position(const Vector2 &p_position) { position = p_position; }
	Vector2 get_position() const { return position; }
	void set_pressed(bool p_pressed) { pressed = p_pressed; }
	// A cancelled touch is neither pressed nor released, whatever pressed holds.
	void set_canceled(bool p_canceled) { canceled = p_canceled; }
	void set_double_tap(bool p_double_tap) { double_tap = p_double_tap; }
	bool is_double_tap() const { return double_tap; }

	Ref<InputEvent> xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs = Vector2()) const override;
};

} // namespace godot
