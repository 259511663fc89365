#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file("res://addons/tarnwick/runtime/quest.gd", "TWQuest", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::STRING, "title"), String())
			.exported(PropertyInfo(Variant::ARRAY, "steps", PROPERTY_HINT_TYPE_STRING, "24/17:TWQuestStep"), Array())
			// What is added to global variables once the quest is done, by their names.
			.exported(PropertyInfo(Variant::DICTIONARY, "reward"), Dictionary())
			.exported(PropertyInfo(Variant::STRING_NAME, "done_event"), StringName())
			.exported(PropertyInfo(Variant::STRING_NAME, "failed_event"), StringName())
			.exported(PropertyInfo(Variant::STRING_NAME, "abandoned_event"), StringName());
});
