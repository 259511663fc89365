#include <script/cpp_script.hpp>

using namespace godot;

// What lies in one slot of an inventory.
static const ScriptFile file("res://addons/tarnwick/runtime/item_stack.gd", "TWItemStack", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::OBJECT, "item", PROPERTY_HINT_RESOURCE_TYPE, "TWItem"))
			.exported(PropertyInfo(Variant::INT, "how_many", PROPERTY_HINT_RANGE, "1,999,1,or_greater"), 1);
});
