/*
 * Declares the instance that gives one object the behaviour of a GDScript, and the one function
 * through which script methods are run.
 */
#pragma once

#include "script_instance.hpp"
#include "script_parts.hpp"

namespace godot {

class CppScriptInstance : public ScriptInstance {
	// Not owned: the object holds this instance, as its script_instance.
	Object *owner;
	Ref<GDScript> script;
	// One for each variable of the whole chain, in the order of all_variables and indexed by
	// ScriptMember::place. Static variables are not here, since they belong to the script.
	std::vector<Variant> values;

	// Nothing when no script of the chain has it.
	Variant call_if_there(const StringName &p_method, const Variant **p_args, int p_argcount, bool &r_there) const;

public:
	Ref<Script> get_script() const override { return script; }
	bool set(const StringName &p_name, const Variant &p_value) override;
	bool get(const StringName &p_name, Variant &r_value) const override;
	void get_property_list(List<PropertyInfo> *r_list) const override;
	void validate_property(PropertyInfo &p_property) const override;
	void get_method_list(List<MethodInfo> *r_list) const override;
	bool has_method(const StringName &p_method) const override;
	Variant callp(
			const StringName &p_method, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) override;
	void notification(int p_what, bool p_reversed) override;
	bool to_string(String &r_text) override;

	CppScriptInstance(Object *p_owner, const Ref<GDScript> &p_script);
};

// Runs a function of a script, and knows meanwhile which one it is.
Variant run_script_method(const ScriptMethod &p_method, Object *p_self, const Variant **p_args, int p_argcount,
		GDExtensionCallError &r_error);

} // namespace godot
