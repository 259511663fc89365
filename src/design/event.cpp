/*
 * Describes an event to the editor: its name, the kind of data it carries and the words for that
 * kind. One table supplies the labels, the kinds and both lists of choices, and carried() guards
 * the lookups by number. The value of carries also decides which settings the inspector shows, so
 * changing it has the property list built anew.
 */
#include "event.hpp"

#include "base/property_records.hpp"

using namespace godot;

namespace {

struct CarriedData {
	const char *constant; // how the editor's hint spells the choice
	const char *label;
	const char *kind;
};

// One row for each value of Carries, in its order.
const CarriedData carried_data[] = {
	{ "Nothing", "Nothing", "" },
	{ "Float", "float", "number" },
	{ "Bool", "bool", "bool" },
	{ "String", "String", "text" },
	{ "Vector", "Vector2 or Vector3", "vector" },
	{ "Node", "Node", "node" },
	{ "Array", "Array", "list" },
	{ "Color", "Color", "colour" },
	{ "Variant", "Variant", "" },
	{ "Resource", "Resource", "resource" },
};

const CarriedData *carried(int64_t p_carries) {
	// The count follows from the table. With ten rows, 0 to 9 find one, and -1 or 10 gives null.
	const int64_t rows = sizeof(carried_data) / sizeof(carried_data[0]);
	return p_carries >= 0 && p_carries < rows ? &carried_data[p_carries] : nullptr;
}

template <typename F>
String choices(F p_text_of) {
	PackedStringArray parts;
	for (const CarriedData &row : carried_data) {
		// The row's distance from the start of the table is its number, which is why the rows must
		// keep the order of Carries.
		parts.push_back(p_text_of(row, int(&row - carried_data)));
	}
	return String(",").join(parts);
}

} // namespace

void TWMachineEvent::set_carries(Carries p_value) {
	carries = p_value;
	// The two settings about data come and go with this value, and the inspector asks again only
	// when told.
	notify_property_list_changed();
}

String TWMachineEvent::value_label() const {
	// A name of nothing but spaces counts as none, and the label of the kind takes its place.
	const String own_name = data_name.strip_edges();
	if (!own_name.is_empty()) {
		return own_name;
	}
	const CarriedData *data = carried(carries);
	return data ? data->label : "";
}

String TWMachineEvent::kind_of_carries(int64_t p_carries) {
	// Scripts may pass any number. One outside the table gives an empty text, as do the rows for
	// Nothing and Variant.
	const CarriedData *data = carried(p_carries);
	return data ? data->kind : "";
}

void TWMachineEvent::_bind_methods() {
	TW_BIND_STORED(event_name);
	TW_BIND_STORED(description, PROPERTY_HINT_MULTILINE_TEXT);
	TW_BIND_STORED(is_global);
	TW_BIND_STORED_AS("value", carries, PROPERTY_HINT_ENUM,
			choices([](const CarriedData &row, int value) { return vformat("%s:%d", row.constant, value); }),
			PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_CLASS_IS_ENUM, "TWMachineEvent.Carries");
	TW_BIND_STORED(data_name);
	TW_BIND_STORED(data_description, PROPERTY_HINT_MULTILINE_TEXT);
	TW_BIND(value_label);
	TW_BIND_STATIC(kind_of_carries, "carries");

	BIND_ENUM_CONSTANT(NOTHING);
	BIND_ENUM_CONSTANT(FLOAT);
	BIND_ENUM_CONSTANT(BOOL);
	BIND_ENUM_CONSTANT(STRING);
	BIND_ENUM_CONSTANT(VECTOR);
	BIND_ENUM_CONSTANT(NODE);
	BIND_ENUM_CONSTANT(ARRAY);
	BIND_ENUM_CONSTANT(COLOR);
	BIND_ENUM_CONSTANT(VARIANT);
	BIND_ENUM_CONSTANT(RESOURCE);
}

void TWMachineEvent::_validate_property(PropertyInfo &p_property) const {
	const StringName &name = p_property.name;
	const bool about_data = name == StringName("data_name") || name == StringName("data_description");
	if (is_plumbing(name) || (carries == NOTHING && about_data)) {
		hide_from_inspector(p_property);
	} else if (name == StringName("carries")) {
		// The bound hint reads "Nothing:0,Float:1" and so on. This one has labels without numbers,
		// so the engine counts them from 0, which again relies on the order of the rows.
		p_property.hint_string = choices([](const CarriedData &row, int) { return String(row.label); });
	}
}

String TWMachineEvent::_to_string() const {
	return event_name.is_empty() ? String("Event") : String(event_name);
}
