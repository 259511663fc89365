#include "data_record.hpp"

using namespace godot;

// The record of the one thing it sits under.
static const ScriptFile file("res://addons/tarnwick/runtime/data_node.gd", "TWDataNode", [](ScriptBuilder &script) {
	script.extends("Node");
	make_record(script);
});
