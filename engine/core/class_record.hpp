#pragma once

#include <core/member_table.hpp>

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/templates/hash_set.hpp>

#include <memory>
#include <vector>

namespace godot {

struct ClassProperty {
	PropertyInfo info;
	StringName setter;
	StringName getter;
	MethodBind *set = nullptr;
	MethodBind *get = nullptr;
	int index = -1;
};

struct ClassConstant {
	StringName name;
	StringName enum_name;
	int64_t value;
	bool is_bitfield;
};

// A class as the database knows it. Objects keep a pointer to theirs. The tables hold what the class inherits too, so
// that finding a member takes one look; the lists hold only what the class declares, in that order.
struct ClassRecord {
	const ClassTag *tag = nullptr;
	StringName name;
	const ClassRecord *parent = nullptr;
	Object *(*create)() = nullptr;
	ClassDB::APIType api = ClassDB::API_CORE;
	bool is_virtual = false;
	bool exposed = true;
	bool is_runtime = false;
	bool is_script = false;

	MemberTable<MethodBind> methods;
	MemberTable<ClassProperty> properties;
	MemberTable<MethodInfo> signals;
	MemberTable<ClassConstant> constants;
	HashSet<StringName> overrides;

	std::vector<std::unique_ptr<MethodBind>> own_methods;
	std::vector<std::unique_ptr<ClassProperty>> own_properties; // Groups as well.
	std::vector<std::unique_ptr<MethodInfo>> own_signals;
	std::vector<MethodInfo> own_virtuals;
	std::vector<std::unique_ptr<ClassConstant>> own_constants;

	// Until then its children can't have taken over all it has.
	bool complete = false;

	// The hooks of the class and its ancestors, the root's first. An extension's are asked before its bound
	// properties, the engine's after them.
	struct Hooks {
		std::vector<decltype(ClassTag::notification)> notification;
		std::vector<decltype(ClassTag::get)> get, extension_get;
		std::vector<decltype(ClassTag::set)> set, extension_set;
		std::vector<decltype(ClassTag::validate_property)> validate_property;
		decltype(ClassTag::to_string) to_string = nullptr;
	} hooks;
};

} // namespace godot
