#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/string.hpp>

#include <vector>

namespace godot {

class RegExMatch : public RefCounted {
	GDCLASS(RegExMatch, RefCounted)

	friend class RegEx;

	struct Span {
		int start = -1;
		int end = -1;
	};

	String subject;
	std::vector<Span> groups;
	Dictionary names;

	Span span_of(const Variant &p_name) const;

protected:
	static void _bind_methods();

public:
	// A group by its number or its name; 0 is the whole match.
	String get_string(const Variant &p_name = 0) const;
	// -1 for a group that took no part.
	int32_t get_start(const Variant &p_name = 0) const { return span_of(p_name).start; }
	int32_t get_end(const Variant &p_name = 0) const { return span_of(p_name).end; }
};

} // namespace godot
