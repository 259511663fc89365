// Controls that show or take text.

#include <gui/text_size.hpp>

#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/line_edit.hpp>
#include <godot_cpp/classes/rich_text_label.hpp>
#include <godot_cpp/classes/text_edit.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

#include <algorithm>
#include <cmath>

namespace godot {

Vector2 text_size(const String &p_text, int32_t p_font_size) {
	int64_t longest = 0;
	int64_t lines = 0;
	for (const String &line : p_text.split("\n")) {
		longest = MAX(longest, line.length());
		lines++;
	}
	return Vector2(std::ceil(longest * p_font_size * 0.55), lines * std::ceil(p_font_size * 1.4));
}

void TextServer::_bind_methods() {
	BIND_ENUM_CONSTANT(AUTOWRAP_OFF);
	BIND_ENUM_CONSTANT(AUTOWRAP_ARBITRARY);
	BIND_ENUM_CONSTANT(AUTOWRAP_WORD);
	BIND_ENUM_CONSTANT(AUTOWRAP_WORD_SMART);
}

// How many letters a share of them is, and the other way round. -1 is all.

static void show_ratio(double p_ratio, int32_t p_total, float &r_ratio, int32_t &r_characters) {
	// The ratio comes in by value, so a caller may pass the same field as input and as r_ratio, as
	// Label::set_text() does.
	r_ratio = float(CLAMP(p_ratio, 0.0, 1.0));
	// Cut down to whole letters: 0.5 of 5 shows 2. A full ratio becomes -1 rather than the total,
	// so that it goes on meaning everything when the text grows.
	r_characters = r_ratio >= 1.0f ? -1 : int32_t(p_total * r_ratio);
}

static void show_characters(int32_t p_amount, int32_t p_total, float &r_ratio, int32_t &r_characters) {
	r_characters = p_amount;
	// A negative amount stands for all of the text and gives 1. An empty text gives 1 too, which
	// keeps the division from having a zero below it. 3 of 12 gives 0.25.
	r_ratio = p_amount < 0 || p_total == 0 ? 1.0f : float(p_amount) / float(p_total);
}

// Label.

Label::Label() {
	// ViewportGui::find_in() passes over controls with this filter, so a click on a label reaches
	// whatever lies behind it.
	set_mouse_filter(MOUSE_FILTER_IGNORE);
	set_v_size_flags(SIZE_SHRINK_CENTER);
}

void Label::set_text(const String &p_text) {
	if (text == p_text) {
		return;
	}
	text = p_text;
	// Keeps the share and works out the count anew: at 0.5, going from 4 letters to 10 moves the
	// count from 2 to 5. It has to follow the assignment, as the total must be that of the new
	// text.
	show_ratio(visible_ratio, get_total_character_count(), visible_ratio, visible_characters);
	update_minimum_size();
}

void Label::set_autowrap_mode(TextServer::AutowrapMode p_autowrap_mode) {
	autowrap_mode = p_autowrap_mode;
	update_minimum_size();
}

void Label::set_visible_ratio(double p_ratio) {
	show_ratio(p_ratio, get_total_character_count(), visible_ratio, visible_characters);
}

void Label::set_visible_characters(int32_t p_amount) {
	show_characters(p_amount, get_total_character_count(), visible_ratio, visible_characters);
}

Vector2 Label::get_minimum_size() const {
	const Vector2 needed = text_size(text, get_font_size());
	// A wrapping label can be made narrow, so it asks for hardly any width and leaves that to its
	// container. The height still counts just the line breaks written in the text.
	return autowrap_mode == TextServer::AUTOWRAP_OFF ? needed : Vector2(1, needed.y);
}

void Label::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_text", "text"), &Label::set_text);
	ClassDB::bind_method(D_METHOD("get_text"), &Label::get_text);
	ClassDB::bind_method(D_METHOD("set_horizontal_alignment", "alignment"), &Label::set_horizontal_alignment);
	ClassDB::bind_method(D_METHOD("get_horizontal_alignment"), &Label::get_horizontal_alignment);
	ClassDB::bind_method(D_METHOD("set_vertical_alignment", "alignment"), &Label::set_vertical_alignment);
	ClassDB::bind_method(D_METHOD("get_vertical_alignment"), &Label::get_vertical_alignment);
	ClassDB::bind_method(D_METHOD("set_autowrap_mode", "autowrap_mode"), &Label::set_autowrap_mode);
	ClassDB::bind_method(D_METHOD("get_autowrap_mode"), &Label::get_autowrap_mode);
	ClassDB::bind_method(D_METHOD("get_total_character_count"), &Label::get_total_character_count);
	ClassDB::bind_method(D_METHOD("set_visible_ratio", "ratio"), &Label::set_visible_ratio);
	ClassDB::bind_method(D_METHOD("get_visible_ratio"), &Label::get_visible_ratio);
	ClassDB::bind_method(D_METHOD("set_visible_characters", "amount"), &Label::set_visible_characters);
	ClassDB::bind_method(D_METHOD("get_visible_characters"), &Label::get_visible_characters);
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "text", PROPERTY_HINT_MULTILINE_TEXT), "set_text", "get_text");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "horizontal_alignment", PROPERTY_HINT_ENUM, "Left,Center,Right,Fill"),
			"set_horizontal_alignment", "get_horizontal_alignment");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "vertical_alignment", PROPERTY_HINT_ENUM, "Top,Center,Bottom,Fill"),
			"set_vertical_alignment", "get_vertical_alignment");
	// An enum hint matches names to values by position, starting from 0, so the names have to stay
	// in the order of the enum.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "autowrap_mode", PROPERTY_HINT_ENUM, "Off,Arbitrary,Word,Word (Smart)"),
			"set_autowrap_mode", "get_autowrap_mode");
	// Writing this one also sets visible_ratio, and the other way round, so whichever is written
	// last decides how much is shown.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "visible_characters"), "set_visible_characters", "get_visible_characters");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "visible_ratio", PROPERTY_HINT_RANGE, "0,1,0.001"), "set_visible_ratio",
			"get_visible_ratio");
}

