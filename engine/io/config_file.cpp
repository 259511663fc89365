/*
 * Holds values by section and key, and reads and writes them as text. Sections and keys stay in
 * the order they were first set, and lookups walk through them one by one. Loading reads the file
 * as a string and passes each assignment to set_value, and saving writes out what encode_to_text
 * builds. Loading does not clear first, so the file's values are laid over those already held.
 */
#include <godot_cpp/classes/config_file.hpp>

#include <core/variant_text.hpp>
#include <io/stored_value.hpp>

#include <godot_cpp/classes/file_access.hpp>

#include <algorithm>

namespace godot {

void ConfigFile::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_value", "section", "key", "value"), &ConfigFile::set_value);
	ClassDB::bind_method(D_METHOD("get_value", "section", "key", "default"), &ConfigFile::get_value, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("has_section", "section"), &ConfigFile::has_section);
	ClassDB::bind_method(D_METHOD("has_section_key", "section", "key"), &ConfigFile::has_section_key);
	ClassDB::bind_method(D_METHOD("get_section_keys", "section"), &ConfigFile::get_section_keys);
	ClassDB::bind_method(D_METHOD("load", "path"), &ConfigFile::load);
	ClassDB::bind_method(D_METHOD("parse", "data"), &ConfigFile::parse);
	ClassDB::bind_method(D_METHOD("save", "path"), &ConfigFile::save);
}

// The pointer leads into the sections themselves and is good only until a section is added or
// removed.
const ConfigFile::Section *ConfigFile::find(const String &p_section) const {
	for (const Section &section : sections) {
		if (section.name == p_section) {
			return &section;
		}
	}
	return nullptr;
}

const Variant *ConfigFile::find(const String &p_section, const String &p_key) const {
	if (const Section *section = find(p_section)) {
		for (const std::pair<String, Variant> &value : section->values) {
			if (value.first == p_key) {
				return &value.second;
			}
		}
	}
	return nullptr;
}

void ConfigFile::set_value(const String &p_section, const String &p_key, const Variant &p_value) {
	Section *section = const_cast<Section *>(find(p_section));
	if (p_value.get_type() == Variant::NIL) {
		// Nothing is how a value is taken out, and a section without values is none.
		if (section) {
			// section still points at its place here, as only its values have changed so far.
			section->values.erase(std::remove_if(section->values.begin(), section->values.end(),
										  [&](const auto &value) { return value.first == p_key; }),
					section->values.end());
			if (section->values.empty()) {
				// The distance from the first section is the index: the third section is data() +
				// 2, so begin() + 2 goes.
				sections.erase(sections.begin() + (section - sections.data()));
			}
		}
		return;
	}
	// An existing key is overwritten where it stands and so keeps its place in the saved file.
	if (Variant *value = const_cast<Variant *>(find(p_section, p_key))) {
		*value = p_value;
		return;
	}
	if (!section) {
		// Adding may move all the sections in memory, so the pointer is taken from the new one
		// afterwards.
		section = &sections.emplace_back(Section{ p_section, {} });
	}
	section->values.emplace_back(p_key, p_value);
}

Variant ConfigFile::get_value(const String &p_section, const String &p_key, const Variant &p_default) const {
	const Variant *value = find(p_section, p_key);
	// A null default counts as none given, so a missing value is an error only then.
	ERR_FAIL_COND_V_MSG(!value && p_default.get_type() == Variant::NIL, Variant(),
			vformat("Couldn't find the given section \"%s\" and key \"%s\", and no default was given.", p_section,
					p_key));
	return value ? *value : p_default;
}

PackedStringArray ConfigFile::get_section_keys(const String &p_section) const {
	PackedStringArray keys;
	const Section *section = find(p_section);
	ERR_FAIL_NULL_V_MSG(section, keys, vformat("Cannot get keys from nonexistent section \"%s\".", p_section));
	for (const std::pair<String, Variant> &value : section->values) {
		keys.push_back(value.first);
	}
	return keys;
}

Error ConfigFile::load(const String &p_path) {
	const String text = FileAccess::get_file_as_string(p_path);
	// An empty file and a failed open both give an empty string, and only the open error tells
	// them apart. It has to be read before another file is opened.
	const Error wrong = FileAccess::get_open_error();
	return wrong == OK ? parse_text(p_path, text) : wrong;
}

Error ConfigFile::parse_text(const String &p_path, const String &p_text) {
	VariantTextReader reader(p_text);
	// Lives outside the loop because a section's tag is read once and must last for the
	// assignments that follow it.
	VariantTextReader::Tag tag;
	while (true) {
		String key;
		Variant value;
		const Error wrong = reader.read_next(tag, key, value, true);
		if (wrong == ERR_FILE_EOF) {
			return OK;
		}
		if (wrong != OK) {
			// The message adds its own full stop, so one at the end of the reader's text is cut
			// off. Values set before the error stay set.
			ERR_PRINT(vformat("ConfigFile parse error at %s:%d: %s.", p_path, reader.get_line(),
					reader.get_error().trim_suffix(".")));
			return wrong;
		}
		// An empty key means that this step read no assignment. A null value goes to set_value too
		// and takes the key out.
		if (!key.is_empty()) {
			set_value(tag.name, key, value);
		}
	}
}

Error ConfigFile::save(const String &p_path) {
	const Ref<FileAccess> file = FileAccess::open(p_path, FileAccess::WRITE);
	if (file.is_null()) {
		return FileAccess::get_open_error();
	}
	return file->store_string(encode_to_text()) ? OK : ERR_FILE_CANT_WRITE;
}

String ConfigFile::encode_to_text() const {
	String text;
	for (const Section &section : sections) {
		// A blank line goes before each section but the first.
		if (!text.is_empty()) {
			text += "\n";
		}
		if (!section.name.is_empty()) {
			// A "]" in the name would end the tag early, so a]b is written as [a\]b].
			text += "[" + section.name.replace("]", "\\]") + "]\n\n";
		}
		for (const std::pair<String, Variant> &value : section.values) {
			text += StoredValue::name_to_text(value.first) + "=" + variant_to_text(value.second) + "\n";
		}
	}
	return text;
}

} // namespace godot
