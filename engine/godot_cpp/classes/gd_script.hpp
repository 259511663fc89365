/*
 * Describes a script resource and keeps its contents in ScriptParts, a type that is only declared
 * here, so a change to those contents does not reach users of this header. The overrides answer
 * the engine's questions about methods, properties, signals and constants. Running code goes two
 * ways: attach works on a given object, while call_static takes only a method name and arguments.
 */
#pragma once

#include <godot_cpp/classes/script.hpp>

#include <memory>

namespace godot {

struct ScriptMethod;
struct ScriptParts;

// A script whose functions are C++; engine/script/cpp_script.hpp makes them.
class GDScript : public Script {
	GDCLASS(GDScript, Script)

	friend class CppScriptInstance;
	friend class Scripts;

	// ScriptParts is incomplete here, and unique_ptr cannot delete an incomplete type, so the
	// constructor and destructor must be defined where ScriptParts is complete.
	std::unique_ptr<ScriptParts> parts;

	const ScriptMethod *find_method(const StringName &p_method) const;
	const GDScript *base() const;
	void list_own_properties(List<PropertyInfo> *r_list) const;
	Variant new_bound(const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error);

protected:
	static void _bind_methods();
	bool _get(const StringName &p_name, Variant &r_value) const;
	bool _set(const StringName &p_name, const Variant &p_value);

public:
	bool can_instantiate() const override;
	bool is_tool() const override;
	bool is_abstract() const override;
	Ref<Script> get_base_script() const override;
	StringName get_global_name() const override;
	StringName get_instance_base_type() const override;
	String get_source_code() const override;
	TypedArray<Dictionary> get_script_method_list() const override;
	TypedArray<Dictionary> get_script_signal_list() const override;
	TypedArray<Dictionary> get_script_property_list() const override;
	Dictionary get_script_constant_map() const override;
	Variant get_property_default_value(const StringName &p_property) const override;

	bool attach(Object *p_object, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) override;
	bool has_static_method(const StringName &p_method) const override;
	Variant call_static(
			const StringName &p_method, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) override;

	GDScript();
	~GDScript() override;
};

} // namespace godot
