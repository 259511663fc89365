/*
 * Holds the lines and voices of a dialogue and finds them by a property's text. Both lookups share
 * one search that goes through the list in order.
 */
#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static Ref<Resource> find_by(const Array &p_entries, const char *p_property, const String &p_wanted) {
	for (const Variant &entry : p_entries) {
		const Ref<Resource> one = entry;
		// Comparing as String lets one search serve both the StringName ids and the String
		// speakers. Empty entries are skipped, and of two with the same text the first is found.
		if (one.is_valid() && String(one->get(p_property)) == p_wanted) {
			return one;
		}
	}
	return Ref<Resource>();
}

static const ScriptFile file("res://addons/tarnwick/runtime/dialogue.gd", "TWDialogue", [](ScriptBuilder &script) {
	script.extends("Resource")
			.exported(PropertyInfo(Variant::STRING, "display_name"), String())
			.exported(PropertyInfo(Variant::ARRAY, "lines", PROPERTY_HINT_TYPE_STRING, "24/17:TWDialogueLine"), Array())
			.exported(PropertyInfo(Variant::ARRAY, "voices", PROPERTY_HINT_TYPE_STRING, "24/17:TWDialogueVoice"),
					Array());

	script.method(D_METHOD("first_line"), [](Resource *self) {
		const Array lines = self->get("lines");
		// A dialogue starts with whatever stands first in the list, or gives null if there is
		// none.
		return lines.is_empty() ? Variant() : lines[0];
	});
	script.method(D_METHOD("line", "id"),
			[](Resource *self, const StringName &id) { return find_by(self->get("lines"), "id", id); });
	script.method(D_METHOD("voice_of", "speaker"),
			[](Resource *self, const String &speaker) { return find_by(self->get("voices"), "speaker", speaker); });
});
