/*
 * Describes the fields of a kind of record, and looks up a field by its name. The lookups go
 * through field_names, which keeps the order of fields.
 */
#include <script/cpp_script.hpp>

using namespace godot;

// The fields that records of one kind have: each a Dictionary with a "name" and the "value" it starts with.
static const ScriptFile file(
		"res://addons/tarnwick/runtime/data_definition.gd", "TWDataDefinition", [](ScriptBuilder &script) {
			script.extends("Resource").exported(PropertyInfo(Variant::ARRAY, "fields"), Array());
			script.method(D_METHOD("field_names"), [](Object *self) {
				const Array fields = self->get("fields");
				PackedStringArray names;
				for (int64_t i = 0; i < fields.size(); i++) {
					names.push_back(Dictionary(fields[i])["name"]);
				}
				return names;
			});
			// Gives a new Resource that carries nothing but the field's name, or null for an
			// unknown field.
			script.method(D_METHOD("field_named", "field"), [](Object *self, const String &field) {
				Ref<Resource> found;
				if (PackedStringArray(self->call("field_names")).has(field)) {
					found.instantiate();
					found->set_name(field);
				}
				return found;
			});
			script.method(D_METHOD("starting_value", "field"), [](Object *self, const String &field) {
				// A place among the names is also the place in fields. If a name comes twice, the
				// first one counts.
				const int64_t place = PackedStringArray(self->call("field_names")).find(field);
				return place < 0 ? Variant() : Dictionary(Array(self->get("fields"))[place]).get("value", Variant());
			});
		});
