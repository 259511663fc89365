#pragma once

#include "cpp_script.hpp"

#include <core/member_table.hpp>

#include <godot_cpp/templates/hash_map.hpp>

#include <deque>
#include <vector>

namespace godot {

// A name means one of these.
struct ScriptMember {
	const ScriptVariable *variable = nullptr;
	uint32_t place = 0;
	Variant *shared = nullptr; // A static variable.
	const Variant *constant = nullptr;
	const ScriptMethod *method = nullptr;
	bool is_signal = false;
};

// What a script is made of, each kind in the order of declaration.
struct ScriptParts {
	StringName global_name;
	StringName native = "RefCounted";
	Ref<GDScript> base;
	bool abstract = false;
	bool tool = true;

	HashMap<StringName, Variant> constants;
	HashMap<StringName, MethodInfo> signals;
	HashMap<StringName, ScriptMethod> methods;
	HashMap<StringName, ScriptVariable> variables;
	HashMap<StringName, Variant> static_variables;

	// By name, with what it inherits. An object's values stand in the order of `all_variables`, the base's first.
	MemberTable<const ScriptMember> members;
	std::deque<ScriptMember> own_members;
	std::vector<const ScriptVariable *> all_variables;
};

} // namespace godot
