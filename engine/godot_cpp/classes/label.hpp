/*
 * Holds a text and how it is to be laid out and revealed in a control. Most setters only store;
 * those for text, wrapping and the visible part are defined elsewhere, as is the minimum size that
 * the control's layout asks for.
 */
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/text_server.hpp>

namespace godot {

class Label : public Control {
	GDCLASS(Label, Control)

	String text;
	HorizontalAlignment horizontal_alignment = HORIZONTAL_ALIGNMENT_LEFT;
	VerticalAlignment vertical_alignment = VERTICAL_ALIGNMENT_TOP;
	TextServer::AutowrapMode autowrap_mode = TextServer::AUTOWRAP_OFF;
	// This and visible_characters are two ways to say how much is shown; 1.0 and -1 both stand for
	// the whole text.
	float visible_ratio = 1.0;
	int32_t visible_characters = -1;

protected:
	static void _bind_methods();

public:
	void set_text(const String &p_text);
	String get_text() const { return text; }
	void set_horizontal_alignment(HorizontalAlignment p_alignment) { horizontal_alignment = p_alignment; }
	HorizontalAlignment get_horizontal_alignment() const { return horizontal_alignment; }
	void set_vertical_alignment(VerticalAlignment p_alignment) { vertical_alignment = p_alignment; }
	VerticalAlignment get_vertical_alignment() const { return vertical_alignment; }
	void set_autowrap_mode(TextServer::AutowrapMode p_autowrap_mode);
	TextServer::AutowrapMode get_autowrap_mode() const { return autowrap_mode; }
	// Counts spaces and line breaks too, as it is the plain length of the string.
	int32_t get_total_character_count() const { return int32_t(text.length()); }
	void set_visible_ratio(double p_ratio);
	double get_visible_ratio() const { return visible_ratio; }
	void set_visible_characters(int32_t p_amount);
	int32_t get_visible_characters() const { return visible_characters; }
	Vector2 get_minimum_size() const override;

	Label();
};

} // namespace godot
