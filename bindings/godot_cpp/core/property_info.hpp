/*
 * Describes one value, be it a property, an argument or a result, by type, name, class and editor
 * hint. The conversions to and from Dictionary carry the same six fields, so a description
 * survives the round trip.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/string_name.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

// Declared only, since the signatures below need no more; code that converts must include the full
// class.
class Dictionary;

struct PropertyInfo {
	Variant::Type type = Variant::NIL;
	StringName name;
	StringName class_name;
	uint32_t hint = PROPERTY_HINT_NONE;
	String hint_string;
	uint32_t usage = PROPERTY_USAGE_DEFAULT;

	// As scripts see it: name, class_name, type, hint, hint_string, usage.
	operator Dictionary() const;
	static PropertyInfo from_dict(const Dictionary &p_dict);

	// Compares all six fields, so two descriptions of the same type with different names are not
	// equal.
	bool operator==(const PropertyInfo &p_other) const {
		return type == p_other.type && name == p_other.name && class_name == p_other.class_name &&
				hint == p_other.hint && hint_string == p_other.hint_string && usage == p_other.usage;
	}

	PropertyInfo();
	PropertyInfo(Variant::Type p_type, const StringName &p_name, PropertyHint p_hint = PROPERTY_HINT_NONE,
			const String &p_hint_string = String(), uint32_t p_usage = PROPERTY_USAGE_DEFAULT,
			const StringName &p_class_name = StringName());
	// For literals. Both texts must be valid pointers, as they are turned into strings unchecked;
	// the defaults are empty, not null.
	PropertyInfo(Variant::Type p_type, const char *p_name, PropertyHint p_hint = PROPERTY_HINT_NONE,
			const char *p_hint_string = "", uint32_t p_usage = PROPERTY_USAGE_DEFAULT, const char *p_class_name = "");
	PropertyInfo(const PropertyInfo &p_other);
	PropertyInfo &operator=(const PropertyInfo &p_other);
	~PropertyInfo();
};

} // namespace godot
