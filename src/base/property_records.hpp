#pragma once

#include "name.hpp"

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <optional>

namespace godot {

// What every resource has of the engine's own and a game maker has no use for.
inline bool is_plumbing(const StringName &p_property) {
	return p_property == TW_NAME("resource_local_to_scene") || p_property == TW_NAME("resource_path") ||
			p_property == TW_NAME("resource_name");
}

// The property is still saved.
inline void hide_from_inspector(PropertyInfo &p_property) {
	p_property.usage &= ~PROPERTY_USAGE_EDITOR;
}

// Lets a rule that changes a record change a property of the engine's lists, where entries may be missing.
template <typename F>
void validate_dictionary(Dictionary p_property, F p_rule) {
	PropertyInfo property(Variant::Type(int64_t(p_property.get("type", 0))), p_property.get("name", ""),
			PropertyHint(int64_t(p_property.get("hint", 0))), p_property.get("hint_string", ""),
			p_property.get("usage", PROPERTY_USAGE_DEFAULT), p_property.get("class_name", ""));
	p_rule(property);
	p_property["type"] = property.type;
	p_property["hint"] = property.hint;
	p_property["hint_string"] = property.hint_string;
	p_property["usage"] = property.usage;
}

inline LocalVector<PropertyInfo> records_of(const TypedArray<Dictionary> &p_properties) {
	LocalVector<PropertyInfo> records;
	for (int64_t i = 0; i < p_properties.size(); i++) {
		records.push_back(PropertyInfo::from_dict(p_properties[i]));
	}
	return records;
}

// As the inspector gets them.
inline LocalVector<PropertyInfo> properties_of(const Object *p_object) {
	return records_of(p_object->get_property_list());
}

inline std::optional<PropertyInfo> property_of(const Object *p_object, const StringName &p_name) {
	for (const PropertyInfo &property : properties_of(p_object)) {
		if (property.name == p_name) {
			return property;
		}
	}
	return std::nullopt;
}

} // namespace godot
