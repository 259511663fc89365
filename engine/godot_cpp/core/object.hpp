#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/property_info.hpp>
#include <godot_cpp/templates/list.hpp>

#include <type_traits>
#include <vector>

namespace godot {

struct MethodInfo {
	StringName name;
	PropertyInfo return_val;
	uint32_t flags = METHOD_FLAGS_DEFAULT;
	int id = 0;
	std::vector<PropertyInfo> arguments;
	std::vector<Variant> default_arguments;

	// As scripts see it: name, args, default_args, flags, id, return.
	operator Dictionary() const;
	static MethodInfo from_dict(const Dictionary &p_dict);

	MethodInfo() = default;
	explicit MethodInfo(const StringName &p_name) : name(p_name) {}
	template <typename... Args>
	MethodInfo(const StringName &p_name, const Args &...p_args) : name(p_name), arguments{ PropertyInfo(p_args)... } {}
	explicit MethodInfo(Variant::Type p_return) { return_val.type = p_return; }
	template <typename... Args>
	MethodInfo(Variant::Type p_return, const StringName &p_name, const Args &...p_args) :
			name(p_name), arguments{ PropertyInfo(p_args)... } {
		return_val.type = p_return;
	}
	template <typename... Args>
	MethodInfo(const PropertyInfo &p_return, const StringName &p_name, const Args &...p_args) :
			name(p_name), return_val(p_return), arguments{ PropertyInfo(p_args)... } {}
};

// Every object there is, by its number. May be asked from any thread.
class ObjectDB {
	friend class Object;

	static uint64_t add(Object *p_object, bool p_ref_counted);
	static void remove(uint64_t p_id);

public:
	// Null for one that is gone.
	static Object *get_instance(uint64_t p_id);
	static uint32_t get_object_count();
	// For the engine's end: its own memory, once every object is gone. False when some are left.
	static bool release();
	static void each(void (*p_visit)(Object *p_object));
};

} // namespace godot
