#pragma once

#include <godot_cpp/classes/control.hpp>

namespace godot {

class RichTextLabel : public Control {
	GDCLASS(RichTextLabel, Control)

	String text;
	bool use_bbcode = false;
	float visible_ratio = 1.0;
	int32_t visible_characters = -1;

protected:
	static void _bind_methods();

public:
	// As many letters stay shown as were, whatever share of the new text that is.
	void set_text(const String &p_text) { text = p_text; }
	String get_text() const { return text; }
	void set_use_bbcode(bool p_enable) { use_bbcode = p_enable; }
	bool is_using_bbcode() const { return use_bbcode; }
	// The words without their tags.
	String get_parsed_text() const;
	int32_t get_total_character_count() const { return int32_t(get_parsed_text().length()); }
	void set_visible_ratio(double p_ratio);
	double get_visible_ratio() const { return visible_ratio; }
	void set_visible_characters(int32_t p_amount);
	int32_t get_visible_characters() const { return visible_characters; }

	RichTextLabel() { set_clip_contents(true); }
};

} // namespace godot
