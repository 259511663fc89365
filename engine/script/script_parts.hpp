#pragma once

#include "cpp_script.hpp"

#include <godot_cpp/templates/hash_map.hpp>

#include <vector>

namespace godot {

// What a script is made of, each kind in the order of declaration.
struct ScriptParts {
	StringName global_name;
	StringName native = "RefCounted";
	Ref<GDScript> base;
	bool abstract = false;

	HashMap<StringName, Variant> constants;
	HashMap<StringName, MethodInfo> signals;
	HashMap<StringName, ScriptMethod> methods;
	HashMap<StringName, ScriptVariable> variables;
	HashMap<StringName, Variant> static_variables;

	// With what it inherits. An object's values stand in the order of `places`, the base script's first.
	HashMap<StringName, const ScriptMethod *> all_methods;
	HashMap<StringName, uint32_t> places;
	std::vector<const ScriptVariable *> all_variables;
};

} // namespace godot
