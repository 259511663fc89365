/*
 * Keeps values by section and key, and turns them into text and back. Sections and keys sit in
 * vectors and not in maps, so they have a fixed order and a lookup is a search.
 */
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <utility>
#include <vector>

namespace godot {

class ConfigFile : public RefCounted {
	GDCLASS(ConfigFile, RefCounted)

	struct Section {
		String name;
		std::vector<std::pair<String, Variant>> values;
	};

	std::vector<Section> sections;

	// Null when there is no such section, which has_section relies on. The pointer leads into the
	// vector, so adding a section can make it invalid.
	const Section *find(const String &p_section) const;
	const Variant *find(const String &p_section, const String &p_key) const;
	String encode_to_text() const;

protected:
	static void _bind_methods();

public:
	void set_value(const String &p_section, const String &p_key, const Variant &p_value);
	Variant get_value(const String &p_section, const String &p_key, const Variant &p_default = Variant()) const;
	bool has_section(const String &p_section) const { return find(p_section) != nullptr; }
	// Tests the pointer and not the Variant, so a key that holds a null value still counts as
	// present.
	bool has_section_key(const String &p_section, const String &p_key) const { return find(p_section, p_key); }
	PackedStringArray get_section_keys(const String &p_section) const;
	Error load(const String &p_path);
	Error parse(const String &p_data) { return parse_text("<string>", p_data); }
	Error save(const String &p_path);
	// For the engine: the path is only for the error report.
	Error parse_text(const String &p_path, const String &p_text);
};

} // namespace godot
