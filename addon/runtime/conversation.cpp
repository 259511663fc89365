#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static const char *path = "res://addons/tarnwick/runtime/conversation.gd";

// Saved games keep what was heard, so a dialogue goes by its file.
static String heard_key(const Ref<Resource> &dialogue, const StringName &line) {
	const String place = dialogue->get_path();
	return vformat("%s:%s", place.is_empty() ? itos(dialogue->get_instance_id()) : place, line);
}

static const ScriptFile file(path, "", [](ScriptBuilder &script) {
	// Whoever holds a dialogue sets each line said to true in here.
	script.static_variable("heard", Dictionary())
			.static_method(D_METHOD("heard_key", "dialogue", "line"),
					[](const Ref<Resource> &dialogue, const StringName &line) { return heard_key(dialogue, line); })
			.static_method(D_METHOD("was_said", "dialogue", "line"),
					[](const Ref<Resource> &dialogue, const StringName &line) {
						const Dictionary heard = Scripts::load(path)->get("heard");
						return heard.has(heard_key(dialogue, line));
					});
});
