#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_items.gd", "", [](ScriptBuilder &script) {
	script.static_method(D_METHOD("no_item_words", "item_variable"), [](const StringName &item_variable) {
		return item_variable.is_empty() ? String("no item is picked under Item")
										: vformat("there is no item in the variable %s", item_variable);
	});
});
