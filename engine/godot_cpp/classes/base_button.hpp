/*
 * Turns input on a control into presses. Subclasses react by overriding pressed, and buttons can
 * be tied together by sharing a group resource.
 */
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/resource.hpp>

namespace godot {

class BaseButton : public Control {
	GDCLASS(BaseButton, Control)

public:
	enum ActionMode : int {
		ACTION_MODE_BUTTON_PRESS = 0,
		ACTION_MODE_BUTTON_RELEASE = 1,
	};

private:
	ActionMode action_mode = ACTION_MODE_BUTTON_RELEASE;
	bool disabled = false;
	bool toggle_mode = false;
	bool is_on = false;
	// Held down, and whether the pointer is still on the button.
	bool held = false;
	bool held_inside = false;
	Ref<Resource> button_group;

	void press_or_release(const Ref<InputEvent> &p_event);
	void act();
	void release_others();
	// The group is reached as a property only.
	void join(const Ref<Resource> &p_button_group);
	Ref<Resource> joined() const { return button_group; }

protected:
	static void _bind_methods();
	void gui_input(const Ref<InputEvent> &p_event) override;
	virtual void pressed() {}

public:
	void set_disabled(bool p_disabled);
	bool is_disabled() const { return disabled; }
	void set_toggle_mode(bool p_enabled);
	bool is_toggle_mode() const { return toggle_mode; }
	void set_pressed(bool p_pressed);
	void set_pressed_no_signal(bool p_pressed);
	// A toggle button reports its lasting state, a plain one just whether it is held down now.
	// Switching toggle_mode therefore changes which field answers.
	bool is_pressed() const { return toggle_mode ? is_on : held; }
	void set_action_mode(ActionMode p_mode) { action_mode = p_mode; }
	ActionMode get_action_mode() const { return action_mode; }

	// Lets the button take focus by mouse and by keyboard.
	BaseButton() { set_focus_mode(FOCUS_ALL); }
	// Joining a null group takes the same path as changing groups, so leaving needs no code of its
	// own.
	~BaseButton() override { join(Ref<Resource>()); }
};

} // namespace godot

VARIANT_ENUM_CAST(BaseButton::ActionMode);
