/*
 * Describes a method or signal by its name, result, arguments and flags, in a plain value that
 * owns its parts.
 */
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/core/property_info.hpp>
#include <godot_cpp/templates/list.hpp>

#include <vector>

namespace godot {

struct MethodInfo {
	StringName name;
	PropertyInfo return_val;
	uint32_t flags = METHOD_FLAGS_DEFAULT;
	int id = 0;
	std::vector<PropertyInfo> arguments;
	std::vector<Variant> default_arguments;

	MethodInfo() = default;
	explicit MethodInfo(const StringName &p_name) : name(p_name) {}
	// Each further argument becomes one PropertyInfo, in order. A PropertyInfo in first place
	// selects the constructor below and describes the result instead.
	template <typename... Args>
	MethodInfo(const StringName &p_name, const Args &...p_args) : name(p_name), arguments{ PropertyInfo(p_args)... } {}
	template <typename... Args>
	MethodInfo(const PropertyInfo &p_return, const StringName &p_name, const Args &...p_args) :
			name(p_name), return_val(p_return), arguments{ PropertyInfo(p_args)... } {}
};

} // namespace godot
