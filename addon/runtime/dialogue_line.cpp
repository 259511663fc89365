/*
 * Holds what is said in one line of a dialogue, who says it, and where it leads, by its answers or
 * by next_line. It is data alone: nothing here follows next_line or acts on answers_are, which
 * starts at 0 for Shown and is 1 for Taken At Random.
 */
#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file(
		"res://addons/tarnwick/runtime/dialogue_line.gd", "TWDialogueLine", [](ScriptBuilder &script) {
			script.extends("Resource")
					.exported(PropertyInfo(Variant::STRING_NAME, "id"), StringName())
					.exported(PropertyInfo(Variant::STRING, "speaker"), String())
					.exported(PropertyInfo(Variant::OBJECT, "portrait", PROPERTY_HINT_RESOURCE_TYPE, "Texture2D"))
					.exported(PropertyInfo(Variant::NIL, "actor"))
					.exported(PropertyInfo(Variant::STRING, "words", PROPERTY_HINT_MULTILINE_TEXT), String())
					.exported(PropertyInfo(
									  Variant::ARRAY, "answers", PROPERTY_HINT_TYPE_STRING, "24/17:TWDialogueAnswer"),
							Array())
					.exported(PropertyInfo(Variant::INT, "answers_are", PROPERTY_HINT_ENUM, "Shown,Taken At Random"), 0)
					.exported(PropertyInfo(Variant::STRING_NAME, "next_line"), StringName());

			// Hands back the speaker as stored, so one that was not set is an empty text.
			script.method(D_METHOD("shown_speaker"), [](Resource *self) { return self->get("speaker"); });
			script.method(D_METHOD("shown_portrait"), [](Resource *self) { return self->get("portrait"); });
		});
