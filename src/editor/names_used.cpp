/*
 * Sorts the settings of an action or a condition by what they name, and collects the names they
 * hold. The sorting goes by a property's type and name and is kept per kind. Whether a setting is
 * shown, and what it holds, is asked of the object each time. The functions for variables read,
 * variables written and events sent join these steps. variables_used_by goes through the
 * properties by itself and adds those of a held condition.
 */
#include "names_used.hpp"

#include "base/per_kind.hpp"
#include "base/property_records.hpp"
#include "base/values.hpp"
#include "design/twins.hpp"

using namespace godot;

static PerKind<Array> groups;

// The tests don't exclude each other: a StringName setting called store_last_event would be listed
// both as a variable written and as an event.
static Array make_groups(const Object *object) {
	TypedArray<StringName> sorts[4];
	for (const PropertyInfo &property : properties_of(object)) {
		const String name = property.name;
		if (property.type == Variant::ARRAY && name == "events") {
			sorts[EVENT_LISTS].push_back(property.name);
		}
		if (property.type != Variant::STRING_NAME) {
			continue;
		}
		if (is_twin_name(property.name) || name == "variable_name") {
			sorts[VARIABLES_READ].push_back(property.name);
		}
		if (name.begins_with("store_") || name == "progress_variable") {
			sorts[VARIABLES_WRITTEN].push_back(property.name);
		}
		if (name == "event_name" || name.ends_with("_event")) {
			sorts[EVENTS].push_back(property.name);
		}
	}
	// The callers index this with NamedBy, so the order has to stay that of the enum.
	return Array::make(sorts[VARIABLES_READ], sorts[VARIABLES_WRITTEN], sorts[EVENTS], sorts[EVENT_LISTS]);
}

Array godot::naming_settings(const Object *p_object) {
	ERR_FAIL_NULL_V(p_object, Array());
	// Only names and types may go into the groups, because one object's answer serves its whole
	// kind.
	return groups.get(kind_of(p_object), [&] { return make_groups(p_object); });
}

static String text_held_in(const Object *object, const StringName &setting) {
	const Variant value = object->get(setting);
	return holds_nothing(value) ? String() : value.stringify();
}

Array godot::shown_settings(const Object *p_object, const Array &settings) {
	ERR_FAIL_NULL_V(p_object, Array());
	Array shown;
	for (const StringName setting : settings) {
		const bool is_set = !text_held_in(p_object, setting).is_empty();
		// Looked up only for a setting that holds something, and on this very object, since what
		// is shown can differ between two of a kind.
		const std::optional<PropertyInfo> property = is_set ? property_of(p_object, setting) : std::nullopt;
		if (property && (property->usage & PROPERTY_USAGE_EDITOR)) {
			shown.push_back(setting);
		}
	}
	return shown;
}

static void add_once(PackedStringArray &names, const String &name) {
	if (!name.is_empty() && !names.has(name)) {
		names.push_back(name);
	}
}

PackedStringArray godot::names_held_in(const Object *p_object, const Array &settings) {
	ERR_FAIL_NULL_V(p_object, PackedStringArray());
	PackedStringArray names;
	for (const StringName setting : settings) {
		add_once(names, text_held_in(p_object, setting));
	}
	return names;
}

PackedStringArray godot::those_set(const PackedStringArray &names) {
	PackedStringArray set;
	for (const String &name : names) {
		if (!name.is_empty()) {
			set.push_back(name);
		}
	}
	return set;
}

PackedStringArray godot::variables_read_by(const Object *object) {
	return names_held_in(object, shown_settings(object, naming_settings(object)[VARIABLES_READ]));
}

PackedStringArray godot::variables_written_by(const Object *object) {
	// Unlike the variables read, these are not narrowed to the shown settings, so a hidden one
	// still counts.
	return names_held_in(object, naming_settings(object)[VARIABLES_WRITTEN]);
}

PackedStringArray godot::events_sent_by(const Object *object) {
	const Array settings = naming_settings(object);
	PackedStringArray events = names_held_in(object, shown_settings(object, settings[EVENTS]));
	// The lists are read whole, shown or not, and add_once drops empty names and those already
	// collected.
	for (const StringName list : Array(settings[EVENT_LISTS])) {
		for (const StringName event : Array(object->get(list))) {
			add_once(events, event);
		}
	}
	return events;
}

static void add_variables_named_in(const Object *object, TypedArray<StringName> &r_used) {
	for (const PropertyInfo &property : properties_of(object)) {
		const bool names_one = is_twin_name(property.name) || property.name == StringName("variable_name") ||
				property.name.begins_with("store");
		if (property.type != Variant::STRING_NAME || !(property.usage & PROPERTY_USAGE_EDITOR) || !names_one) {
			continue;
		}
		const StringName variable = object->get(property.name);
		if (!variable.is_empty() && !r_used.has(variable)) {
			r_used.push_back(variable);
		}
	}
}

TypedArray<StringName> godot::variables_used_by(const Object *object, const VariablesBySetting &from_variables) {
	TypedArray<StringName> used;
	// Variables of the settings map come first, then those the object names, then its condition's,
	// each once.
	for (const Variant &variable : from_variables.values()) {
		if (!used.has(variable)) {
			used.push_back(variable);
		}
	}
	add_variables_named_in(object, used);
	if (const Object *condition = object_in(object->get("condition"))) {
		add_variables_named_in(condition, used);
	}
	return used;
}
