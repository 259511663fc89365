#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file(
		"res://addons/tarnwick/runtime/dialogue_line.gd", "TWDialogueLine", [](ScriptBuilder &script) {
			script.extends("Resource")
					.exported(PropertyInfo(Variant::STRING_NAME, "id"), StringName())
					.exported(PropertyInfo(Variant::STRING, "words", PROPERTY_HINT_MULTILINE_TEXT), String());
		});
