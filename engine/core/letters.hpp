#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot {

// What a character is, by Unicode and whatever the computer's language.
char32_t to_upper_char(char32_t p_char);
char32_t to_lower_char(char32_t p_char);
bool is_upper_char(char32_t p_char);
bool is_lower_char(char32_t p_char);
bool is_letter_char(char32_t p_char);

inline bool is_digit_char(char32_t p_char) {
	return p_char >= '0' && p_char <= '9';
}
inline int hex_digit_value(char32_t p_char) {
	if (is_digit_char(p_char)) {
		return int(p_char - '0');
	}
	const char32_t small = p_char | 0x20;
	return small >= 'a' && small <= 'f' ? int(small - 'a') + 10 : -1;
}
// A letter, a digit or an underscore of a name in code.
inline bool is_word_char(char32_t p_char) {
	return is_digit_char(p_char) || p_char == '_' || ((p_char | 0x20) >= 'a' && (p_char | 0x20) <= 'z');
}

// Adds what is meant by a backslash and the letter behind it, on which r_at stands; then it stands on the last letter
// of the sequence. False when a number breaks off.
bool add_escaped(const String &p_text, int64_t &r_at, String &r_result);

} // namespace godot
