#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file("res://addons/tarnwick/runtime/item.gd", "TWItem", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::STRING, "display_name"), String())
			.exported(PropertyInfo(Variant::INT, "stack_size", PROPERTY_HINT_RANGE, "1,999,1,or_greater"), 99)
			.exported(PropertyInfo(Variant::OBJECT, "icon", PROPERTY_HINT_RESOURCE_TYPE, "Texture2D"))
			// The slot it is worn in. Empty for what can't be worn.
			.exported(PropertyInfo(Variant::STRING_NAME, "equips_to"), StringName())
			// Above 0 for a weapon.
			.exported(PropertyInfo(Variant::FLOAT, "damage"), 0.0)
			.exported(PropertyInfo(Variant::FLOAT, "reach"), 1.0)
			.exported(PropertyInfo(Variant::FLOAT, "swing_seconds"), 0.25)
			.exported(PropertyInfo(Variant::FLOAT, "knockback"), 1.0)
			.method(D_METHOD("shown_name"),
					[](Resource *self) {
						const String name = self->get("display_name");
						return name.is_empty() ? self->get_path().get_file().get_basename().capitalize() : name;
					})
			// Items with the same one are the same thing, and share a stack.
			.method(D_METHOD("key"), [](Resource *self) {
				return self->get_path().is_empty() ? String(self->get("display_name")) : self->get_path();
			});
});
