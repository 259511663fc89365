#pragma once

#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/variant/string_name.hpp>

namespace godot {

// Kinds of nodes as game makers type them: "AnimationPlayer", "animation player", or "Hurt Box" for the add-on's own.

// The class of the engine or of a script that a text names. Empty when there is none.
StringName class_named(const String &typed);
// Node itself counts.
bool is_node_class(const StringName &class_name);
// Both at once, for whoever asks every frame. Empty also for a class that is no node's.
StringName node_class_named(const StringName &typed);
// The script of the project that has exactly this class name, or null.
Ref<Script> script_of_class(const StringName &class_name);

} // namespace godot
