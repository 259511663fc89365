/*
 * Keeps one line of editable text and the caret's place in it, and takes its keys through
 * gui_input.
 */
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class LineEdit : public Control {
	GDCLASS(LineEdit, Control)

	String text;
	int64_t caret = 0;
	bool editable = true;

	void type(const String &p_before_caret);

protected:
	static void _bind_methods();
	void gui_input(const Ref<InputEvent> &p_event) override;

public:
	void set_text(const String &p_text);
	String get_text() const { return text; }
	void set_editable(bool p_enabled) { editable = p_enabled; }
	bool is_editable() const { return editable; }
	void clear();
	Vector2 get_minimum_size() const override;

	// A control takes no focus by default, and without it no keys would arrive here.
	LineEdit() { set_focus_mode(FOCUS_ALL); }
};

} // namespace godot
