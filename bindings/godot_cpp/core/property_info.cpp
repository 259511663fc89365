/*
 * Builds property descriptions, turns them into dictionaries and back, and makes the names under
 * which enums appear. enum_type_info writes a dotted name into class_name, and enum_name_of later
 * takes its last part.
 */
#include <godot_cpp/core/type_info.hpp>

namespace godot {

// With the resource hint the class name comes from the hint string, and p_class_name is ignored.
// Callers thus name the class once.
PropertyInfo::PropertyInfo(Variant::Type p_type, const StringName &p_name, PropertyHint p_hint,
		const String &p_hint_string, uint32_t p_usage, const StringName &p_class_name) :
		type(p_type),
		name(p_name),
		class_name(p_hint == PROPERTY_HINT_RESOURCE_TYPE ? StringName(p_hint_string) : p_class_name),
		hint(p_hint),
		hint_string(p_hint_string),
		usage(p_usage) {}

PropertyInfo::PropertyInfo(Variant::Type p_type, const char *p_name, PropertyHint p_hint, const char *p_hint_string,
		uint32_t p_usage, const char *p_class_name) :
		PropertyInfo(
				p_type, StringName(p_name), p_hint, String::utf8(p_hint_string), p_usage, StringName(p_class_name)) {}

PropertyInfo::PropertyInfo() = default;
PropertyInfo::PropertyInfo(const PropertyInfo &p_other) = default;
PropertyInfo &PropertyInfo::operator=(const PropertyInfo &p_other) = default;
PropertyInfo::~PropertyInfo() = default;

PropertyInfo::operator Dictionary() const {
	Dictionary record;
	record["name"] = String(name);
	record["class_name"] = class_name;
	record["type"] = type;
	record["hint"] = hint;
	record["hint_string"] = hint_string;
	record["usage"] = usage;
	return record;
}

// A missing key gives the default of a fresh PropertyInfo, so partial dictionaries are fine and
// unknown keys are ignored.
PropertyInfo PropertyInfo::from_dict(const Dictionary &p_dict) {
	PropertyInfo info;
	info.type = Variant::Type(int64_t(p_dict.get("type", Variant::NIL)));
	info.name = p_dict.get("name", StringName());
	info.class_name = p_dict.get("class_name", StringName());
	info.hint = p_dict.get("hint", PROPERTY_HINT_NONE);
	info.hint_string = p_dict.get("hint_string", String());
	info.usage = p_dict.get("usage", PROPERTY_USAGE_DEFAULT);
	return info;
}

PropertyInfo enum_type_info(const char *p_qualified_name, bool p_is_bitfield) {
	String name = p_qualified_name;
	// "godot::Node::Mode" becomes "Node.Mode". Only a leading "godot::" is removed, and this must
	// happen before the colons are replaced.
	name = name.trim_prefix("godot::").replace("::", ".");
	return PropertyInfo(Variant::INT, StringName(), PROPERTY_HINT_NONE, String(),
			PROPERTY_USAGE_DEFAULT | (p_is_bitfield ? PROPERTY_USAGE_CLASS_IS_BITFIELD : PROPERTY_USAGE_CLASS_IS_ENUM),
			name);
}

StringName enum_name_of(const StringName &p_class_name) {
	const String name = p_class_name;
	// Without a dot rfind gives -1, so the text is taken from 0 and stays whole. "Node.Mode" gives
	// "Mode".
	return name.substr(name.rfind(".") + 1);
}

} // namespace godot
