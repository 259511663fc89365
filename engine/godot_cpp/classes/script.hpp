#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

class ScriptInstance;

class Script : public Resource {
	GDCLASS(Script, Resource)

protected:
	static void _bind_methods();

public:
	virtual bool can_instantiate() const = 0;
	virtual Ref<Script> get_base_script() const = 0;
	virtual StringName get_global_name() const = 0;
	virtual StringName get_instance_base_type() const = 0;
	virtual String get_source_code() const = 0;
	virtual bool is_tool() const = 0;
	virtual bool is_abstract() const = 0;

	// Its own first, then those of the scripts it extends.
	virtual TypedArray<Dictionary> get_script_method_list() const = 0;
	virtual TypedArray<Dictionary> get_script_signal_list() const = 0;
	// What it extends comes first.
	virtual TypedArray<Dictionary> get_script_property_list() const = 0;
	virtual Dictionary get_script_constant_map() const = 0;
	virtual Variant get_property_default_value(const StringName &p_property) const = 0;

	// For the engine: gives the object its share of the script and runs the constructor. Reports an object of a class
	// that the script doesn't suit.
	virtual bool attach(Object *p_object, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) = 0;
	virtual bool has_static_method(const StringName &p_method) const = 0;
	virtual Variant call_static(
			const StringName &p_method, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) = 0;
};

} // namespace godot
