#include "data_record.hpp"

using namespace godot;

static Object *definition_of(const Object *p_record) {
	return p_record->get("definition");
}

void godot::make_record(ScriptBuilder &script) {
	script.exported(PropertyInfo(Variant::OBJECT, "definition", PROPERTY_HINT_RESOURCE_TYPE, "TWDataDefinition"))
			.exported(PropertyInfo(Variant::DICTIONARY, "values"), Dictionary());
	script.method(D_METHOD("has_field", "field"), [](Object *self, const String &field) {
		Object *definition = definition_of(self);
		return definition && PackedStringArray(definition->call("field_names")).has(field);
	});
	script.method(D_METHOD("get_field", "field"), [](Object *self, const String &field) {
		Object *definition = definition_of(self);
		const Dictionary values = self->get("values");
		return values.has(field) || !definition ? values.get(field, Variant())
												: definition->call("starting_value", field);
	});
}
