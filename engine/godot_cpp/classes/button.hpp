/*
 * Adds a text and its wrapping mode to the press handling of BaseButton, with a minimum size of
 * its own.
 */
#pragma once

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/text_server.hpp>

namespace godot {

class Button : public BaseButton {
	GDCLASS(Button, BaseButton)

	String text;
	// Wrapping is off at first, so the text keeps its own lines.
	TextServer::AutowrapMode autowrap_mode = TextServer::AUTOWRAP_OFF;

protected:
	static void _bind_methods();

public:
	void set_text(const String &p_text);
	String get_text() const { return text; }
	void set_autowrap_mode(TextServer::AutowrapMode p_autowrap_mode);
	TextServer::AutowrapMode get_autowrap_mode() const { return autowrap_mode; }
	Vector2 get_minimum_size() const override;
};

} // namespace godot
