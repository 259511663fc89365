/*
 * Defines String, a text of 32-bit characters in a counted block that copies share, together with
 * its operators and the declarations of its text functions. Copying adds a holder and moving
 * passes the block on. Anything that writes first asks own() for a block of its own, so other
 * copies don't change. Reading goes through ptr() and length(), which also work when there is no
 * block at all. The functions that search, cut or convert are const and give their result as a new
 * value.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/core/defs.hpp>
#include <godot_cpp/variant/char_string.hpp>

#include <atomic>
#include <type_traits>

namespace godot {

// Naming these types is enough for the declarations below. packed_arrays.hpp includes this header,
// so including it here would make a circle.
class Array;
class Dictionary;
class NodePath;
class PackedByteArray;
class PackedFloat64Array;
class PackedStringArray;
class StringName;
class Variant;

// UTF-32 text. Copies share it until one of them is written.
class String {
	// The head of one allocation, with the characters right behind it. It is made and filled by
	// hand in own().
	struct Data {
		// How many Strings point to this block. It is atomic because copies of one text may live
		// in different threads.
		std::atomic<uint32_t> holders;
		// Neither length nor capacity counts the ending zero.
		int64_t length;
		int64_t capacity;
		// The characters begin directly after this head, so the block must be allocated with room
		// for both.
		char32_t *text() { return reinterpret_cast<char32_t *>(this + 1); }
	};
	[[no_unique_address]] MadeByEngine made_by_engine;
	// Null is an empty text without a block. A text can also be empty with a block, so test
	// length() and not this pointer.
	Data *data = nullptr;

	// Gives up our share, frees the block if it was the last one, and leaves this text empty.
	void release();
	// Makes the text ours alone, of this length, what it held kept.
	char32_t *own(int64_t p_length);
	// Adds p_length characters and does nothing for a length of zero or less. The source may lie
	// within this very text.
	String &append(const char32_t *p_text, int64_t p_length);
	String &append_latin1(const char *p_text, int64_t p_length);
	String filled_with(const Array &p_values) const;
	// Ends the program on a bad index. An index equal to the length is allowed, as it reaches the
	// ending zero.
	void check_index(int64_t p_index) const {
		if (unlikely(p_index < 0 || p_index > length())) {
			_crash("An index is out of range of a String.");
		}
	}

	friend class StringName;

public:
	String() = default;
	String(const String &p_other) : data(p_other.data) {
		if (data) {
			// Relaxed order is enough for adding a holder, since p_other already keeps the block
			// alive meanwhile.
			data->holders.fetch_add(1, std::memory_order_relaxed);
		}
	}
	// The block changes hands and the count stays the same. The source must be set to null, or its
	// destructor would give up a share it no longer has.
	String(String &&p_other) noexcept : data(p_other.data) { p_other.data = nullptr; }
	String(const StringName &p_from);
	String(const NodePath &p_from);
	String(const char *p_from);
	String(const wchar_t *p_from);
	String(const char16_t *p_from);
	String(const char32_t *p_from);
	String(const char32_t *p_from, int64_t p_length);
	~String() { release(); }

	String &operator=(const String &p_other) {
		// The copy is made before the old text is let go, so assigning a text to itself, or to one
		// that shares its block, works.
		String(p_other).swap(*this);
		return *this;
	}
	String &operator=(String &&p_other) noexcept {
		// Our old text goes to p_other and is freed when that one is destroyed or assigned anew.
		swap(p_other);
		return *this;
	}
	String &operator=(const char *p_str) { return *this = String(p_str); }
	String &operator=(const char32_t *p_str) { return *this = String(p_str); }
	void swap(String &p_other) noexcept { std::swap(data, p_other.data); }

	// A negative length, here and in the two functions like it below, means reading up to the
	// ending zero.
	static String utf8(const char *p_from, int64_t p_len = -1);
	Error parse_utf8(const char *p_from, int64_t p_len = -1);
	static String utf16(const char16_t *p_from, int64_t p_len = -1);
	static String chr(int64_t p_char);
	static String num(double p_number, int64_t p_decimals = -1);
	static String num_int64(int64_t p_number, int64_t p_base = 10, bool p_capitalize_hex = false);
	static String num_uint64(uint64_t p_number, int64_t p_base = 10, bool p_capitalize_hex = false);

	int64_t length() const { return data ? data->length : 0; }
	bool is_empty() const { return length() == 0; }
	// Gives a pointer even without a block, so callers can read up to the ending zero without
	// asking for null first.
	const char32_t *ptr() const { return data ? data->text() : U""; }
	// Makes the text ours before handing it out. The pointer holds until the text is next resized,
	// assigned or appended to, and an empty text gets a block as well.
	char32_t *ptrw();
	// One past the end is the ending zero.
	const char32_t &operator[](int64_t p_index) const {
		check_index(p_index);
		return ptr()[p_index];
	}
	// Chosen for any String that isn't const, even when only reading, and it copies a shared
	// block. Read through a const reference or ptr() in loops. Take care with writing at the
	// length, as that is where the ending zero stands.
	char32_t &operator[](int64_t p_index) {
		check_index(p_index);
		return ptrw()[p_index];
	}
	// Takes the size with the ending zero, so it is one more than the length() that follows.
	Error resize(int64_t p_size_with_zero);
	// Unlike the [] operators this reports a bad index and gives 0. The length itself counts as
	// bad here.
	int64_t unicode_at(int64_t p_at) const;
	uint32_t hash() const;
	static uint32_t hash(const char *p_latin1);

	CharString utf8() const;
	CharString ascii() const;

	bool operator==(const String &p_str) const;
	bool operator!=(const String &p_str) const { return !(*this == p_str); }
	bool operator==(const char *p_str) const;
	bool operator!=(const char *p_str) const { return !(*this == p_str); }
	bool operator==(const char32_t *p_str) const;
	bool operator!=(const char32_t *p_str) const { return !(*this == p_str); }
	bool operator==(const StringName &p_str) const;
	bool operator!=(const StringName &p_str) const { return !(*this == p_str); }
	// Orders by character number, so "Z" comes before "a". The three comparisons after it are all
	// derived from this one.
	bool operator<(const String &p_str) const;
	bool operator<=(const String &p_str) const { return !(p_str < *this); }
	bool operator>(const String &p_str) const { return p_str < *this; }
	bool operator>=(const String &p_str) const { return !(*this < p_str); }

	String operator+(const String &p_str) const;
	// Not of a const String.
	String operator+(const char *p_str) { return std::as_const(*this) + p_str; }
	String operator+(const char32_t *p_str) { return std::as_const(*this) + p_str; }
	String operator+(char32_t p_char) { return std::as_const(*this) + p_char; }
	String &operator+=(const String &p_str);
	String &operator+=(const char *p_str);
	String &operator+=(const char32_t *p_str);
	String &operator+=(char32_t p_char);
	// Fills %s, %d and their like, or gives the sentence that says why it can't. A Variant is one value even when it
	// holds a list.
	String operator%(const Variant &p_value) const;
	// Catches Array and what derives from it, whose elements become the separate values. Without
	// it an Array could be turned into one Variant and be filled in as a single value.
	template <typename T, std::enable_if_t<std::is_base_of_v<Array, T>, int> = 0>
	String operator%(const T &p_values) const {
		return filled_with(p_values);
	}

	int64_t casecmp_to(const String &p_to) const;
	int64_t nocasecmp_to(const String &p_to) const;
	int64_t naturalcasecmp_to(const String &p_to) const;
	int64_t naturalnocasecmp_to(const String &p_to) const;
	int64_t filecasecmp_to(const String &p_to) const;
	int64_t filenocasecmp_to(const String &p_to) const;

	// A length of -1 means all that is left. Other negative lengths and a negative start give an
	// empty text.
	String substr(int64_t p_from, int64_t p_len = -1) const;
	String get_slice(const String &p_delimiter, int64_t p_slice) const;
	String get_slicec(int64_t p_delimiter, int64_t p_slice) const;
	int64_t get_slice_count(const String &p_delimiter) const;
	int64_t find(const String &p_what, int64_t p_from = 0) const;
	int64_t findn(const String &p_what, int64_t p_from = 0) const;
	int64_t rfind(const String &p_what, int64_t p_from = -1) const;
	int64_t rfindn(const String &p_what, int64_t p_from = -1) const;
	int64_t count(const String &p_what, int64_t p_from = 0, int64_t p_to = 0) const;
	int64_t countn(const String &p_what, int64_t p_from = 0, int64_t p_to = 0) const;
	// Relies on find() giving -1 when there is no match, as 0 is a match at the very start.
	bool contains(const String &p_what) const { return find(p_what) != -1; }
	bool containsn(const String &p_what) const { return findn(p_what) != -1; }
	bool match(const String &p_expr) const;
	bool matchn(const String &p_expr) const;
	bool begins_with(const String &p_text) const;
	bool ends_with(const String &p_text) const;
	bool is_subsequence_of(const String &p_text) const;
	bool is_subsequence_ofn(const String &p_text) const;
	PackedStringArray bigrams() const;
	double similarity(const String &p_text) const;

	String format(const Variant &p_values, const String &p_placeholder = "{_}") const;
	String replace(const String &p_what, const String &p_forwhat) const;
	String replacen(const String &p_what, const String &p_forwhat) const;
	String replace_char(int64_t p_key, int64_t p_with) const;
	String replace_chars(const String &p_keys, int64_t p_with) const;
	String remove_char(int64_t p_what) const;
	String remove_chars(const String &p_chars) const;
	String repeat(int64_t p_count) const;
	String reverse() const;
	String insert(int64_t p_position, const String &p_what) const;
	String erase(int64_t p_position, int64_t p_chars = 1) const;
	String capitalize() const;
	String to_camel_case() const;
	String to_pascal_case() const;
	String to_snake_case() const;
	String to_kebab_case() const;

	// An empty delimiter parts the text into single characters. A p_maxsplit above 0 limits the
	// number of cuts, so there is at most one part more than that.
	PackedStringArray split(const String &p_delimiter = "", bool p_allow_empty = true, int64_t p_maxsplit = 0) const;
	PackedStringArray rsplit(const String &p_delimiter = "", bool p_allow_empty = true, int64_t p_maxsplit = 0) const;
	PackedFloat64Array split_floats(const String &p_delimiter, bool p_allow_empty = true) const;
	// This text is what goes between the parts: String(", ").join(parts).
	String join(const PackedStringArray &p_parts) const;

	String to_upper() const;
	String to_lower() const;
	String left(int64_t p_length) const;
	String right(int64_t p_length) const;
	String strip_edges(bool p_left = true, bool p_right = true) const;
	String strip_escapes() const;
	String lstrip(const String &p_chars) const;
	String rstrip(const String &p_chars) const;
	String trim_prefix(const String &p_prefix) const;
	String trim_suffix(const String &p_suffix) const;
	String lpad(int64_t p_min_length, const String &p_character = " ") const;
	String rpad(int64_t p_min_length, const String &p_character = " ") const;
	String pad_decimals(int64_t p_digits) const;
	String pad_zeros(int64_t p_digits) const;
	String indent(const String &p_prefix) const;

	String get_extension() const;
	String get_basename() const;
	String get_base_dir() const;
	String get_file() const;
	String path_join(const String &p_path) const;
	String simplify_path() const;
	bool is_absolute_path() const;
	bool is_relative_path() const { return !is_absolute_path(); }
	String validate_node_name() const;
	String validate_filename() const;

	String c_escape() const;
	String c_escape_multiline() const;
	String c_unescape() const;
	String json_escape() const;

	bool is_valid_ascii_identifier() const;
	bool is_valid_unicode_identifier() const;
	// Means the ASCII rule. The Unicode one has to be asked for by name.
	bool is_valid_identifier() const { return is_valid_ascii_identifier(); }
	bool is_valid_int() const;
	bool is_valid_float() const;
	bool is_valid_hex_number(bool p_with_prefix = false) const;
	bool is_valid_html_color() const;
	bool is_valid_filename() const;
	int64_t to_int() const;
	double to_float() const;
	int64_t hex_to_int() const;
	int64_t bin_to_int() const;

	PackedByteArray to_ascii_buffer() const;
	PackedByteArray to_utf8_buffer() const;

	ENGINE_ONLY
	bool is_resource_file() const;
	String operator+(const char *p_str) const;
	String operator+(const char32_t *p_str) const;
	String operator+(char32_t p_char) const;
	// Takes a plain int only, so other number types don't turn into one here.
	template <typename T, std::enable_if_t<std::is_same_v<T, int>, int> = 0>
	String operator%(T p_value) const {
		// Variant is only declared at this point. The conditional makes it depend on T, which puts
		// off the need for its definition until the operator is used.
		return *this % std::conditional_t<true, Variant, T>(p_value);
	}
};

String operator+(const char *p_chr, const String &p_str);
String operator+(const char32_t *p_chr, const String &p_str);
String operator+(char32_t p_char, const String &p_str);
// Lets a literal stand on the left. The sides are swapped so that the member comparison does the
// work.
inline bool operator==(const char *p_chr, const String &p_str) {
	return p_str == p_chr;
}
inline bool operator!=(const char *p_chr, const String &p_str) {
	return p_str != p_chr;
}

String itos(int64_t p_val);

} // namespace godot