// Rich text.

String RichTextLabel::get_parsed_text() const {
	// Tags that vanish from the result. A name that is neither here nor handled below is taken for
	// ordinary text and stays with its brackets: "[b]Hi[/b] [x]" gives "Hi [x]". A new tag has to
	// be added here or its brackets will be counted as letters.
	static const char *const known[] = { "b", "i", "u", "s", "code", "char", "p", "br", "hr", "center", "left", "right",
		"fill", "indent", "url", "hint", "img", "font", "font_size", "dropcap", "opentype_features", "lang", "color",
		"bgcolor", "fgcolor", "outline_size", "outline_color", "table", "cell", "ul", "ol", "wave", "tornado", "shake",
		"fade", "rainbow", "pulse" };
	if (!use_bbcode) {
		return text;
	}
	String words;
	// Each round either moves past a closing bracket or returns, so the loop comes to an end on
	// any text.
	for (int64_t at = 0; at < text.length();) {
		const int64_t open = text.find("[", at);
		const int64_t close = open < 0 ? -1 : text.find("]", open);
		// No further bracket, or one that is never closed: the rest is copied as it stands, so "a
		// [b" stays "a [b".
		if (close < 0) {
			return words + text.substr(at);
		}
		words += text.substr(at, open - at);
		at = close + 1;
		const String tag = text.substr(open + 1, close - open - 1);
		// Both cuts are needed, since a tag may carry a value or named options: "color=red" is cut
		// at the equals sign, and "img width=20" first becomes "img width", then "img". Dropping
		// the slash lets a closing tag be looked up under the same name.
		const String name = tag.trim_prefix("/").get_slice("=", 0).get_slice(" ", 0);
		if (name == "lb" || name == "rb") {
			words += name == "lb" ? "[" : "]";
		} else if (name == "br") {
			words += "\n";
		} else if (name == "img" && !tag.begins_with("/")) {
			// Its path isn't read out.
			const int64_t end = text.find("[/img]", at);
			// Stops in front of [/img], which the next round drops as a known tag. Without a
			// closing tag the rest of the text is left out.
			at = end < 0 ? text.length() : end;
		} else if (std::none_of(std::begin(known), std::end(known), [&](const char *word) { return name == word; })) {
			words += "[" + tag + "]";
		}
	}
	return words;
}

void RichTextLabel::set_visible_ratio(double p_ratio) {
	// Compared as float because that is how it is stored: 0.1 as a double never equals 0.1f, and
	// the letters would be counted again on each call.
	if (float(p_ratio) != visible_ratio) {
		show_ratio(p_ratio, get_total_character_count(), visible_ratio, visible_characters);
	}
}

void RichTextLabel::set_visible_characters(int32_t p_amount) {
	show_characters(p_amount, get_total_character_count(), visible_ratio, visible_characters);
}

void RichTextLabel::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_text", "text"), &RichTextLabel::set_text);
	ClassDB::bind_method(D_METHOD("get_text"), &RichTextLabel::get_text);
	ClassDB::bind_method(D_METHOD("set_use_bbcode", "enable"), &RichTextLabel::set_use_bbcode);
	ClassDB::bind_method(D_METHOD("is_using_bbcode"), &RichTextLabel::is_using_bbcode);
	ClassDB::bind_method(D_METHOD("get_parsed_text"), &RichTextLabel::get_parsed_text);
	ClassDB::bind_method(D_METHOD("get_total_character_count"), &RichTextLabel::get_total_character_count);
	ClassDB::bind_method(D_METHOD("set_visible_ratio", "ratio"), &RichTextLabel::set_visible_ratio);
	ClassDB::bind_method(D_METHOD("get_visible_ratio"), &RichTextLabel::get_visible_ratio);
	ClassDB::bind_method(D_METHOD("set_visible_characters", "amount"), &RichTextLabel::set_visible_characters);
	ClassDB::bind_method(D_METHOD("get_visible_characters"), &RichTextLabel::get_visible_characters);
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "bbcode_enabled"), "set_use_bbcode", "is_using_bbcode");
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "text", PROPERTY_HINT_MULTILINE_TEXT), "set_text", "get_text");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "visible_characters"), "set_visible_characters", "get_visible_characters");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "visible_ratio", PROPERTY_HINT_RANGE, "0,1,0.001"), "set_visible_ratio",
			"get_visible_ratio");
}

