/*
 * An interface without state of its own: whoever implements it answers for one object's
 * properties, methods, notifications and text, and tells which script they come from.
 */
#pragma once

#include <gdextension_interface.h>

#include <godot_cpp/classes/script.hpp>

namespace godot {

// What a script adds to one object.
class ScriptInstance {
public:
	// Virtual, so that deleting through a pointer to this type runs the destructor of the
	// implementation too.
	virtual ~ScriptInstance() = default;

	virtual Ref<Script> get_script() const = 0;
	virtual bool set(const StringName &p_name, const Variant &p_value) = 0;
	virtual bool get(const StringName &p_name, Variant &r_value) const = 0;
	virtual void get_property_list(List<PropertyInfo> *r_list) const = 0;
	virtual void validate_property(PropertyInfo &p_property) const = 0;
	virtual void get_method_list(List<MethodInfo> *r_list) const = 0;
	virtual bool has_method(const StringName &p_method) const = 0;
	virtual Variant callp(
			const StringName &p_method, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) = 0;
	virtual void notification(int p_what, bool p_reversed) = 0;
	virtual bool to_string(String &r_text) = 0;
};

} // namespace godot
