#include "hurt_box.hpp"

#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_bullets.gd", "", [](ScriptBuilder &script) {
	script.static_method(
			D_METHOD("_hurt_box_of", "node"), [](Node *node) { return node ? hurt_box_of(node) : nullptr; });
});
