/*
 * Puts the class database behind an ordinary object, so that scripts can query it. One group of
 * methods asks about classes as a whole, the other about the signals, properties, methods and
 * constants of one class.
 */
#pragma once

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

namespace godot {

// The class database as scripts see it, by the name "ClassDB".
class ClassDBSingleton : public Object {
	GDCLASS(ClassDBSingleton, Object)

	static ClassDBSingleton *singleton;

	// The first two arguments are the names of the class and the method; the rest are for the
	// method itself. A call with two values of its own thus arrives with four arguments.
	Variant class_call_static_bound(const Variant **p_args, GDExtensionInt p_arg_count, GDExtensionCallError &r_error);

protected:
	static void _bind_methods();

public:
	static ClassDBSingleton *get_singleton() { return singleton; }

	// Of classes.
	PackedStringArray get_class_list() const;
	// At any depth, in the order of registration.
	PackedStringArray get_inheriters_from_class(const StringName &p_class) const;
	StringName get_parent_class(const StringName &p_class) const;
	bool class_exists(const StringName &p_class) const;
	// Asks whether p_inherits is an ancestor of p_class, so the derived class comes first.
	bool is_parent_class(const StringName &p_class, const StringName &p_inherits) const;
	// Worth asking before instantiate, as an abstract class, for one, cannot be created.
	bool can_instantiate(const StringName &p_class) const;
	Variant instantiate(const StringName &p_class) const;
	ClassDB::APIType class_get_api_type(const StringName &p_class) const;

	// Of what they have.
	bool class_has_signal(const StringName &p_class, const StringName &p_signal) const;
	// Passing true for p_no_inheritance leaves out what comes from parent classes; the same holds
	// for the other lists below.
	TypedArray<Dictionary> class_get_signal_list(const StringName &p_class, bool p_no_inheritance = false) const;
	TypedArray<Dictionary> class_get_property_list(const StringName &p_class, bool p_no_inheritance = false) const;
	StringName class_get_property_getter(const StringName &p_class, const StringName &p_property);
	StringName class_get_property_setter(const StringName &p_class, const StringName &p_property);
	Variant class_get_property_default_value(const StringName &p_class, const StringName &p_property) const;
	bool class_has_method(const StringName &p_class, const StringName &p_method, bool p_no_inheritance = false) const;
	TypedArray<Dictionary> class_get_method_list(const StringName &p_class, bool p_no_inheritance = false) const;
	PackedStringArray class_get_integer_constant_list(const StringName &p_class, bool p_no_inheritance = false) const;
	int64_t class_get_integer_constant(const StringName &p_class, const StringName &p_name) const;
	PackedStringArray class_get_enum_list(const StringName &p_class, bool p_no_inheritance = false) const;
	PackedStringArray class_get_enum_constants(
			const StringName &p_class, const StringName &p_enum, bool p_no_inheritance = false) const;

	template <typename... Args>
	Variant class_call_static(const StringName &p_class, const StringName &p_method, const Args &...p_args) {
		// The converted arguments live in args, so it has to outlast the call that reads them
		// through ptr().
		VariantArguments<StringName, StringName, Args...> args(p_class, p_method, p_args...);
		// The bound form needs somewhere to put its error; a C++ caller gets the returned Variant
		// alone.
		GDExtensionCallError ignored = {};
		return class_call_static_bound(args.ptr(), args.count(), ignored);
	}

	ClassDBSingleton();
	~ClassDBSingleton() override;
};

} // namespace godot

// Lets class_get_api_type hand its enum to scripts through Variant.
VARIANT_ENUM_CAST(ClassDB::APIType);