// One line to write in. Whoever sets its text has the pen stand before it.

void LineEdit::set_text(const String &p_text) {
	text = p_text;
	// The old caret could lie beyond the end of a shorter text. No text_changed goes out from
	// here; type() and clear() send it themselves.
	caret = 0;
	update_minimum_size();
}

// Serves both for writing and for deleting: it is given all that shall stand before the caret and
// puts what stood behind it after that. With "abcd" and the caret at 2, Backspace passes "a" and
// gives "acd" with the caret at 1; writing x passes "abx" and gives "abxcd" with the caret at 3.
void LineEdit::type(const String &p_before_caret) {
	// Put together first, since set_text() replaces the text and moves the caret to 0. For the
	// same reason the caret is set afterwards.
	const String whole = p_before_caret + text.substr(caret);
	set_text(whole);
	caret = p_before_caret.length();
	emit_signal(SNAME("text_changed"), text);
}

void LineEdit::clear() {
	set_text(String());
	emit_signal(SNAME("text_changed"), text);
}

void LineEdit::gui_input(const Ref<InputEvent> &p_event) {
	const InputEventKey *key = Object::cast_to<InputEventKey>(p_event.ptr());
	// Releases, other kinds of events and all keys of a field that can't be edited are left
	// unaccepted, so others may still use them.
	if (!key || !key->is_pressed() || !editable) {
		return;
	}
	if (key->get_keycode() == KEY_ENTER || key->get_keycode() == KEY_KP_ENTER) {
		// Accepted before the signal goes out, so the key is already marked as handled when
		// listeners run, and ViewportGui::input() won't try it as a focus move.
		accept_event();
		emit_signal(SNAME("text_submitted"), text);
	} else if (key->get_keycode() == KEY_BACKSPACE) {
		accept_event();
		// At the very start nothing is deleted and no signal is sent, yet the key counts as used.
		if (caret > 0) {
			type(text.substr(0, caret - 1));
		}
	} else if (key->get_unicode() >= 32) {
		// Below 32 lie the control characters, and 0 stands for keys that write nothing, such as
		// the arrows. They stay unaccepted, which leaves the arrows and Tab free to move the
		// focus.
		accept_event();
		type(text.substr(0, caret) + String::chr(key->get_unicode()));
	}
}

Vector2 LineEdit::get_minimum_size() const {
	// Room for four letters and a margin, whatever the text is, so the field doesn't grow while
	// somebody writes. At size 16 that is 36 + 8 by 23 + 8.
	return text_size("MMMM", get_font_size()) + Vector2(8, 8);
}

void LineEdit::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_text", "text"), &LineEdit::set_text);
	ClassDB::bind_method(D_METHOD("get_text"), &LineEdit::get_text);
	ClassDB::bind_method(D_METHOD("set_editable", "enabled"), &LineEdit::set_editable);
	ClassDB::bind_method(D_METHOD("is_editable"), &LineEdit::is_editable);
	ClassDB::bind_method(D_METHOD("clear"), &LineEdit::clear);
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "text"), "set_text", "get_text");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "editable"), "set_editable", "is_editable");
	ADD_SIGNAL(MethodInfo("text_changed", PropertyInfo(Variant::STRING, "new_text")));
	ADD_SIGNAL(MethodInfo("text_submitted", PropertyInfo(Variant::STRING, "new_text")));
}

// A page of text.

TextEdit::TextEdit() {
	// Moving the focus by key considers FOCUS_ALL controls alone, so this puts the page within
	// reach of Tab and the arrows.
	set_focus_mode(FOCUS_ALL);
	set_clip_contents(true);
}

void TextEdit::set_text(const String &p_text) {
	text = p_text;
	// Sent on each call, even when the text is the same as before.
	emit_signal(SNAME("text_set"));
}

void TextEdit::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_text", "text"), &TextEdit::set_text);
	ClassDB::bind_method(D_METHOD("get_text"), &TextEdit::get_text);
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "text", PROPERTY_HINT_MULTILINE_TEXT), "set_text", "get_text");
	ADD_SIGNAL(MethodInfo("text_set"));
}

} // namespace godot
