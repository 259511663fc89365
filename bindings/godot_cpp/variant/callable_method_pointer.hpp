/*
 * Wraps a C++ function or method so that the engine can call it with Variants. callable_of()
 * deduces the signature and creates a CallableFunction, which the Callable then owns. On a call,
 * the object and the argument count are checked before invoke() unpacks the arguments, and a
 * result is turned back into a Variant.
 */
#pragma once

#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

#include <type_traits>
#include <utility>

namespace godot {

// Calls a function, of an object or of none. Two of the same object and function are equal.
template <typename F, typename R, typename... P>
class CallableFunction : public CallableCustom {
	// Kept as a pointer, so the text must outlive the callable; the macros below pass string
	// literals.
	const char *text;
	Object *object;
	// Kept beside the pointer because a freed object can't be asked for its id.
	ObjectID id;
	F function;

	// Unchecked: both sides of a comparison must be of this very instantiation. The engine
	// callbacks ensure it by matching the comparison functions first.
	static const CallableFunction &of(const CallableCustom *p_custom) {
		return *static_cast<const CallableFunction *>(p_custom);
	}
	template <size_t... I>
	R invoke(const Variant **p_args, std::index_sequence<I...>) const {
		if constexpr (std::is_member_function_pointer_v<F>) {
			return (object->*function)(VariantCaster<PlainType<P>>::cast(*p_args[I])...);
		} else {
			return function(VariantCaster<PlainType<P>>::cast(*p_args[I])...);
		}
	}

public:
	CallableFunction(const char *p_text, Object *p_object, F p_function) :
			text(p_text), object(p_object), id(p_object ? p_object->get_instance_id() : 0), function(p_function) {}

	uint32_t hash() const override { return HashMapHasherDefault::hash(text) ^ uint32_t(uint64_t(id)); }
	String get_as_text() const override { return text; }
	CompareEqualFunc get_compare_equal_func() const override {
		return [](const CallableCustom *a, const CallableCustom *b) {
			return of(a).id == of(b).id && of(a).function == of(b).function;
		};
	}
	CompareLessFunc get_compare_less_func() const override {
		return [](const CallableCustom *a, const CallableCustom *b) {
			return of(a).id == of(b).id ? a < b : of(a).id < of(b).id;
		};
	}
	// Without an object there is nothing that could be freed, so a plain function stays valid.
	bool is_valid() const override { return !object || CallableCustom::is_valid(); }
	ObjectID get_object() const override { return id; }
	int get_argument_count(bool &r_is_valid) const override {
		r_is_valid = true;
		return int(sizeof...(P));
	}
	// The count must match exactly: three arguments for a method of two give TOO_MANY_ARGUMENTS
	// with 2 expected. A freed object is reported first, whatever the count. A void function
	// leaves r_return_value as it was.
	void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const override {
		constexpr int wanted = int(sizeof...(P));
		if (!is_valid()) {
			r_call_error.error = GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL;
		} else if (p_argcount != wanted) {
			r_call_error.error = p_argcount > wanted ? GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS
													 : GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS;
			r_call_error.expected = wanted;
		} else {
			r_call_error.error = GDEXTENSION_CALL_OK;
			if constexpr (std::is_void_v<R>) {
				invoke(p_arguments, std::index_sequence_for<P...>());
			} else {
				r_return_value = as_variant<PlainType<R>>(invoke(p_arguments, std::index_sequence_for<P...>()));
			}
		}
	}
};

// The cast to a method of Object leaves T out of the wrapper's type, so classes share one
// instantiation per signature. It also means that p_object must really be a T, which the compiler
// doesn't check here.
template <typename T, typename R, typename... P>
Callable callable_of(const char *p_text, Object *p_object, R (T::*p_method)(P...)) {
	using Method = R (Object::*)(P...);
	return Callable(new CallableFunction<Method, R, P...>(p_text, p_object, static_cast<Method>(p_method)));
}
template <typename T, typename R, typename... P>
Callable callable_of(const char *p_text, Object *p_object, R (T::*p_method)(P...) const) {
	using Method = R (Object::*)(P...) const;
	return Callable(new CallableFunction<Method, R, P...>(p_text, p_object, static_cast<Method>(p_method)));
}
// The object is ignored and null is stored, which makes the callable independent of any object's
// life.
template <typename R, typename... P>
Callable callable_of(const char *p_text, Object *, R (*p_function)(P...)) {
	return Callable(new CallableFunction<R (*)(P...), R, P...>(p_text, nullptr, p_function));
}

} // namespace godot

// An object's method, also one that isn't bound. Nothing is called once the object is freed.
#define callable_mp(m_object, m_method) ::godot::callable_of(#m_method, m_object, m_method)
// For a static method or a free function, whose name as written becomes the callable's text.
#define callable_mp_static(m_function) ::godot::callable_of(#m_function, nullptr, m_function)
