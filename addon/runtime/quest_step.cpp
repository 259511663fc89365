#include <script/cpp_script.hpp>

using namespace godot;

// One thing to do in a quest. It ticks itself off when its event was sent often enough, or its dialogue was had.
static const ScriptFile file("res://addons/tarnwick/runtime/quest_step.gd", "TWQuestStep", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::STRING, "words"), String())
			.exported(PropertyInfo(Variant::STRING_NAME, "event"), StringName())
			.exported(PropertyInfo(Variant::INT, "times", PROPERTY_HINT_RANGE, "1,100,1,or_greater"), 1)
			.exported(PropertyInfo(Variant::OBJECT, "dialogue", PROPERTY_HINT_RESOURCE_TYPE, "TWDialogue"));
});
