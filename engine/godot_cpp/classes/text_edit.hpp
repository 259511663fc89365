/*
 * A control that holds one string, which set_text takes and get_text hands back.
 */
#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class TextEdit : public Control {
	GDCLASS(TextEdit, Control)

	String text;

protected:
	static void _bind_methods();

public:
	void set_text(const String &p_text);
	String get_text() const { return text; }

	TextEdit();
};

} // namespace godot
