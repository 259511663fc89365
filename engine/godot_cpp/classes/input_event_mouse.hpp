/*
 * Holds what mouse button and motion events share: the buttons held and two positions. Both
 * positions are plain stored values, so setting one does not update the other.
 */
#pragma once

#include <godot_cpp/classes/input_event_with_modifiers.hpp>

namespace godot {

class InputEventMouse : public InputEventWithModifiers {
	GDCLASS(InputEventMouse, InputEventWithModifiers)

	BitField<MouseButtonMask> button_mask = 0;
	Vector2 position;
	Vector2 global_position;

protected:
	static void _bind_methods();
	// Takes the same transform and offset as xformed_by, so that both derived events can fill
	// these shared fields in one way.
	void copy_from(const InputEventMouse *p_event, const Transform2D &p_xform, const Vector2 &p_local_ofs);

public:
	static constexpr int32_t DEVICE_ID_MOUSE = 32;

	// Replaces the default device 0, keeping mouse events distinct from keyboard events and
	// joypads.
	InputEventMouse() { set_device(DEVICE_ID_MOUSE); }

	void set_button_mask(BitField<MouseButtonMask> p_button_mask) { button_mask = p_button_mask; }
	BitField<MouseButtonMask> get_button_mask() const { return button_mask; }
	void set_position(const Vector2 &p_position) { position = p_position; }
	Vector2 get_position() const { return position; }
	void set_global_position(const Vector2 &p_global_position) { global_position = p_global_position; }
	Vector2 get_global_position() const { return global_position; }
};

} // namespace godot
