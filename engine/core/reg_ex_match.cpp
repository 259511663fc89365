#include <godot_cpp/classes/reg_ex_match.hpp>

namespace godot {

void RegExMatch::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_string", "name"), &RegExMatch::get_string, DEFVAL(0));
}

String RegExMatch::get_string(const Variant &p_name) const {
	const int64_t group = p_name.is_num() ? int64_t(p_name) : int64_t(names.get(p_name, -1));
	if (group < 0 || size_t(group) >= groups.size() || groups[group].start < 0) {
		return String();
	}
	return subject.substr(groups[group].start, groups[group].end - groups[group].start);
}

} // namespace godot
