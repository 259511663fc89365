/*
 * Declares a small value that stands for something to call: nothing, a method of an object known
 * by id, or a counted CallableCustom. Which one it is follows from the method name and one shared
 * 64-bit field, with no separate tag. Copies and moves pass that field on as bits, and hold and
 * release act only when it is a pointer to a custom part.
 */
#pragma once

#include <gdextension_interface.h>

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/string_name.hpp>

namespace godot {

class Array;
class CallableCustom;
class Object;
class Variant;

class Callable {
	StringName method;
	// Copying, moving and the null test read object whichever member is in use, so it has to cover
	// all the bits of custom.
	union {
		uint64_t object = 0;
		CallableCustom *custom; // Where there is no method.
	};

	void hold();
	void release();

public:
	Callable() {}
	Callable(Object *p_object, const StringName &p_method);
	Callable(ObjectID p_object, const StringName &p_method);
	// Takes it over.
	explicit Callable(CallableCustom *p_custom);
	Callable(const Callable &p_other) : method(p_other.method), object(p_other.object) { hold(); }
	Callable(Callable &&p_other) noexcept : method(std::move(p_other.method)), object(p_other.object) {
		// With a zero object the source can't count as custom, so its destructor releases nothing.
		p_other.object = 0;
	}
	~Callable() { release(); }
	// The copy is made first, so assigning a callable to itself can't free its custom part.
	Callable &operator=(const Callable &p_other) { return *this = Callable(p_other); }
	// The old content goes to p_other and is released with it.
	Callable &operator=(Callable &&p_other) noexcept {
		std::swap(method, p_other.method);
		std::swap(object, p_other.object);
		return *this;
	}

	// Exactly one of these three is true. A standard callable may still have a zero object, as
	// only the name decides.
	bool is_null() const { return method.is_empty() && object == 0; }
	bool is_custom() const { return method.is_empty() && object != 0; }
	bool is_standard() const { return !method.is_empty(); }
	bool is_valid() const;
	Object *get_object() const;
	int64_t get_object_id() const;
	StringName get_method() const;
	int64_t get_argument_count() const;
	int64_t get_bound_arguments_count() const;
	int64_t get_unbound_arguments_count() const;
	Array get_bound_arguments() const;
	int64_t hash() const;
	CallableCustom *get_custom() const { return is_custom() ? custom : nullptr; }

	template <typename... Args>
	Variant call(const Args &...p_args) const;
	template <typename... Args>
	void call_deferred(const Args &...p_args) const;
	template <typename... Args>
	Callable bind(const Args &...p_args) const;
	Variant callv(const Array &p_arguments) const;
	Callable bindv(const Array &p_arguments) const;
	Callable unbind(int64_t p_argcount) const;

	bool operator==(const Callable &p_other) const;
	bool operator!=(const Callable &p_other) const { return !(*this == p_other); }
	bool operator<(const Callable &p_other) const;

	ENGINE_ONLY
	// Tells nothing: r_error says what went wrong.
	void callp(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const;
	// What follows reports a call that fails.
	Variant call_told(const Variant **p_arguments, int p_argcount) const;
	void call_deferredp(const Variant **p_arguments, int p_argcount) const;
	Callable bindp(const Variant **p_arguments, int p_argcount) const;
	operator String() const;
	// What a signal knows the connection by: bound and dropped arguments don't make it another one.
	const Callable *get_base_comparator() const;
};

} // namespace godot
