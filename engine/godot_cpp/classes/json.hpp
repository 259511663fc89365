#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

class JSON : public Resource {
	GDCLASS(JSON, Resource)

	Variant data;

protected:
	static void _bind_methods();

public:
	static String stringify(
			const Variant &p_data, const String &p_indent = "", bool p_sort_keys = true, bool p_full_precision = false);
	// Every number comes back as a float. Nil, and an error report, for a text that is no JSON.
	static Variant parse_string(const String &p_json_string);
	// The same without a report.
	Error parse(const String &p_json_text, bool p_keep_text = false);
	Variant get_data() const { return data; }

	// Values that plain JSON hasn't, and whole numbers, with their types kept: "i:3", {"type": "Vector2", "args": [1,
	// 2]}. Objects become nil.
	static Variant from_native(const Variant &p_variant);
	static Variant to_native(const Variant &p_json);
};

} // namespace godot
