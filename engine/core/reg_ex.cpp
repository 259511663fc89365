/*
 * Runs regular expressions through the 32-bit PCRE2 library. compile keeps the compiled pattern in
 * code, which search and sub need and clear frees. search turns one match into a RegExMatch with
 * its subject, group spans and names; search_all calls it again from the end of the last match,
 * and sub leaves finding and replacing to PCRE2. Positions count from the start of the subject,
 * whatever the offset.
 */
#include <godot_cpp/classes/reg_ex.hpp>

// pcre2.h reads this width when it is included, so it must be defined first.
#define PCRE2_CODE_UNIT_WIDTH 32
#include <pcre2.h>

namespace godot {

// Lends the string's own memory without a copy, which works because both sides use 32 bits a
// character; the pointer is good only while p_text lives unchanged.
static PCRE2_SPTR32 code_units(const String &p_text) {
	return reinterpret_cast<PCRE2_SPTR32>(p_text.ptr());
}

void RegEx::_bind_methods() {
	ClassDB::bind_static_method(
			"RegEx", D_METHOD("create_from_string", "pattern", "show_error"), &RegEx::create_from_string, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("compile", "pattern", "show_error"), &RegEx::compile, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("search", "subject", "offset", "end"), &RegEx::search, DEFVAL(0), DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("search_all", "subject", "offset", "end"), &RegEx::search_all, DEFVAL(0), DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("sub", "subject", "replacement", "all", "offset", "end"), &RegEx::sub, DEFVAL(false),
			DEFVAL(0), DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("is_valid"), &RegEx::is_valid);
}

Ref<RegEx> RegEx::create_from_string(const String &p_pattern, bool p_show_error) {
	Ref<RegEx> made;
	made.instantiate();
	made->compile(p_pattern, p_show_error);
	return made;
}

void RegEx::clear() {
	pcre2_code_free_32(static_cast<pcre2_code_32 *>(code));
	code = nullptr;
}

Error RegEx::compile(const String &p_pattern, bool p_show_error) {
	// The old pattern goes first, so a failed compile leaves code null instead of keeping the
	// former pattern.
	clear();
	int wrong = 0;
	PCRE2_SIZE where = 0;
	code = pcre2_compile_32(
			code_units(p_pattern), PCRE2_SIZE(p_pattern.length()), PCRE2_DUPNAMES, &wrong, &where, nullptr);
	if (code) {
		return OK;
	}
	if (p_show_error) {
		PCRE2_UCHAR32 message[256];
		pcre2_get_error_message_32(wrong, message, 256);
		ERR_PRINT(vformat("%d: %s", int64_t(where), String(reinterpret_cast<const char32_t *>(message))));
	}
	return FAILED;
}

Ref<RegExMatch> RegEx::search(const String &p_subject, int32_t p_offset, int32_t p_end) const {
	ERR_FAIL_COND_V(!is_valid(), Ref<RegExMatch>());
	ERR_FAIL_COND_V_MSG(p_offset < 0, Ref<RegExMatch>(), "RegEx search offset must be >= 0");
	const int64_t length = p_end >= 0 && p_end < p_subject.length() ? p_end : p_subject.length();
	if (p_offset > length) {
		return Ref<RegExMatch>();
	}
	const pcre2_code_32 *compiled = static_cast<const pcre2_code_32 *>(code);
	pcre2_match_data_32 *data = pcre2_match_data_create_from_pattern_32(compiled, nullptr);
	// The offset is handed on rather than cut off the subject, so a lookbehind still sees the text
	// before it, and a plain ^ doesn't match at an offset above 0.
	const int found =
			pcre2_match_32(compiled, code_units(p_subject), PCRE2_SIZE(length), PCRE2_SIZE(p_offset), 0, data, nullptr);
	if (found < 0) {
		pcre2_match_data_free_32(data);
		return Ref<RegExMatch>();
	}

	Ref<RegExMatch> match;
	match.instantiate();
	match->subject = p_subject;
	const PCRE2_SIZE *spans = pcre2_get_ovector_pointer_32(data);
	match->groups.resize(pcre2_get_ovector_count_32(data));
	// Group 0 is the whole match. For (a)|(b) on "b" the spans are 0-1, unset and 0-1, and the
	// unset group keeps its default Span.
	for (size_t i = 0; i < match->groups.size(); i++) {
		if (spans[i * 2] != PCRE2_UNSET) {
			match->groups[i] = { int(spans[i * 2]), int(spans[i * 2 + 1]) };
		}
	}
	pcre2_match_data_free_32(data);

	uint32_t name_count = 0;
	uint32_t entry_size = 0;
	const char32_t *entry = nullptr;
	pcre2_pattern_info_32(compiled, PCRE2_INFO_NAMECOUNT, &name_count);
	pcre2_pattern_info_32(compiled, PCRE2_INFO_NAMEENTRYSIZE, &entry_size);
	pcre2_pattern_info_32(compiled, PCRE2_INFO_NAMETABLE, &entry);
	// An entry holds the group's number in its first unit and the zero-ended name after it.
	for (uint32_t i = 0; i < name_count; i++, entry += entry_size) {
		const int group = int(entry[0]);
		const String name(&entry[1]);
		// Two groups may share a name: the one that took part counts.
		if (match->groups[group].start >= 0 && !match->names.has(name)) {
			match->names[name] = group;
		}
	}
	return match;
}

TypedArray<RegExMatch> RegEx::search_all(const String &p_subject, int32_t p_offset, int32_t p_end) const {
	TypedArray<RegExMatch> matches;
	Ref<RegExMatch> match = search(p_subject, p_offset, p_end);
	while (match.is_valid()) {
		matches.push_back(match);
		// For a* on "ba" this finds an empty match at 0, "a" at 1 and an empty one at 2; the next
		// offset, 3, is past the length and ends the loop.
		const RegExMatch::Span whole = match->groups[0];
		// One that is empty would be found again for ever.
		match = search(p_subject, whole.end + (whole.end == whole.start), p_end);
	}
	return matches;
}

String RegEx::sub(
		const String &p_subject, const String &p_replacement, bool p_all, int32_t p_offset, int32_t p_end) const {
	ERR_FAIL_COND_V(!is_valid(), String());
	ERR_FAIL_COND_V_MSG(p_offset < 0, String(), "RegEx sub offset must be >= 0");
	const int64_t length = p_end >= 0 && p_end < p_subject.length() ? p_end : p_subject.length();
	// The overflow flag makes PCRE2 go on counting when text is too small and put the needed size,
	// with the closing zero, into size.
	uint32_t flags = PCRE2_SUBSTITUTE_OVERFLOW_LENGTH | PCRE2_SUBSTITUTE_UNSET_EMPTY;
	if (p_all) {
		flags |= PCRE2_SUBSTITUTE_GLOBAL;
	}
	// Twice at most: the first call tells how much room the second one needs.
	std::vector<char32_t> text(size_t(p_subject.length()) + 1);
	for (int i = 0; i < 2; i++) {
		PCRE2_SIZE size = text.size();
		const int result = pcre2_substitute_32(static_cast<const pcre2_code_32 *>(code), code_units(p_subject),
				PCRE2_SIZE(length), PCRE2_SIZE(p_offset), flags, nullptr, nullptr, code_units(p_replacement),
				PCRE2_SIZE(p_replacement.length()), reinterpret_cast<PCRE2_UCHAR32 *>(text.data()), &size);
		if (result >= 0) {
			// What lies beyond p_end took no part and is added back: "aaaa" with "b" for a, p_all,
			// offset 1 and end 3 gives "abb" and then "a".
			return String(text.data()).substr(0, int64_t(size)) + p_subject.substr(length);
		}
		if (result != PCRE2_ERROR_NOMEMORY) {
			return String();
		}
		text.resize(size);
	}
	return String();
}

RegEx::~RegEx() {
	clear();
}

} // namespace godot
