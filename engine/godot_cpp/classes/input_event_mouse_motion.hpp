/*
 * Carries how far and how fast the mouse moved, on top of its position. It does not override
 * is_action_type or drives, so motion drives no action.
 */
#pragma once

#include <godot_cpp/classes/input_event_mouse.hpp>

namespace godot {

class InputEventMouseMotion : public InputEventMouse {
	GDCLASS(InputEventMouseMotion, InputEventMouse)

	Vector2 relative;
	Vector2 screen_relative;
	Vector2 velocity;

protected:
	static void _bind_methods();

public:
	void set_relative(const Vector2 &p_relative) { relative = p_relative; }
	Vector2 get_relative() const { return relative; }
	void set_screen_relative(const Vector2 &p_relative) { screen_relative = p_relative; }
	Vector2 get_screen_relative() const { return screen_relative; }
	void set_velocity(const Vector2 &p_velocity) { velocity = p_velocity; }
	Vector2 get_velocity() const { return velocity; }

	// Changes this event in place when it takes in the later one; a false result means the caller
	// must keep both.
	bool accumulate(const Ref<InputEvent> &p_with_event) override;
	Ref<InputEvent> xformed_by(const Transform2D &p_xform, const Vector2 &p_local_ofs = Vector2()) const override;
};

} // namespace godot
