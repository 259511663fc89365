/*
 * Holds the core of String: letter case for single characters, the shared memory block, and
 * building, decoding, encoding, comparing and joining texts. Writing goes through own(), which
 * gives a block that no other String holds, and release() gives a block back when its last holder
 * leaves. The constructors and the += operators lead to append() or append_latin1(), which call
 * own() and copy the new characters in behind the old ones. UTF-8 and UTF-16 come in as one
 * char32_t for each character, with bad UTF-8 replaced.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/node_path.hpp>
#include <godot_cpp/variant/packed_arrays.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/string_name.hpp>

#include <core/letters.hpp>

#include <algorithm>
#include <cmath>
#include <locale.h>
#include <string_view>
#include <wctype.h>

// What a text is and how it is put together. What it is asked about stands in string_search.cpp, what it is turned into
// in string_change.cpp, and texts that are numbers in string_numbers.cpp.

namespace godot {

// Looks for a UTF-8 locale once and keeps it for the life of the program. It is null when neither
// name is installed, and the callers then leave characters outside ASCII as they are.
static locale_t letters() {
	static const locale_t unicode = [] {
		const locale_t found = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
		return found ? found : newlocale(LC_CTYPE_MASK, "en_US.UTF-8", nullptr);
	}();
	return unicode;
}

char32_t to_upper_char(char32_t p_char) {
	// ASCII is answered without the locale, so it works even when none was found.
	if (p_char < 128) {
		return p_char >= 'a' && p_char <= 'z' ? p_char - 32 : p_char;
	}
	return letters() ? char32_t(towupper_l(wint_t(p_char), letters())) : p_char;
}
char32_t to_lower_char(char32_t p_char) {
	if (p_char < 128) {
		return p_char >= 'A' && p_char <= 'Z' ? p_char + 32 : p_char;
	}
	return letters() ? char32_t(towlower_l(wint_t(p_char), letters())) : p_char;
}
// A character is a capital if making it small changes it, so digits and signs are neither upper
// nor lower.
bool is_upper_char(char32_t p_char) {
	return to_lower_char(p_char) != p_char;
}
bool is_lower_char(char32_t p_char) {
	return to_upper_char(p_char) != p_char;
}
bool is_letter_char(char32_t p_char) {
	if (p_char < 128) {
		// Setting bit 0x20 folds capitals onto small letters: 'A' is 0x41 and becomes 0x61, 'a'.
		return (p_char | 0x20) >= 'a' && (p_char | 0x20) <= 'z';
	}
	return letters() && iswalpha_l(wint_t(p_char), letters());
}

void String::release() {
	// fetch_sub gives the count before the subtraction, so 1 means this was the last holder. The
	// acquire and release order makes the writes of other threads visible before the memory goes.
	if (data && data->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) {
		::operator delete(data);
	}
	data = nullptr;
}

char32_t *String::own(int64_t p_length) {
	// The block is reused only when it is big enough and nobody else holds it. Otherwise a write
	// would show up in the other copies.
	if (data && data->capacity >= p_length && data->holders.load(std::memory_order_acquire) == 1) {
		data->length = p_length;
		data->text()[p_length] = 0;
		return data->text();
	}
	const int64_t held = length();
	// What grows will grow again.
	const int64_t capacity = held && p_length > held ? p_length + p_length / 2 : p_length;
	// One more character than the capacity is reserved for the ending zero. Example: growing from
	// 10 to 12 characters gives a capacity of 18 and room for 19.
	Data *made = static_cast<Data *>(::operator new(sizeof(Data) + size_t(capacity + 1) * sizeof(char32_t)));
	new (&made->holders) std::atomic<uint32_t>(1);
	made->length = p_length;
	made->capacity = capacity;
	// Copying has to come before release(), which may free the block that ptr() points into. When
	// shrinking, only the part that still fits is copied.
	memcpy(made->text(), ptr(), size_t(MIN(held, p_length)) * sizeof(char32_t));
	made->text()[p_length] = 0;
	release();
	data = made;
	return data->text();
}

String &String::append(const char32_t *p_text, int64_t p_length) {
	if (p_length > 0) {
		// If the source lies in our own block, this second holder forces own() to make a new block
		// and keeps the old one alive until the copy is done. So text += text works.
		const String keep = p_text >= ptr() && p_text <= ptr() + length() ? *this : String(); // It may be ours.
		const int64_t held = length();
		memcpy(own(held + p_length) + held, p_text, size_t(p_length) * sizeof(char32_t));
	}
	return *this;
}

String &String::append_latin1(const char *p_text, int64_t p_length) {
	if (p_length > 0) {
		const int64_t held = length();
		char32_t *to = own(held + p_length) + held;
		for (int64_t i = 0; i < p_length; i++) {
			// Without the cast a byte such as 0xE9 could be negative as a char and widen to
			// 0xFFFFFFE9 instead of 0xE9.
			to[i] = uint8_t(p_text[i]);
		}
	}
	return *this;
}

String::String(const char *p_from) {
	if (p_from) {
		append_latin1(p_from, int64_t(strlen(p_from)));
	}
}
String::String(const wchar_t *p_from) {
	// The cast below reads wide characters as UTF-32, which needs both types to have the same
	// size.
	static_assert(sizeof(wchar_t) == sizeof(char32_t));
	*this = String(reinterpret_cast<const char32_t *>(p_from));
}
String::String(const char16_t *p_from) : String(utf16(p_from)) {}
String::String(const char32_t *p_from) {
	if (p_from) {
		append(p_from, int64_t(std::char_traits<char32_t>::length(p_from)));
	}
}
String::String(const char32_t *p_from, int64_t p_length) {
	append(p_from, p_length);
}

String String::utf8(const char *p_from, int64_t p_len) {
	String text;
	text.parse_utf8(p_from, p_len);
	return text;
}

// Replaces the text even on failure. A null source leaves it empty, while bad bytes become U+FFFD
// and decoding goes on, so the caller gets a readable text along with the error.
Error String::parse_utf8(const char *p_from, int64_t p_len) {
	*this = String();
	if (!p_from) {
		return ERR_INVALID_DATA;
	}
	const uint8_t *at = reinterpret_cast<const uint8_t *>(p_from);
	const uint8_t *end = at + (p_len < 0 ? strlen(p_from) : size_t(p_len));
	if (end - at >= 3 && at[0] == 0xEF && at[1] == 0xBB && at[2] == 0xBF) {
		at += 3; // The mark of its encoding.
	}
	if (at == end) {
		return OK;
	}
	Error result = OK;
	// No character takes less than one byte, so the number of bytes is enough room for the result.
	char32_t *to = own(end - at);
	char32_t *first = to;
	while (at < end && *at) {
		const uint8_t lead = *at++;
		// The first byte tells how many follow. 0xC0, 0xC1 and anything from 0xF5 up can't begin a
		// valid character and give -1, as does a stray following byte.
		const int more = lead < 0x80		  ? 0
				: lead >= 0xC2 && lead < 0xE0 ? 1
				: lead >= 0xE0 && lead < 0xF0 ? 2
				: lead >= 0xF0 && lead < 0xF5 ? 3
											  : -1;
		// Keeps the payload bits of the first byte. For the euro sign, E2 82 AC, two bytes follow:
		// 0xE2 & 0x0F is 2, then 2 << 6 | 2 is 0x82, then 0x82 << 6 | 0x2C is 0x20AC.
		char32_t c = more == 0 ? lead : more > 0 ? lead & (0x3F >> more) : 0xFFFD;
		int taken = 0;
		while (taken < more && at < end && (*at & 0xC0) == 0x80) {
			c = c << 6 | (*at++ & 0x3F);
			taken++;
		}
		static const char32_t LEAST[] = { 0, 0x80, 0x800, 0x10000 };
		// Refuses cut-off sequences, characters written with more bytes than needed, and surrogate
		// halves. The test of more has to come first, as it keeps -1 from being used as an index.
		if (more < 0 || taken < more || c < LEAST[more] || c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) {
			c = 0xFFFD;
			result = ERR_INVALID_DATA;
		}
		*to++ = c;
	}
	// Cuts the length down to what was written and sets the ending zero. The block is ours and
	// large enough, so nothing moves.
	own(to - first);
	return result;
}

String String::utf16(const char16_t *p_from, int64_t p_len) {
	String text;
	for (int64_t i = 0; p_from && (p_len < 0 ? p_from[i] != 0 : i < p_len); i++) {
		char32_t c = p_from[i];
		const bool more = p_len < 0 ? p_from[i + 1] != 0 : i + 1 < p_len;
		// Joins two halves into one character: D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200,
		// which is 0x1F600. A half without its partner is kept as it is.
		if (c >= 0xD800 && c < 0xDC00 && more && p_from[i + 1] >= 0xDC00 && p_from[i + 1] < 0xE000) {
			c = 0x10000 + ((c - 0xD800) << 10) + (p_from[++i] - 0xDC00);
		}
		text += c;
	}
	return text;
}

String String::chr(int64_t p_char) {
	const char32_t c = char32_t(p_char);
	return String(&c, 1);
}

char32_t *String::ptrw() {
	return own(length());
}

// The size counts the ending zero: 6 asks for 5 characters, and both 0 and 1 give an empty text.
Error String::resize(int64_t p_size_with_zero) {
	ERR_FAIL_COND_V(p_size_with_zero < 0, ERR_INVALID_PARAMETER);
	const int64_t held = length();
	const int64_t wanted = MAX(p_size_with_zero - 1, int64_t(0));
	char32_t *text = own(wanted);
	// own() keeps the old characters but leaves the added ones unset, so they are zeroed here.
	std::fill(text + MIN(held, wanted), text + wanted, U'\0');
	return OK;
}

int64_t String::unicode_at(int64_t p_at) const {
	ERR_FAIL_INDEX_V(p_at, length(), 0);
	return ptr()[p_at];
}

uint32_t String::hash() const {
	uint32_t hash = 5381;
	for (const char32_t *c = ptr(), *end = c + length(); c < end; c++) {
		// Multiplies by 33 and adds the character, wrapping at 32 bits. The version for Latin-1
		// bytes below must do the same, so that equal texts get equal hashes.
		hash = ((hash << 5) + hash) + *c;
	}
	return hash;
}
uint32_t String::hash(const char *p_latin1) {
	uint32_t hash = 5381;
	for (; *p_latin1; p_latin1++) {
		hash = ((hash << 5) + hash) + uint8_t(*p_latin1);
	}
	return hash;
}

CharString String::utf8() const {
	std::string bytes;
	bytes.reserve(size_t(length()));
	for (int64_t i = 0; i < length(); i++) {
		const char32_t c = ptr()[i];
		if (c < 0x80) {
			bytes += char(c);
		} else if (c < 0x800) {
			bytes += { char(0xC0 | c >> 6), char(0x80 | (c & 0x3F)) };
		} else if (c < 0x10000) {
			bytes += { char(0xE0 | c >> 12), char(0x80 | (c >> 6 & 0x3F)), char(0x80 | (c & 0x3F)) };
		} else {
			bytes += { char(0xF0 | (c >> 18 & 0x07)), char(0x80 | (c >> 12 & 0x3F)), char(0x80 | (c >> 6 & 0x3F)),
				char(0x80 | (c & 0x3F)) };
		}
	}
	return CharString(std::move(bytes));
}
CharString String::ascii() const {
	std::string bytes;
	for (int64_t i = 0; i < length(); i++) {
		// Whatever ASCII lacks becomes a blank, so the length stays the same.
		bytes += ptr()[i] <= 0x7F ? char(ptr()[i]) : ' ';
	}
	return CharString(std::move(bytes));
}

PackedByteArray String::to_utf8_buffer() const {
	const CharString bytes = utf8();
	PackedByteArray buffer;
	buffer.resize(bytes.length());
	std::copy_n(bytes.ptr(), bytes.length(), buffer.ptrw());
	return buffer;
}
PackedByteArray String::to_ascii_buffer() const {
	const CharString bytes = ascii();
	PackedByteArray buffer;
	buffer.resize(bytes.length());
	std::copy_n(bytes.ptr(), bytes.length(), buffer.ptrw());
	return buffer;
}

bool String::operator==(const String &p_str) const {
	// Two copies that share a block are equal without looking at the characters, and so are two
	// that have none.
	return data == p_str.data ||
			(length() == p_str.length() && memcmp(ptr(), p_str.ptr(), size_t(length()) * sizeof(char32_t)) == 0);
}
// Compares byte by byte as Latin-1, without building a String. Null equals the empty text.
bool String::operator==(const char *p_str) const {
	const char32_t *text = ptr();
	int64_t i = 0;
	for (; p_str && p_str[i]; i++) {
		if (i >= length() || text[i] != uint8_t(p_str[i])) {
			return false;
		}
	}
	return i == length();
}
bool String::operator==(const char32_t *p_str) const {
	return std::u32string_view(ptr(), size_t(length())) == (p_str ? p_str : U"");
}
bool String::operator==(const StringName &p_str) const {
	return p_str == *this;
}
bool String::operator<(const String &p_str) const {
	return std::u32string_view(ptr(), size_t(length())) < std::u32string_view(p_str.ptr(), size_t(p_str.length()));
}

String String::operator+(const String &p_str) const {
	String sum = *this;
	return sum += p_str;
}
String String::operator+(const char *p_str) const {
	String sum = *this;
	return sum += p_str;
}
String String::operator+(const char32_t *p_str) const {
	String sum = *this;
	return sum += p_str;
}
String String::operator+(char32_t p_char) const {
	String sum = *this;
	return sum += p_char;
}
String &String::operator+=(const String &p_str) {
	// An empty text takes over the other's block instead of copying its characters.
	if (is_empty()) {
		return *this = p_str;
	}
	return append(p_str.ptr(), p_str.length());
}
String &String::operator+=(const char *p_str) {
	return p_str ? append_latin1(p_str, int64_t(strlen(p_str))) : *this;
}
String &String::operator+=(const char32_t *p_str) {
	return p_str ? append(p_str, int64_t(std::char_traits<char32_t>::length(p_str))) : *this;
}
String &String::operator+=(char32_t p_char) {
	return append(&p_char, 1);
}
String operator+(const char *p_chr, const String &p_str) {
	return String(p_chr) += p_str;
}
String operator+(const char32_t *p_chr, const String &p_str) {
	return String(p_chr) += p_str;
}
String operator+(char32_t p_char, const String &p_str) {
	return String(&p_char, 1) += p_str;
}

} // namespace godot
