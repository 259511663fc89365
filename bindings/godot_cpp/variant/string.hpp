/*
 * Wraps the engine's text value and adds C++ conversions, character access, comparison, joining
 * and formatting. Text in other encodings is converted into a String first, and the operators then
 * work on two Strings. Some overloads are private on purpose: overload resolution still picks
 * them, so the uses they match fail to compile.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/core/engine_value.hpp>
#include <godot_cpp/variant/char_string.hpp>

#include <type_traits>

namespace godot {

class Array;
class Callable;
class Dictionary;
class NodePath;
class PackedByteArray;
class PackedFloat64Array;
class PackedStringArray;
class StringName;
class Variant;

class String : public EngineValue<String, GDEXTENSION_VARIANT_TYPE_STRING, 8> {
	String filled_with(const Array &p_values) const;

public:
	String() = default;
	// Reads each byte as one Latin-1 character. Text in UTF-8 has to go through utf8(), or an
	// accented letter of two bytes becomes two characters.
	String(const char *p_latin1);
	String(const wchar_t *p_text);
	String(const char16_t *p_text);
	String(const char32_t *p_text);

#include <godot_cpp/variant/string_members.hpp>

	// Gives back only the text. Use parse_utf8 where the caller has to know whether the bytes were
	// valid. A length of -1 reads up to the ending zero.
	static String utf8(const char *p_text, int64_t p_length = -1);
	Error parse_utf8(const char *p_text, int64_t p_length = -1);
	CharString utf8() const;
	CharString ascii() const;

	// One past the end is the ending zero.
	const char32_t &operator[](int64_t p_index) const;
	// Counts as a write: the text is separated from copies that share it, even if the reference is
	// only read.
	char32_t &operator[](int64_t p_index);
	const char32_t *ptr() const {
		return &(*this)[0];
	}
	char32_t *ptrw() {
		return &(*this)[0];
	}
	// The count includes the ending zero, so room for 5 characters takes a size of 6.
	Error resize(int64_t p_size_with_zero);

	using EngineValue::operator==;
	using EngineValue::operator!=;
	bool operator==(const char *p_text) const {
		return *this == String(p_text);
	}
	bool operator!=(const char *p_text) const {
		return *this != String(p_text);
	}
	bool operator==(const char32_t *p_text) const {
		return *this == String(p_text);
	}
	bool operator!=(const char32_t *p_text) const {
		return *this != String(p_text);
	}
	bool operator==(const StringName &p_name) const;
	bool operator!=(const StringName &p_name) const {
		return !(*this == p_name);
	}
	bool operator<(const String &p_other) const {
		return is_before<GDEXTENSION_VARIANT_OP_LESS>(p_other);
	}
	// This and the two below are derived from the less-than operator alone, so one engine
	// comparison decides the whole order.
	bool operator<=(const String &p_other) const {
		return !(p_other < *this);
	}
	bool operator>(const String &p_other) const {
		return p_other < *this;
	}
	bool operator>=(const String &p_other) const {
		return !(*this < p_other);
	}

	String operator+(const String &p_other) const;
	// Not const, so it serves only Strings that may change. On a const String the private overload
	// with the same parameter matches better and the call is rejected; wrap the text in String
	// there.
	String operator+(const char *p_text) {
		return std::as_const(*this) + String(p_text);
	}
	String operator+(const char32_t *p_text) {
		return std::as_const(*this) + String(p_text);
	}
	String operator+(char32_t p_char) {
		return std::as_const(*this) + chr(p_char);
	}
	String &operator+=(const String &p_other);
	String &operator+=(const char *p_text) {
		return *this += String(p_text);
	}
	String &operator+=(const char32_t *p_text) {
		return *this += String(p_text);
	}
	String &operator+=(char32_t p_char);
	// Fills %s, %d and their like, or gives the sentence that says why it can't. A Variant is one value even when it
	// holds a list.
	String operator%(const Variant &p_value) const;
	// Chosen for Array and classes derived from it, whose elements each fill one placeholder. The
	// same list inside a Variant goes to the overload above and fills a single one.
	template <typename T, std::enable_if_t<std::is_base_of_v<Array, T>, int> = 0>
	String operator%(const T &p_values) const {
		return filled_with(p_values);
	}

private: // Ambiguous with the binding layer that games ship with.
	String operator+(const char *p_text) const;
	String operator+(const char32_t *p_text) const;
	String operator+(char32_t p_char) const;
	// Matches exactly int, so formatting with a bare int doesn't compile. Wrap the number in a
	// Variant first.
	template <typename T, std::enable_if_t<std::is_same_v<T, int>, int> = 0>
	String operator%(T p_value) const;
};

String operator+(const char *p_text, const String &p_other);
String operator+(const char32_t *p_text, const String &p_other);
String operator+(char32_t p_char, const String &p_other);
inline bool operator==(const char *p_text, const String &p_other) {
	return p_other == p_text;
}
inline bool operator!=(const char *p_text, const String &p_other) {
	return p_other != p_text;
}

String itos(int64_t p_value);

} // namespace godot
