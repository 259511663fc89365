/*
 * Names an action directly instead of a key or button. It overrides is_match but not drives, so
 * when an action lists such an event, the inherited drives answers false and no incoming event
 * drives the action through it.
 */
#pragma once

#include <godot_cpp/classes/input_event.hpp>

namespace godot {

class InputEventAction : public InputEvent {
	GDCLASS(InputEventAction, InputEvent)

	StringName action;
	double strength = 1.0;

protected:
	static void _bind_methods();

public:
	void set_action(const StringName &p_action) { action = p_action; }
	StringName get_action() const { return action; }
	void set_pressed(bool p_pressed) { pressed = p_pressed; }
	void set_strength(double p_strength);
	double get_strength() const { return strength; }

	String as_text() const override;
	bool is_action_type() const override { return true; }
	bool is_match(const Ref<InputEvent> &p_event, bool p_exact_match = true) const override;
};

} // namespace godot
