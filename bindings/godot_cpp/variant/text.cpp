/*
 * Construction, decoding and appending call the engine's function table directly, and the
 * remaining operators are built from those. Constructors start from UNMADE storage because the
 * engine call itself constructs the value there. Mixed operands become Strings first, so joining
 * ends up in one of the two appending operators.
 */
#include <godot_cpp/variant/variant.hpp>

#include <string>

// What String and the names have besides the engine's members of them.
namespace godot {

String::String(const char *p_latin1) : Value(UNMADE) {
	engine.string_new_with_latin1_chars(_native_ptr(), p_latin1);
}
String::String(const wchar_t *p_text) : Value(UNMADE) {
	engine.string_new_with_wide_chars(_native_ptr(), p_text);
}
String::String(const char16_t *p_text) : Value(UNMADE) {
	engine.string_new_with_utf16_chars(_native_ptr(), p_text);
}
String::String(const char32_t *p_text) : Value(UNMADE) {
	engine.string_new_with_utf32_chars(_native_ptr(), p_text);
}
StringName::StringName(const char *p_latin1, bool) : Value(UNMADE) {
	// A static one would be expected to stay where it is for as long as the engine runs.
	engine.string_name_new_with_latin1_chars(_native_ptr(), p_latin1, false);
}

// The Error is dropped here, and the caller gets whatever text parse_utf8 left.
String String::utf8(const char *p_text, int64_t p_length) {
	String text;
	text.parse_utf8(p_text, p_length);
	return text;
}
Error String::parse_utf8(const char *p_text, int64_t p_length) {
	*this = String();
	// This constructs a value over the storage instead of assigning to it. The old text has to be
	// released by the assignment above first, or its memory would leak.
	return Error(engine.string_new_with_utf8_chars_and_len2(_native_ptr(), p_text, p_length));
}

// Calls the writer twice: with no buffer it only reports how many bytes are needed, then it fills
// a buffer of that size. A single "é" needs 2 bytes as UTF-8 and 1 as Latin-1. The count leaves
// out an ending zero, which std::string keeps by itself after the bytes.
template <typename Write>
static CharString bytes_of(const String &p_text, Write p_write) {
	std::string bytes(size_t(p_write(p_text._native_ptr(), nullptr, 0)), '\0');
	p_write(p_text._native_ptr(), bytes.data(), int64_t(bytes.size()));
	return CharString(std::move(bytes));
}
CharString String::utf8() const {
	return bytes_of(*this, engine.string_to_utf8_chars);
}
CharString String::ascii() const {
	return bytes_of(*this, engine.string_to_latin1_chars);
}

const char32_t &String::operator[](int64_t p_index) const {
	return *engine.string_operator_index_const(_native_ptr(), p_index);
}
char32_t &String::operator[](int64_t p_index) {
	return *engine.string_operator_index(_native_ptr(), p_index);
}
Error String::resize(int64_t p_size_with_zero) {
	return Error(engine.string_resize(_native_ptr(), p_size_with_zero));
}

// Turns the name into text and compares characters, which costs more than comparing two names.
bool String::operator==(const StringName &p_name) const {
	return *this == String(p_name);
}
// Appends to a copy, so neither operand changes.
String String::operator+(const String &p_other) const {
	String sum = *this;
	sum += p_other;
	return sum;
}
String &String::operator+=(const String &p_other) {
	engine.string_operator_plus_eq_string(_native_ptr(), p_other._native_ptr());
	return *this;
}
String &String::operator+=(char32_t p_char) {
	engine.string_operator_plus_eq_char(_native_ptr(), p_char);
	return *this;
}
// The wrapping makes a Variant that holds a list count as one value, not as one value per element.
String String::operator%(const Variant &p_value) const {
	return filled_with(Array::make(p_value));
}
String String::filled_with(const Array &p_values) const {
	Variant filled;
	bool is_valid = false;
	// The engine's modulo operator on a text does the formatting. Its result arrives as a Variant
	// and is converted to String on return.
	Variant::evaluate(Variant::OP_MODULE, *this, p_values, filled, is_valid);
	return filled;
}

String StringName::operator%(const Variant &p_value) const {
	return String(*this) % p_value;
}

String operator+(const char *p_text, const String &p_other) {
	return String(p_text) + p_other;
}
String operator+(const char32_t *p_text, const String &p_other) {
	return String(p_text) + p_other;
}
// The character becomes a String of its own first; adding it to a pointer or number would be plain
// arithmetic.
String operator+(char32_t p_char, const String &p_other) {
	return String::chr(p_char) + p_other;
}
String itos(int64_t p_value) {
	return String::num_int64(p_value);
}

} // namespace godot
