/*
 * Answers what a regular expression matched, group by group. The getters for text and positions
 * turn a number or a name into an index through find, then read that group's span. Group 0 is the
 * whole match, and a start of -1 marks a group that took no part.
 */
#include "reg_ex_match.hpp"

namespace godot {

void RegExMatch::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_subject"), &RegExMatch::get_subject);
	ClassDB::bind_method(D_METHOD("get_group_count"), &RegExMatch::get_group_count);
	ClassDB::bind_method(D_METHOD("get_names"), &RegExMatch::get_names);
	ClassDB::bind_method(D_METHOD("get_strings"), &RegExMatch::get_strings);
	ClassDB::bind_method(D_METHOD("get_string", "name"), &RegExMatch::get_string, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_start", "name"), &RegExMatch::get_start, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_end", "name"), &RegExMatch::get_end, DEFVAL(0));

	// The empty setter name makes these properties read-only.
	ADD_PROPERTY(PropertyInfo(Variant::STRING, "subject"), "", "get_subject");
	ADD_PROPERTY(PropertyInfo(Variant::DICTIONARY, "names"), "", "get_names");
	ADD_PROPERTY(PropertyInfo(Variant::PACKED_STRING_ARRAY, "strings"), "", "get_strings");
}

// Numbers are taken as the index itself, and everything else is looked up as a name. The result is
// either -1 or a valid index into groups, so callers need to check only for a negative one.
int RegExMatch::find(const Variant &p_name) const {
	int group = -1;
	if (p_name.get_type() == Variant::INT || p_name.get_type() == Variant::FLOAT) {
		group = int(p_name);
	} else if (names.has(String(p_name))) {
		group = int(names[String(p_name)]);
	}
	return group >= 0 && size_t(group) < groups.size() ? group : -1;
}

int32_t RegExMatch::get_group_count() const {
	// The whole match isn't counted: three spans give 2. Without the check for empty, no spans
	// would give -1.
	return groups.empty() ? 0 : int32_t(groups.size()) - 1;
}

PackedStringArray RegExMatch::get_strings() const {
	PackedStringArray strings;
	for (size_t i = 0; i < groups.size(); i++) {
		// A group that took no part still adds an empty string, so that positions in the array
		// remain group numbers.
		strings.push_back(get_string(int64_t(i)));
	}
	return strings;
}

String RegExMatch::get_string(const Variant &p_name) const {
	const int group = find(p_name);
	if (group < 0 || groups[group].start < 0) {
		// An empty match gives an empty string too; get_start tells them apart, being -1 only
		// here.
		return String();
	}
	// substr wants a length, not an end: a span from 3 to 7 gives 4 characters.
	return subject.substr(groups[group].start, groups[group].end - groups[group].start);
}

int32_t RegExMatch::get_start(const Variant &p_name) const {
	const int group = find(p_name);
	return group < 0 ? -1 : groups[group].start;
}

int32_t RegExMatch::get_end(const Variant &p_name) const {
	const int group = find(p_name);
	return group < 0 ? -1 : groups[group].end;
}

} // namespace godot
