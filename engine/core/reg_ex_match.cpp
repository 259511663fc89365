/*
 * Turns a group, given by number or by name, into the piece of the subject it matched; unknown
 * names and numbers out of range end in a default Span.
 */
#include <godot_cpp/classes/reg_ex_match.hpp>

namespace godot {

void RegExMatch::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_string", "name"), &RegExMatch::get_string, DEFVAL(0));
}

RegExMatch::Span RegExMatch::span_of(const Variant &p_name) const {
	const int64_t group = p_name.is_num() ? int64_t(p_name) : int64_t(names.get(p_name, -1));
	return group < 0 || size_t(group) >= groups.size() ? Span() : groups[group];
}

String RegExMatch::get_string(const Variant &p_name) const {
	const Span span = span_of(p_name);
	return span.start < 0 ? String() : subject.substr(span.start, span.end - span.start);
}

} // namespace godot
