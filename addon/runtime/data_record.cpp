/*
 * Adds the same fields and methods to whichever script is being built, so that they work alike on
 * a resource and on a node.
 */
#include "data_record.hpp"

using namespace godot;

static Object *definition_of(const Object *p_record) {
	return p_record->get("definition");
}

void godot::make_record(ScriptBuilder &script) {
	script.exported(PropertyInfo(Variant::OBJECT, "definition", PROPERTY_HINT_RESOURCE_TYPE, "TWDataDefinition"))
			.exported(PropertyInfo(Variant::DICTIONARY, "values"), Dictionary());
	// Goes by the definition alone; a value stored under another name does not count.
	script.method(D_METHOD("has_field", "field"), [](Object *self, const String &field) {
		Object *definition = definition_of(self);
		return definition && PackedStringArray(definition->call("field_names")).has(field);
	});
	script.method(D_METHOD("get_field", "field"), [](Object *self, const String &field) {
		Object *definition = definition_of(self);
		const Dictionary values = self->get("values");
		// A stored value wins, even a null one, and the definition's starting value stands in
		// otherwise.
		return values.has(field) || !definition ? values.get(field, Variant())
												: definition->call("starting_value", field);
	});
	script.method(D_METHOD("set_field", "field", "value"), [](Object *self, const String &field, const Variant &value) {
		const Variant held = self->call("get_field", field);
		const bool fits =
				held.get_type() == Variant::NIL || Variant::can_convert_strict(value.get_type(), held.get_type());
		if (!fits) {
			return vformat("it holds %s, and was given %s", Variant::get_type_name(held.get_type()),
					Variant::get_type_name(value.get_type()));
		}
		Dictionary(self->get("values"))[field] = value;
		// An empty text means that the value was set.
		return String();
	});
}
