/*
 * Answers whether a line was said or an answer picked before, by looking up a text key in a
 * dictionary shared through the script. The same function builds the key for writers and for both
 * lookups, so its form must stay the same for them to agree.
 */
#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static const char *path = "res://addons/tarnwick/runtime/conversation.gd";
static constexpr int64_t the_line_itself = -1;

// Saved games keep what was heard, so a dialogue goes by its file.
static String heard_key(const Ref<Resource> &dialogue, const StringName &line, int64_t answer) {
	// A dialogue without a file goes by its instance id, which does not hold for the next run.
	const String place = dialogue->get_path();
	const String key = vformat("%s:%s", place.is_empty() ? itos(dialogue->get_instance_id()) : place, line);
	return answer == the_line_itself ? key : vformat("%s:%d", key, answer);
}

static bool was_heard(const Ref<Resource> &dialogue, const StringName &line, int64_t answer) {
	// Being in the dictionary is what counts, not the value stored there.
	return Dictionary(Scripts::load(path)->get("heard")).has(heard_key(dialogue, line, answer));
}

static const ScriptFile file(path, "", [](ScriptBuilder &script) {
	using Dialogue = Ref<Resource>;

	// Whoever holds a dialogue sets each line said and each answer picked to true in here.
	script.static_variable("heard", Dictionary());
	script.static_method(
			D_METHOD("heard_key", "dialogue", "line", "answer"),
			[](const Dialogue &dialogue, const StringName &line, int64_t answer) {
				return heard_key(dialogue, line, answer);
			},
			the_line_itself);
	script.static_method(
			D_METHOD("was_said", "dialogue", "line"), [](const Dialogue &dialogue, const StringName &line) {
				return was_heard(dialogue, line, the_line_itself);
			});
	script.static_method(D_METHOD("was_picked", "dialogue", "line", "answer"),
			[](const Dialogue &dialogue, const StringName &line, int64_t answer) {
				return was_heard(dialogue, line, answer);
			});
});
