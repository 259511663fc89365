#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file("res://addons/tarnwick/runtime/dialogue.gd", "TWDialogue", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::ARRAY, "lines", PROPERTY_HINT_TYPE_STRING, "24/17:TWDialogueLine"), Array())
			.method(D_METHOD("line", "id"), [](Resource *self, const StringName &id) {
				for (const Variant &entry : Array(self->get("lines"))) {
					const Ref<Resource> line = entry;
					if (line.is_valid() && StringName(line->get("id")) == id) {
						return line;
					}
				}
				return Ref<Resource>();
			});
});
