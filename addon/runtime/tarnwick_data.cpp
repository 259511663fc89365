#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file(
		"res://addons/tarnwick/runtime/tarnwick_data.gd", "TWDataReach", [](ScriptBuilder &script) {
			script.constant("From", Dictionary{ { "A_DATA_FILE", 0 }, { "A_VARIABLE", 1 }, { "DATA_ON_A_NODE", 2 } });
			script.static_method(D_METHOD("definition_of", "record"),
					[](Object *record) { return record ? record->get("definition") : Variant(); });
		});
