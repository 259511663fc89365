/*
 * Wraps a C++ member function or plain function as a Callable that takes Variants. The macros at
 * the end pass the function and its spelled-out name to a create function, which deduces the types
 * and allocates the matching subclass. The shared base keeps the name, the object's id and the raw
 * bytes of the function pointer for comparing and hashing, and its call_with checks the argument
 * count, casts the arguments and stores the result. The member version adds the instance and
 * checks that it is still valid before it is touched.
 */
#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/variant/callable.hpp>
#include <godot_cpp/variant/callable_custom.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <type_traits>
#include <utility>

namespace godot {

// Two of the same object and function are equal.
class CallableCustomMethodPointerBase : public CallableCustom {
	// Only the pointer is kept, so the text must outlive the callable. The macros pass a string
	// literal, which does.
	const char *text;
	ObjectID object;
	// Room for two pointers, zeroed first so that a shorter function pointer leaves no random
	// bytes behind. On a 64-bit platform a plain function fills 8 of the 16 bytes.
	unsigned char function[2 * sizeof(void *)] = {};

	static bool is_equal(const CallableCustom *p_a, const CallableCustom *p_b);
	static bool is_less(const CallableCustom *p_a, const CallableCustom *p_b);

protected:
	template <typename F>
	CallableCustomMethodPointerBase(const char *p_text, const Object *p_object, F p_function) :
			text(p_text), object(p_object ? p_object->get_instance_id() : 0) {
		// A member pointer's size depends on the compiler and class, so one that doesn't fit stops
		// the build instead of writing past the array.
		static_assert(sizeof(F) <= sizeof(function));
		memcpy(function, &p_function, sizeof(F));
	}

	template <typename R, typename F, typename... P, size_t... I>
	static void call_with(const F &p_function, const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error, std::index_sequence<I...>) {
		constexpr int wanted = int(sizeof...(P));
		// The count must match exactly, as default arguments aren't part of the function's type.
		// Three arguments for two parameters give TOO_MANY_ARGUMENTS with 2 expected, and nothing
		// is called.
		if (p_argcount != wanted) {
			r_call_error.error = p_argcount > wanted ? GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS
													 : GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS;
			r_call_error.expected = wanted;
			return;
		}
		r_call_error.error = GDEXTENSION_CALL_OK;
		// A void function has no result to convert, so r_return_value stays as the caller left it.
		if constexpr (std::is_void_v<R>) {
			p_function(VariantCaster<P>::cast(*p_arguments[I])...);
		} else {
			r_return_value = as_variant(p_function(VariantCaster<P>::cast(*p_arguments[I])...));
		}
	}

public:
	uint32_t hash() const override;
	String get_as_text() const override;
	CompareEqualFunc get_compare_equal_func() const override { return &is_equal; }
	CompareLessFunc get_compare_less_func() const override { return &is_less; }
	ObjectID get_object() const override { return object; }
};

template <typename T, typename M, typename R, typename... P>
class CallableCustomMethodPointer : public CallableCustomMethodPointerBase {
	T *instance;
	M method;

public:
	void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const override {
		// This has to come before the instance is used, since the raw pointer doesn't show that
		// its object is gone.
		if (!is_valid()) {
			r_call_error.error = GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL;
			return;
		}
		// The explicit return type keeps a returned reference a reference, where a deduced one
		// would copy.
		const auto function = [this](auto &&...p_args) -> R {
			return (instance->*method)(std::forward<decltype(p_args)>(p_args)...);
		};
		call_with<R, decltype(function), P...>(
				function, p_arguments, p_argcount, r_return_value, r_call_error, std::index_sequence_for<P...>());
	}
	int get_argument_count(bool &r_is_valid) const override {
		r_is_valid = true;
		return int(sizeof...(P));
	}

	CallableCustomMethodPointer(T *p_instance, const char *p_text, M p_method) :
			CallableCustomMethodPointerBase(p_text, p_instance, p_method), instance(p_instance), method(p_method) {}
};

template <typename T, typename I, typename R, typename... P>
Callable create_custom_callable_function_pointer(I *p_instance, const char *p_text, R (T::*p_method)(P...)) {
	return Callable(new CallableCustomMethodPointer<T, R (T::*)(P...), R, P...>(p_instance, p_text, p_method));
}
template <typename T, typename I, typename R, typename... P>
Callable create_custom_callable_function_pointer(I *p_instance, const char *p_text, R (T::*p_method)(P...) const) {
	return Callable(new CallableCustomMethodPointer<T, R (T::*)(P...) const, R, P...>(p_instance, p_text, p_method));
}

template <typename R, typename... P>
class CallableCustomStaticMethodPointer : public CallableCustomMethodPointerBase {
	R (*function)(P...);

public:
	// There is no object that could go away, so the base gets a null object and id 0.
	bool is_valid() const override { return true; }
	void call(const Variant **p_arguments, int p_argcount, Variant &r_return_value,
			GDExtensionCallError &r_call_error) const override {
		call_with<R, R (*)(P...), P...>(
				function, p_arguments, p_argcount, r_return_value, r_call_error, std::index_sequence_for<P...>());
	}
	int get_argument_count(bool &r_is_valid) const override {
		r_is_valid = true;
		return int(sizeof...(P));
	}

	CallableCustomStaticMethodPointer(const char *p_text, R (*p_function)(P...)) :
			CallableCustomMethodPointerBase(p_text, nullptr, p_function), function(p_function) {}
};

template <typename R, typename... P>
Callable create_custom_callable_static_function_pointer(const char *p_text, R (*p_function)(P...)) {
	return Callable(new CallableCustomStaticMethodPointer<R, P...>(p_text, p_function));
}

} // namespace godot

// An object's method, also one that isn't bound. Nothing is called once the object is freed.
#define callable_mp(m_obj, m_method) ::godot::create_custom_callable_function_pointer(m_obj, #m_method, m_method)
#define callable_mp_static(m_method) ::godot::create_custom_callable_static_function_pointer(#m_method, m_method)
