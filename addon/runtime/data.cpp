#include "data_record.hpp"

using namespace godot;

// A record that is saved as a file of its own, such as a sword or a kind of enemy.
static const ScriptFile file("res://addons/tarnwick/runtime/data.gd", "TWData", [](ScriptBuilder &script) {
	script.extends("Resource");
	make_record(script);
});
