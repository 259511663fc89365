/*
 * Makes new texts out of existing ones: cutting, splitting, joining, replacing, changing case,
 * padding, handling paths and escaping. Most functions come down to substr(), find() and +=, and
 * they return a result without touching the text they are called on. Where little may change, the
 * result starts as a shared copy and gets its own block with the first character written. Shared
 * helpers carry the families: replaced() for replacing, words_of() for naming styles, stripped()
 * for trimming and escaped() for escapes.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/packed_arrays.hpp>
#include <godot_cpp/variant/string.hpp>

#include <core/letters.hpp>

#include <algorithm>

namespace godot {

String String::substr(int64_t p_from, int64_t p_len) const {
	// A negative start leaves nothing, and a start past the end makes the rest negative, so both
	// end in the empty text below.
	const int64_t rest = p_from < 0 ? 0 : length() - p_from;
	const int64_t wanted = p_len == -1 || p_len > rest ? rest : p_len;
	if (rest <= 0 || wanted <= 0) {
		return String();
	}
	// When the whole text is wanted the block is shared instead of copied.
	return wanted == length() ? *this : String(ptr() + p_from, wanted);
}

String String::left(int64_t p_length) const {
	// A negative length drops that many from the end: "hello".left(-2) is "hel". Without the lower
	// bound, left(-6) would pass -1 on to substr(), which means the whole text.
	return substr(0, p_length < 0 ? MAX(length() + p_length, int64_t(0)) : p_length);
}
String String::right(int64_t p_length) const {
	// A negative length drops that many from the start: "hello".right(-2) is "llo".
	const int64_t wanted = CLAMP(p_length < 0 ? length() + p_length : p_length, int64_t(0), length());
	return substr(length() - wanted, wanted);
}

int64_t String::get_slice_count(const String &p_delimiter) const {
	return is_empty() || p_delimiter.is_empty() ? 0 : count(p_delimiter) + 1;
}
String String::get_slice(const String &p_delimiter, int64_t p_slice) const {
	if (p_delimiter.is_empty() || p_slice < 0) {
		return String();
	}
	int64_t from = 0;
	int64_t end = find(p_delimiter);
	// Without any delimiter the whole text is given for every slice number from 0 up. get_slicec()
	// differs there and gives an empty text for numbers above 0.
	if (end == -1) {
		return *this;
	}
	// Moves one delimiter on per turn. For slice 1 of "a,b,c", from goes from 0 to 2 and end from
	// 1 to 3, which leaves "b". If the delimiters run out too early, there is no such slice.
	for (int64_t i = 0; i < p_slice; i++) {
		if (end == -1) {
			return String();
		}
		from = end + p_delimiter.length();
		end = find(p_delimiter, from);
	}
	// The last slice has no delimiter behind it and takes all that is left.
	return substr(from, end == -1 ? -1 : end - from);
}
String String::get_slicec(int64_t p_delimiter, int64_t p_slice) const {
	const String delimiter = chr(p_delimiter);
	return p_slice > 0 && find(delimiter) == -1 ? String() : get_slice(delimiter, p_slice);
}

PackedStringArray String::split(const String &p_delimiter, bool p_allow_empty, int64_t p_maxsplit) const {
	PackedStringArray parts;
	if (is_empty()) {
		if (p_allow_empty) {
			parts.push_back(String());
		}
		return parts;
	}
	for (int64_t from = 0;;) {
		// With an empty delimiter a part ends one character on. The text isn't empty here, so end
		// can't pass the length.
		int64_t end = p_delimiter.is_empty() ? from + 1 : find(p_delimiter, from);
		end = end < 0 ? length() : end;
		if (p_allow_empty || end > from) {
			// The cuts are used up, so the rest goes in whole: "a,b,c" with one cut gives "a" and
			// "b,c". Parts skipped for being empty don't count as cuts.
			if (p_maxsplit > 0 && p_maxsplit == parts.size()) {
				parts.push_back(substr(from));
				break;
			}
			parts.push_back(substr(from, end - from));
		}
		// Tests end and not from, so a text that ends in a delimiter goes round once more and
		// yields its last, empty part.
		if (end == length()) {
			break;
		}
		from = end + p_delimiter.length();
	}
	return parts;
}

// Works from the end, so limited cuts fall on the last delimiters: "a,b,c" with one cut gives
// "a,b" and "c". The parts are gathered backwards and turned round at the end.
PackedStringArray String::rsplit(const String &p_delimiter, bool p_allow_empty, int64_t p_maxsplit) const {
	PackedStringArray parts;
	for (int64_t rest = length();;) {
		int64_t at = -1;
		// The length test keeps the start given to rfind() from going negative. Once the cuts are
		// used up, at stays -1 and the rest becomes the final part.
		if (rest >= p_delimiter.length() && !(p_maxsplit > 0 && p_maxsplit == parts.size())) {
			at = p_delimiter.is_empty() ? (rest > 1 ? rest - 1 : -1)
										: left(rest).rfind(p_delimiter, rest - p_delimiter.length());
		}
		const int64_t from = at < 0 ? 0 : at + p_delimiter.length();
		if (p_allow_empty || from < rest) {
			parts.push_back(substr(from, rest - from));
		}
		if (at < 0) {
			break;
		}
		rest = at;
	}
	parts.reverse();
	return parts;
}

PackedFloat64Array String::split_floats(const String &p_delimiter, bool p_allow_empty) const {
	PackedFloat64Array numbers;
	for (const String &part : split(p_delimiter, p_allow_empty)) {
		numbers.push_back(part.to_float());
	}
	return numbers;
}

String String::join(const PackedStringArray &p_parts) const {
	String joined;
	for (int64_t i = 0; i < p_parts.size(); i++) {
		if (i > 0) {
			joined += *this;
		}
		joined += p_parts[i];
	}
	return joined;
}

// Does the work for replace() and replacen(), which differ only in the search they pass in. p_find
// takes a start and gives the next match or a negative number.
template <typename F>
static String replaced(const String &p_text, const String &p_what, const String &p_with, F p_find) {
	int64_t at = p_find(0);
	if (at < 0) {
		// Without a match the text itself is returned, sharing its block.
		return p_text;
	}
	String result;
	int64_t from = 0;
	for (; at >= 0; at = p_find(from)) {
		result += p_text.substr(from, at - from);
		result += p_with;
		// Goes on behind the match in the old text, so what was put in isn't searched again.
		// Replacing "aa" by "b" in "aaa" gives "ba".
		from = at + p_what.length();
	}
	return result + p_text.substr(from);
}
String String::replace(const String &p_what, const String &p_forwhat) const {
	return replaced(*this, p_what, p_forwhat, [&](int64_t p_from) { return find(p_what, p_from); });
}
String String::replacen(const String &p_what, const String &p_forwhat) const {
	return replaced(*this, p_what, p_forwhat, [&](int64_t p_from) { return findn(p_what, p_from); });
}
String String::replace_chars(const String &p_keys, int64_t p_with) const {
	// Zero is refused as well as negative numbers, and the text comes back unchanged.
	ERR_FAIL_COND_V_MSG(p_with <= 0, *this, "Invalid replacement character.");
	String result = *this;
	for (int64_t i = 0; i < length(); i++) {
		// Reads the old text and not the result, so a replaced character isn't looked up a second
		// time.
		if (p_keys.find(chr(ptr()[i])) != -1) {
			result[i] = char32_t(p_with);
		}
	}
	return result;
}
String String::replace_char(int64_t p_key, int64_t p_with) const {
	return replace_chars(chr(p_key), p_with);
}
String String::remove_chars(const String &p_chars) const {
	String result;
	for (int64_t i = 0; i < length(); i++) {
		if (p_chars.find(chr(ptr()[i])) == -1) {
			result += ptr()[i];
		}
	}
	return result;
}
String String::remove_char(int64_t p_what) const {
	return remove_chars(chr(p_what));
}

String String::repeat(int64_t p_count) const {
	ERR_FAIL_COND_V_MSG(p_count < 0, String(), "Parameter count should be a positive number.");
	String result;
	const int64_t wanted = length() * p_count;
	// own() is skipped when nothing is wanted, so the result stays without a block.
	char32_t *to = wanted ? result.own(wanted) : nullptr;
	for (int64_t i = 0; i < wanted; i++) {
		to[i] = ptr()[i % length()];
	}
	return result;
}
String String::reverse() const {
	String result = *this;
	if (!is_empty()) {
		// Whichever ptrw() runs first makes the block ours, and the other then finds it so. Both
		// pointers therefore belong to the same block.
		std::reverse(result.ptrw(), result.ptrw() + length());
	}
	return result;
}
String String::insert(int64_t p_position, const String &p_what) const {
	// A position past the end appends, and a negative one changes nothing. "abcd" with "XY" at 2
	// becomes "abXYcd".
	return p_position < 0 ? *this : left(MIN(p_position, length())) + p_what + substr(p_position);
}
String String::erase(int64_t p_position, int64_t p_chars) const {
	ERR_FAIL_COND_V_MSG(p_position < 0, String(),
			"Invalid starting position for `String.erase()`: " + num_int64(p_position) +
					". Starting position must be positive or zero.");
	ERR_FAIL_COND_V_MSG(p_chars < 0, String(),
			"Invalid character count for `String.erase()`: " + num_int64(p_chars) +
					". Character count must be positive or zero.");
	// Both numbers are held to the length first, so a huge count can't overflow the sum.
	// "hello".erase(1, 2) is "h" plus substr(3), which is "hlo".
	return left(p_position) + substr(MIN(p_position, length()) + MIN(p_chars, length()));
}

static String with_each_char(const String &p_text, char32_t (*p_change)(char32_t)) {
	String result = p_text;
	for (int64_t i = 0; i < p_text.length(); i++) {
		const char32_t changed = p_change(p_text[i]);
		// Writing only where something changes keeps the block shared when the text already has
		// the wanted case.
		if (changed != p_text[i]) {
			result[i] = changed;
		}
	}
	return result;
}
String String::to_upper() const {
	return with_each_char(*this, to_upper_char);
}
String String::to_lower() const {
	return with_each_char(*this, to_lower_char);
}

// The words of a name in small letters, parted by single blanks: playSound2D and play_sound-2D alike.
static String words_of(const String &p_text) {
	String words;
	for (int64_t i = 0; i < p_text.length(); i++) {
		const char32_t c = p_text[i];
		if (i > 0) {
			const char32_t before = p_text[i - 1];
			// Tells the last capital of a run from the start of a new word: in HTTPServer the S is
			// followed by a small letter, so the words are http and server.
			const bool small_follows = i + 1 < p_text.length() && is_lower_char(p_text[i + 1]);
			// A blank goes in before a capital after a small letter, before a capital after a
			// capital or digit if a small letter follows, before a small letter after a digit if
			// another follows, and before a digit after a letter. So 2nd gives "2 nd" while the D
			// in 2D stays with its digit.
			if ((is_lower_char(before) && is_upper_char(c)) ||
					((is_upper_char(before) || is_digit_char(before)) && is_upper_char(c) && small_follows) ||
					(is_digit_char(before) && is_lower_char(c) && small_follows) ||
					((is_upper_char(before) || is_lower_char(before)) && is_digit_char(c))) {
				words += U' ';
			}
		}
		words += c == '_' || c == '-' || c == '\t' || c == 0xA0 ? U' ' : to_lower_char(c);
	}
	return words;
}

static String joined_with_capitals(const String &p_words, const char *p_between) {
	String result;
	// Leading and trailing blanks go first, so the first part has no separator before it. Blanks
	// in a row leave empty parts, which are skipped below.
	const PackedStringArray words = p_words.strip_edges().split(" ");
	for (int64_t i = 0; i < words.size(); i++) {
		String word = words[i];
		if (!word.is_empty()) {
			word[0] = to_upper_char(word[0]);
			result += i > 0 ? p_between : "";
			result += word;
		}
	}
	return result;
}

String String::capitalize() const {
	return joined_with_capitals(words_of(*this), " ");
}
String String::to_pascal_case() const {
	return joined_with_capitals(words_of(*this), "");
}
String String::to_camel_case() const {
	String name = to_pascal_case();
	if (!name.is_empty()) {
		// Only the first letter differs from Pascal case: play_sound becomes PlaySound and then
		// playSound.
		name[0] = to_lower_char(name[0]);
	}
	return name;
}
String String::to_snake_case() const {
	// Blanks at the edges aren't stripped here, so a leading underscore survives: _myName becomes
	// _my_name.
	return words_of(*this).replace(" ", "_");
}
String String::to_kebab_case() const {
	return words_of(*this).replace(" ", "-");
}

// Moves both ends inward while p_goes accepts the character there. Comparing begin with end stops
// the two from crossing when every character goes.
template <typename F>
static String stripped(const String &p_text, bool p_left, bool p_right, F p_goes) {
	int64_t begin = 0;
	int64_t end = p_text.length();
	while (p_left && begin < end && p_goes(p_text[begin])) {
		begin++;
	}
	while (p_right && end > begin && p_goes(p_text[end - 1])) {
		end--;
	}
	return p_text.substr(begin, end - begin);
}
String String::strip_edges(bool p_left, bool p_right) const {
	// Takes off blanks, tabs, line breaks and the other control characters up to 32.
	return stripped(*this, p_left, p_right, [](char32_t c) { return c <= 32; });
}
String String::lstrip(const String &p_chars) const {
	return stripped(*this, true, false, [&](char32_t c) { return p_chars.find(chr(c)) != -1; });
}
String String::rstrip(const String &p_chars) const {
	return stripped(*this, false, true, [&](char32_t c) { return p_chars.find(chr(c)) != -1; });
}
String String::strip_escapes() const {
	String result;
	for (int64_t i = 0; i < length(); i++) {
		// Drops control characters themselves, line breaks and tabs among them. A written
		// backslash and its letter stay.
		if (ptr()[i] >= 32) {
			result += ptr()[i];
		}
	}
	return result;
}
String String::trim_prefix(const String &p_prefix) const {
	return begins_with(p_prefix) ? substr(p_prefix.length()) : *this;
}
String String::trim_suffix(const String &p_suffix) const {
	return ends_with(p_suffix) ? substr(0, length() - p_suffix.length()) : *this;
}
String String::lpad(int64_t p_min_length, const String &p_character) const {
	// The padding is repeated once per missing character: "7" padded to 3 with "0" is "007". A
	// padding of several characters therefore makes the result longer than asked.
	return p_min_length > length() ? p_character.repeat(p_min_length - length()) + *this : *this;
}
String String::rpad(int64_t p_min_length, const String &p_character) const {
	return p_min_length > length() ? *this + p_character.repeat(p_min_length - length()) : *this;
}
String String::indent(const String &p_prefix) const {
	PackedStringArray lines = split("\n");
	for (String &line : lines) {
		// Empty lines get no prefix, so no trailing blanks come up where lines were bare.
		line = line.is_empty() ? line : p_prefix + line;
	}
	return String("\n").join(lines);
}

// Gives -1 when there is no slash of either kind, and get_file() adds 1 to that to get the whole
// text.
static int64_t last_slash(const String &p_path) {
	return MAX(p_path.rfind("/"), p_path.rfind("\\"));
}
String String::get_file() const {
	return substr(last_slash(*this) + 1);
}
String String::get_extension() const {
	const int64_t dot = rfind(".");
	// A dot before the last slash belongs to a folder: my.dir/file has no extension, while
	// a.tar.gz has gz.
	return dot < 0 || dot < last_slash(*this) ? String() : substr(dot + 1);
}
String String::get_basename() const {
	const int64_t dot = rfind(".");
	return dot < 0 || dot < last_slash(*this) ? *this : substr(0, dot);
}
String String::get_base_dir() const {
	// What comes first and is no folder to leave: res://, C:/, //server/ or /.
	int64_t root = 0;
	int64_t at = find("://");
	if (at != -1) {
		root = at + 3;
	} else if ((at = MAX(find(":/"), find(":\\"))) != -1) {
		root = at + 2;
	} else if (begins_with("//") || begins_with("\\\\")) {
		const int64_t share = MAX(find("/", 2), find("\\", 2));
		const int64_t end = share == -1 ? -1 : MAX(find("/", share + 1), find("\\", share + 1));
		// Covers the first two names with their slashes: in //server/share/a the root ends behind
		// share/. Without a slash after the second name end is -1, root stays 0, and the test
		// below takes a single slash as root.
		root = end + 1;
	}
	if (root == 0 && begins_with("/")) {
		root = 1;
	}
	const String rest = substr(root);
	// Only what follows the root is cut, so the folder of /a is / and not an empty text.
	return left(root) + rest.left(MAX(last_slash(rest), int64_t(0)));
}
String String::path_join(const String &p_path) const {
	return is_empty() || ends_with("/") || p_path.begins_with("/") ? *this + p_path : *this + "/" + p_path;
}
String String::simplify_path() const {
	String rest = *this;
	String root;
	// Moves the first characters from rest to root. root has to be taken first, as rest is
	// shortened after it.
	const auto cut = [&](int64_t p_length) {
		root = rest.left(p_length);
		rest = rest.substr(p_length);
	};
	const int64_t scheme = find("://");
	if (scheme > 0 && std::all_of(ptr(), ptr() + scheme, [](char32_t c) { return is_word_char(c) && c != '_'; })) {
		cut(scheme + 3);
	} else if (begins_with("//") || begins_with("\\\\")) {
		cut(2);
	} else if (begins_with("/") || begins_with("\\")) {
		cut(1);
	} else {
		const int64_t drive = MAX(find(":/"), find(":\\"));
		// The colon must come before any slash, or it is part of some folder's name and no drive.
		if (drive != -1 && (find("/") == -1 || drive < find("/"))) {
			cut(drive + 2);
			root = root.replace("\\", "/");
		}
	}
	PackedStringArray folders;
	// Skipping empty parts removes doubled slashes and one at the end.
	for (const String &folder : rest.replace("\\", "/").split("/", false)) {
		// A step up takes back the folder before it, unless that is itself a step up: a/../b
		// becomes b, while ../../a stays as it is.
		if (folder == ".." && !folders.is_empty() && folders[folders.size() - 1] != "..") {
			folders.remove_at(folders.size() - 1);
		} else if (folder != "." && (folder != ".." || root.is_empty() || root == "res://")) {
			// A step above the root is dropped, but for one above the project.
			folders.push_back(folder);
		}
	}
	return root + String("/").join(folders);
}

// Each character and the letter that stands for it behind a backslash.
struct Escape {
	// meant is the character itself, and written is the letter after the backslash.
	char32_t meant;
	char32_t written;
};
// Used in both directions, by c_escape() and c_unescape(), so an entry added here changes both.
static const Escape C_ESCAPES[] = { { '\\', '\\' }, { '\a', 'a' }, { '\b', 'b' }, { '\f', 'f' }, { '\n', 'n' },
	{ '\r', 'r' }, { '\t', 't' }, { '\v', 'v' }, { '\'', '\'' }, { '"', '"' } };
static const Escape MULTILINE_ESCAPES[] = { { '\\', '\\' }, { '"', '"' } };
static const Escape JSON_ESCAPES[] = { { '\\', '\\' }, { '\b', 'b' }, { '\f', 'f' }, { '\n', 'n' }, { '\r', 'r' },
	{ '\t', 't' }, { '\v', 'v' }, { '"', '"' } };

// Goes through the text once, so the backslashes it puts in aren't escaped again. Characters
// missing from the table pass unchanged.
template <size_t N>
static String escaped(const String &p_text, const Escape (&p_escapes)[N]) {
	String result;
	for (int64_t i = 0; i < p_text.length(); i++) {
		const char32_t c = p_text[i];
		const Escape *escape = std::find_if(p_escapes, p_escapes + N, [c](const Escape &e) { return e.meant == c; });
		if (escape == p_escapes + N) {
			result += c;
		} else {
			result += U'\\';
			result += escape->written;
		}
	}
	return result;
}
String String::c_escape() const {
	return escaped(*this, C_ESCAPES);
}
String String::c_escape_multiline() const {
	return escaped(*this, MULTILINE_ESCAPES);
}
String String::json_escape() const {
	return escaped(*this, JSON_ESCAPES);
}
// Reads one escape and adds its meaning to r_result. On entry r_at is at the character behind the
// backslash, and on success it is left at the last one used, so the caller still has to step on.
// False means a hex digit was missing, and r_at may have moved by then.
bool add_escaped(const String &p_text, int64_t &r_at, String &r_result) {
	char32_t c = p_text[r_at];
	if (c == 'u' || c == 'U') {
		char32_t code = 0;
		// A small u takes four hex digits and a capital one six.
		for (int left = c == 'u' ? 4 : 6; left > 0; left--) {
			const int digit = r_at + 1 < p_text.length() ? hex_digit_value(p_text[r_at + 1]) : -1;
			if (digit < 0) {
				return false;
			}
			code = code << 4 | char32_t(digit);
			r_at++;
		}
		// Two halves make one character beyond the first 65536.
		const char32_t before = r_result.is_empty() ? 0 : r_result.ptr()[r_result.length() - 1];
		// The first half was added as a character by an earlier call. D83D followed by DE00 takes
		// it off again and adds 0x1F600 in its place.
		if (code >= 0xDC00 && code < 0xE000 && before >= 0xD800 && before < 0xDC00) {
			code = 0x10000 + ((before - 0xD800) << 10) + (code - 0xDC00);
			r_result = r_result.left(-1);
		}
		r_result += code;
		return true;
	}
	// Any other letter is meant itself.
	for (const Escape &escape : { Escape{ '\b', 'b' }, { '\t', 't' }, { '\n', 'n' }, { '\f', 'f' }, { '\r', 'r' } }) {
		c = c == escape.written ? escape.meant : c;
	}
	r_result += c;
	return true;
}
String String::c_unescape() const {
	String result;
	for (int64_t i = 0; i < length(); i++) {
		char32_t c = ptr()[i];
		if (c == '\\') {
			for (const Escape &escape : C_ESCAPES) {
				// Behind a backslash at the very end this reads the ending zero, which no entry
				// has, so the backslash is kept. The same goes for one before an unknown letter.
				if (escape.written == ptr()[i + 1]) {
					c = escape.meant;
					i++;
					break;
				}
			}
		}
		result += c;
	}
	return result;
}

} // namespace godot
