#include <script/cpp_script.hpp>

using namespace godot;

// One thing that an item does to a stat.
static const ScriptFile file("res://addons/tarnwick/runtime/stat_change.gd", "TWStatChange", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::STRING_NAME, "stat"), StringName())
			.exported(PropertyInfo(Variant::BOOL, "multiplies"), false)
			.exported(PropertyInfo(Variant::FLOAT, "amount"), 0.0);
});
