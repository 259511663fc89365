/*
 * Searches, compares and checks text. The work is done by templates whose Case argument maps each
 * character before it is compared, so each exact method and its caseless twin share one algorithm.
 * Searches by place build on stands_at, which leaves bounds to its callers, while pattern matching
 * and the comparisons walk raw pointers up to the zero that ends the text. Comparisons give -1, 0
 * or 1. The checks at the end are mostly written with those searches or by testing whether
 * cleaning the text changes it.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/packed_arrays.hpp>
#include <godot_cpp/variant/string.hpp>

#include <core/letters.hpp>

#include <algorithm>

namespace godot {

namespace {

// Stands in for Case where characters must be the same; AnyCase makes both sides small first.
struct Exact {
	static char32_t of(char32_t p_char) { return p_char; }
};
struct AnyCase {
	static char32_t of(char32_t p_char) { return to_lower_char(p_char); }
};

// The caller must make sure that p_what fits into p_text at p_at, as nothing is checked here.
template <typename Case>
bool stands_at(const String &p_text, const String &p_what, int64_t p_at) {
	const char32_t *text = p_text.ptr() + p_at;
	const char32_t *what = p_what.ptr();
	for (int64_t i = 0; i < p_what.length(); i++) {
		if (Case::of(text[i]) != Case::of(what[i])) {
			return false;
		}
	}
	return true;
}

// Nothing is found in nothing, nor is nothing found.
template <typename Case>
int64_t first_place(const String &p_text, const String &p_what, int64_t p_from) {
	if (p_from < 0 || p_what.is_empty()) {
		return -1;
	}
	// If p_what is longer than the text, the limit is negative and the loop doesn't run.
	for (int64_t i = p_from; i <= p_text.length() - p_what.length(); i++) {
		if (stands_at<Case>(p_text, p_what, i)) {
			return i;
		}
	}
	return -1;
}

template <typename Case>
int64_t last_place(const String &p_text, const String &p_what, int64_t p_from) {
	const int64_t last = p_text.length() - p_what.length();
	if (p_what.is_empty()) {
		return -1;
	}
	// A negative start means the last place where p_what fits, and a start beyond that is pulled
	// back to it. If it fits nowhere, last is negative and nothing is tried.
	for (int64_t i = p_from < 0 ? last : MIN(p_from, last); i >= 0; i--) {
		if (stands_at<Case>(p_text, p_what, i)) {
			return i;
		}
	}
	return -1;
}

template <typename Case>
int64_t count_places(const String &p_text, const String &p_what, int64_t p_from, int64_t p_to) {
	if (p_what.is_empty()) {
		return 0;
	}
	ERR_FAIL_COND_V(p_from < 0 || p_to < 0, 0);
	// An end of 0 stands for the whole text, and an end beyond the text is cut to its length.
	const int64_t end = p_to == 0 ? p_text.length() : MIN(p_to, p_text.length());
	int64_t count = 0;
	// Going on behind each find counts no overlaps: "aa" stands twice in "aaaa", not three times.
	// A place that reaches over the end stops the count, since later ones would reach further.
	for (int64_t at = first_place<Case>(p_text, p_what, p_from); at >= 0 && at + p_what.length() <= end;
			at = first_place<Case>(p_text, p_what, at + p_what.length())) {
		count++;
	}
	return count;
}

// A star stands for any text, a question mark for any one character but a dot. An empty pattern or text matches
// nothing.
template <typename Case>
bool matches(const char32_t *p_pattern, const char32_t *p_text) {
	// The pattern after the last star, and where in the text that star's rest was last tried. Only
	// the last star has to be remembered: an earlier one gains nothing by taking more.
	const char32_t *star = nullptr;
	const char32_t *retry = nullptr;
	while (*p_text) {
		if (*p_pattern == '*') {
			star = ++p_pattern;
			retry = p_text;
		} else if (*p_pattern && (*p_pattern == '?' ? *p_text != '.' : Case::of(*p_pattern) == Case::of(*p_text))) {
			p_pattern++;
			p_text++;
		} else if (star) {
			// The star swallows one more character and its rest is tried again. With "*ab" and
			// "aab" the b fails on the second a, so the rest starts over at index 1 and fits.
			p_pattern = star;
			p_text = ++retry;
		} else {
			return false;
		}
	}
	// The text is used up, so what is left of the pattern may only be stars, which also stand for
	// nothing.
	while (*p_pattern == '*') {
		p_pattern++;
	}
	return *p_pattern == 0;
}

template <typename Case>
bool is_subsequence(const String &p_part, const String &p_text) {
	int64_t found = 0;
	for (int64_t i = 0; i < p_text.length() && found < p_part.length(); i++) {
		// Taking the earliest fit for each character is enough, as it leaves the most text for the
		// rest. An empty part is found in any text.
		found += Case::of(p_text[i]) == Case::of(p_part[found]);
	}
	return found == p_part.length();
}

template <typename Case>
int compare(const String &p_a, const String &p_b) {
	const char32_t *a = p_a.ptr();
	const char32_t *b = p_b.ptr();
	for (; *a || *b; a++, b++) {
		// A text that has ended counts as 0, so "ab" goes before "abc", and the difference returns
		// before either pointer runs past its end.
		const char32_t left = *a ? Case::of(*a) : 0;
		const char32_t right = *b ? Case::of(*b) : 0;
		if (left != right) {
			return left < right ? -1 : 1;
		}
	}
	return 0;
}

// Runs of digits count as numbers and go before letters, and what starts with a dot goes first.
template <typename Case>
int compare_naturally(const char32_t *p_a, const char32_t *p_b) {
	// Leading dots are taken off in pairs; the text that has more of them goes first.
	while (*p_a == '.' || *p_b == '.') {
		if (*p_a != '.') {
			return 1;
		}
		if (*p_b != '.') {
			return -1;
		}
		p_a++;
		p_b++;
	}
	while (*p_a && *p_b) {
		if (is_digit_char(*p_a) && is_digit_char(*p_b)) {
			const char32_t *a = p_a;
			const char32_t *b = p_b;
			// Leading zeros don't count, so "a007" and "a7" come out equal.
			while (*a == '0') {
				a++;
			}
			while (*b == '0') {
				b++;
			}
			const char32_t *a_digits = a;
			const char32_t *b_digits = b;
			while (is_digit_char(*a)) {
				a++;
			}
			while (is_digit_char(*b)) {
				b++;
			}
			// Without leading zeros the longer run is the larger number: "9" goes before "10".
			// Runs of the same length are decided by their first different digit, so numbers of
			// any length work without being converted.
			if (a - a_digits != b - b_digits) {
				return a - a_digits < b - b_digits ? -1 : 1;
			}
			for (; a_digits < a; a_digits++, b_digits++) {
				if (*a_digits != *b_digits) {
					return *a_digits < *b_digits ? -1 : 1;
				}
			}
			p_a = a;
			p_b = b;
			continue;
		}
		if (is_digit_char(*p_a) || is_digit_char(*p_b)) {
			return is_digit_char(*p_a) ? -1 : 1;
		}
		const char32_t left = Case::of(*p_a);
		const char32_t right = Case::of(*p_b);
		if (left != right) {
			return left < right ? -1 : 1;
		}
		p_a++;
		p_b++;
	}
	// At least one text has ended here. The one with something left goes last, and 0 means that
	// both ended.
	return (*p_a != 0) - (*p_b != 0);
}

template <typename Case>
int compare_files(const String &p_a, const String &p_b) {
	// An underscore goes before everything else, as file managers show it.
	const char32_t *a = p_a.ptr();
	const char32_t *b = p_b.ptr();
	// Shared leading underscores are skipped, so only the text with more of them is put first.
	while (*a == '_' && *b == '_') {
		a++;
		b++;
	}
	if ((*a == '_') != (*b == '_')) {
		return *a == '_' ? -1 : 1;
	}
	return compare_naturally<Case>(a, b);
}

} // namespace

int64_t String::casecmp_to(const String &p_to) const {
	return compare<Exact>(*this, p_to);
}
int64_t String::nocasecmp_to(const String &p_to) const {
	return compare<AnyCase>(*this, p_to);
}
int64_t String::naturalcasecmp_to(const String &p_to) const {
	return compare_naturally<Exact>(ptr(), p_to.ptr());
}
int64_t String::naturalnocasecmp_to(const String &p_to) const {
	return compare_naturally<AnyCase>(ptr(), p_to.ptr());
}
int64_t String::filecasecmp_to(const String &p_to) const {
	return compare_files<Exact>(*this, p_to);
}
int64_t String::filenocasecmp_to(const String &p_to) const {
	return compare_files<AnyCase>(*this, p_to);
}

int64_t String::find(const String &p_what, int64_t p_from) const {
	return first_place<Exact>(*this, p_what, p_from);
}
int64_t String::findn(const String &p_what, int64_t p_from) const {
	return first_place<AnyCase>(*this, p_what, p_from);
}
int64_t String::rfind(const String &p_what, int64_t p_from) const {
	return last_place<Exact>(*this, p_what, p_from);
}
int64_t String::rfindn(const String &p_what, int64_t p_from) const {
	return last_place<AnyCase>(*this, p_what, p_from);
}
int64_t String::count(const String &p_what, int64_t p_from, int64_t p_to) const {
	return count_places<Exact>(*this, p_what, p_from, p_to);
}
int64_t String::countn(const String &p_what, int64_t p_from, int64_t p_to) const {
	return count_places<AnyCase>(*this, p_what, p_from, p_to);
}
bool String::match(const String &p_expr) const {
	// matches by itself would accept an empty text for an empty pattern or for stars alone, so
	// both are ruled out before.
	return !is_empty() && !p_expr.is_empty() && matches<Exact>(p_expr.ptr(), ptr());
}
bool String::matchn(const String &p_expr) const {
	return !is_empty() && !p_expr.is_empty() && matches<AnyCase>(p_expr.ptr(), ptr());
}
bool String::begins_with(const String &p_text) const {
	// The length must be tested first, or stands_at would read past the end of this text.
	return p_text.length() <= length() && stands_at<Exact>(*this, p_text, 0);
}
bool String::ends_with(const String &p_text) const {
	return p_text.length() <= length() && stands_at<Exact>(*this, p_text, length() - p_text.length());
}
bool String::is_subsequence_of(const String &p_text) const {
	return is_subsequence<Exact>(*this, p_text);
}
bool String::is_subsequence_ofn(const String &p_text) const {
	return is_subsequence<AnyCase>(*this, p_text);
}

PackedStringArray String::bigrams() const {
	PackedStringArray pairs;
	for (int64_t i = 0; i + 1 < length(); i++) {
		pairs.push_back(substr(i, 2));
	}
	return pairs;
}

double String::similarity(const String &p_text) const {
	if (*this == p_text) {
		return 1;
	}
	// Shorter texts have no pairs, and two of them would lead to a division by zero.
	if (length() < 2 || p_text.length() < 2) {
		return 0;
	}
	// Twice the shared pairs of neighbours over all pairs, each used once.
	const PackedStringArray ours = bigrams();
	PackedStringArray theirs = p_text.bigrams();
	const int64_t all = ours.size() + theirs.size();
	int64_t shared = 0;
	for (const String &pair : ours) {
		// Erasing each pair that is found keeps it from being counted again. "night" and "nacht"
		// have four pairs each and share only "ht", which gives 2 * 1 / 8 = 0.25.
		shared += theirs.erase(pair);
	}
	return 2.0 * double(shared) / double(all);
}

bool String::is_valid_ascii_identifier() const {
	return !is_empty() && !is_digit_char(ptr()[0]) && std::all_of(ptr(), ptr() + length(), is_word_char);
}
bool String::is_valid_unicode_identifier() const {
	return !is_empty() && !is_digit_char(ptr()[0]) &&
			std::all_of(ptr(), ptr() + length(), [](char32_t c) { return is_word_char(c) || is_letter_char(c); });
}
bool String::is_valid_html_color() const {
	return Color::html_is_valid(*this);
}
static const char *FORBIDDEN_IN_FILE_NAMES = ":/\\?*\"|%<>";
bool String::is_valid_filename() const {
	const String stripped = strip_edges();
	// Valid is what cleaning would leave unchanged: no blanks at the edges and none of the
	// forbidden characters.
	return *this == stripped && !is_empty() && *this == validate_filename();
}
String String::validate_filename() const {
	return strip_edges().replace_chars(FORBIDDEN_IN_FILE_NAMES, '_');
}
String String::validate_node_name() const {
	// Unlike file names, node names keep the blanks at their edges.
	return replace_chars(".:@/\"%", '_');
}

bool String::is_absolute_path() const {
	return (length() > 1 && (ptr()[0] == '/' || ptr()[0] == '\\' || find(":/") != -1 || find(":\\") != -1)) ||
			(length() == 1 && (ptr()[0] == '/' || ptr()[0] == '\\'));
}
bool String::is_resource_file() const {
	return begins_with("res://") && find("::") == -1;
}

} // namespace godot
