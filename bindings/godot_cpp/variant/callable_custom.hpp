#pragma once

#include <godot_cpp/core/engine_interface.hpp>
#include <godot_cpp/core/object_id.hpp>

namespace godot {

class String;
class Variant;

// What a callable does when it is more than an object and a method's name. Every copy of the Callable made of it shares
// it, and the last one deletes it.
class CallableCustom {
public:
	typedef bool (*CompareEqualFunc)(const CallableCustom *p_a, const CallableCustom *p_b);
	typedef bool (*CompareLessFunc)(const CallableCustom *p_a, const CallableCustom *p_b);

	virtual uint32_t hash() const = 0;
	virtual String get_as_text() const = 0;
	virtual CompareEqualFunc get_compare_equal_func() const = 0;
	virtual CompareLessFunc get_compare_less_func() const = 0;
	// Whether the object still exists.
	virtual bool is_valid() const;
	virtual ObjectID get_object() const = 0;
	virtual int get_argument_count(bool &r_is_valid) const;
	virtual void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const = 0;
	virtual ~CallableCustom() = default;
};

} // namespace godot
