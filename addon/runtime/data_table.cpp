#include <script/cpp_script.hpp>

using namespace godot;

// Records of one kind, such as all the weapons. A row is known by its resource's name.
static const ScriptFile file("res://addons/tarnwick/runtime/data_table.gd", "TWDataTable", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::OBJECT, "definition", PROPERTY_HINT_RESOURCE_TYPE, "TWDataDefinition"))
			.exported(PropertyInfo(Variant::ARRAY, "rows"), Array());
	script.method(D_METHOD("row_named", "name"), [](Object *self, const String &name) {
		for (const Variant &entry : Array(self->get("rows"))) {
			if (const Ref<Resource> row = entry; row.is_valid() && row->get_name() == name) {
				return row;
			}
		}
		return Ref<Resource>();
	});
});
