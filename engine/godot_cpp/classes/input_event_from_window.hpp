/*
 * Adds the id of a window, 0 until set, as the common base of touch events and events with
 * modifiers.
 */
#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

class InputEventFromWindow : public InputEvent {
	GDCLASS(InputEventFromWindow, InputEvent)

	int64_t window_id = 0;

protected:
	static void _bind_methods();

public:
	void set_window_id(int64_t p_id) { window_id = p_id; }
	int64_t get_window_id() const { return window_id; }
};

} // namespace godot
