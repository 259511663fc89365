/*
 * Turns C++ functions of any type into MethodBind objects that are called alike. A create function
 * deduces the types, picks the constant signature for them, and stores the function pointer as raw
 * bytes beside a small lambda that knows its type. On a call, MethodBind prepares the arguments
 * and runs that lambda, which restores the pointer, casts each Variant to its parameter's type and
 * puts the result back into a Variant.
 */
#pragma once

#include <gdextension_interface.h>

#include <godot_cpp/core/binder_common.hpp>

#include <cstring>
#include <utility>
#include <vector>

namespace godot {

// A C++ function that can be called with Variants. What depends on the function's type is a table and one small
// function; classes share them, since a member of any class is held as a member of Object.
class MethodBind {
	friend class ClassDB;

public:
	// Also the size of the argument array in callp(); the constructor crashes on a signature that
	// is longer.
	static constexpr int MOST_ARGUMENTS = 16;

	// What one argument must be, as fits() checks it.
	struct Type {
		Variant::Type type;
		// For objects: the class that is wanted, as ClassTag counts them.
		int depth;
		// Zero for anything but objects, which makes fits() skip the test of the class.
		uint64_t class_id;
		// A function, not a finished PropertyInfo, so that the whole table can be a compile-time
		// constant.
		PropertyInfo (*info)();
	};
	struct Signature {
		int argument_count;
		const Type *arguments;
		PropertyInfo (*returns)(); // Null for functions that return nothing.
	};
	using Invoke = void (*)(const MethodBind &p_bind, Object *p_object, const Variant **p_args, Variant &r_return);
	using InvokeVararg = void (*)(const MethodBind &p_bind, Object *p_object, const Variant **p_args,
			GDExtensionInt p_argcount, GDExtensionCallError &r_error, Variant &r_return);

	// The function, whatever its type is: a member of Object or a plain one.
	template <typename F>
	void hold(F p_function) {
		// A pointer to a member can be wider than a plain one: 16 bytes on common 64-bit
		// platforms, which just fills the buffer.
		static_assert(sizeof(F) <= sizeof(function));
		memcpy(function, &p_function, sizeof(F));
	}
	// F must be the very type that hold() was given. The bytes carry no record of it, so the
	// lambda made together with the bind is what keeps the two in step.
	template <typename F>
	F held() const {
		F held;
		memcpy(&held, function, sizeof(F));
		return held;
	}

	StringName get_name() const { return name; }
	StringName get_instance_class() const { return instance_class; }
	int get_argument_count() const { return signature->argument_count; }
	int get_default_argument_count() const { return int(defaults.size()); }
	bool is_static() const { return flags & METHOD_FLAG_STATIC; }
	bool is_vararg() const { return invoke_vararg != nullptr; }
	MethodInfo get_info() const;

	// Whether the arguments suit; r_args are they and the defaults of those that are missing.
	static bool check(const Signature &p_signature, const std::vector<Variant> &p_defaults, const Variant **p_args,
			int p_argcount, const Variant **r_args, GDExtensionCallError &r_error);
	static MethodInfo describe(const Signature &p_signature, const std::vector<StringName> &p_names,
			const std::vector<Variant> &p_defaults);

	Variant call(GDExtensionClassInstancePtr p_instance, const GDExtensionConstVariantPtr *p_args,
			GDExtensionInt p_argument_count, GDExtensionCallError &r_error) const;
	Variant callp(
			Object *p_object, const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error) const;

	MethodBind(const StringName &p_class, const Signature *p_signature, Invoke p_invoke, uint32_t p_flags);
	MethodBind(const StringName &p_class, const Signature *p_signature, InvokeVararg p_invoke);

private:
	alignas(void *) unsigned char function[2 * sizeof(void *)] = {};
	// The constructors leave the name, the argument names, the defaults and told empty; ClassDB,
	// as a friend, can fill them in.
	StringName name;
	StringName instance_class;
	// Not owned: it points to a static table of SignatureOf, which outlives each bind.
	const Signature *signature;
	// Just one of these two is set, by the constructor used, and callp() chooses its path by it.
	Invoke invoke = nullptr;
	InvokeVararg invoke_vararg = nullptr;
	uint32_t flags;
	std::vector<StringName> argument_names;
	std::vector<Variant> defaults;
	// What a vararg method tells of itself; it has no signature to read it from.
	MethodInfo told;

	static bool fits(const Type &p_type, const Variant &p_value);
};

template <typename T>
constexpr MethodBind::Type type_of_argument() {
	using Plain = PlainType<T>;
	// Only pointers to classes carry a depth and an id; other types leave both at zero.
	if constexpr (std::is_pointer_v<Plain>) {
		using Class = std::remove_cv_t<std::remove_pointer_t<Plain>>;
		return { GetTypeInfo<Class *>::VARIANT_TYPE, ClassHooks::depth_of<Class>(), ClassHooks::id_of<Class>(),
			&GetTypeInfo<Class *>::get_class_info };
	} else {
		return { GetTypeInfo<Plain>::VARIANT_TYPE, 0, 0, &GetTypeInfo<Plain>::get_class_info };
	}
}
template <typename T>
struct ClassOfRef {
	static constexpr MethodBind::Type type = type_of_argument<T>();
};
// A Ref is not a pointer type, so without this case its class would be lost and any object would
// pass for it.
template <typename T>
struct ClassOfRef<Ref<T>> {
	static constexpr MethodBind::Type type = { Variant::OBJECT, ClassHooks::depth_of<T>(), ClassHooks::id_of<T>(),
		&GetTypeInfo<Ref<T>>::get_class_info };
};

template <typename R, typename... P>
struct SignatureOf {
	// The empty entry at the end keeps the array from having no elements when there are no
	// parameters. argument_count leaves it out.
	static constexpr MethodBind::Type arguments[sizeof...(P) + 1] = { ClassOfRef<PlainType<P>>::type..., {} };
	static constexpr PropertyInfo (*returns())() {
		if constexpr (std::is_void_v<R>) {
			return nullptr;
		} else {
			return type_of_argument<R>().info;
		}
	}
	static constexpr MethodBind::Signature signature = { sizeof...(P), arguments, returns() };
};

// A void call can't be assigned, so it only runs and r_return stays as it was.
template <typename R, typename Call>
void return_from(Variant &r_return, const Call &p_call) {
	if constexpr (std::is_void_v<R>) {
		p_call();
	} else {
		r_return = as_variant<PlainType<R>>(p_call());
	}
}

// The indices unfold along with the parameter types: for two parameters the method gets p_args[0]
// and p_args[1], each cast to its own type. Nothing is counted here, so p_args must already hold
// an entry for each parameter, as check() provides.
template <typename Method, typename R, typename... P, size_t... I>
void invoke_method(const MethodBind &p_bind, Object *p_object, const Variant **p_args, Variant &r_return,
		std::index_sequence<I...>) {
	const Method method = p_bind.held<Method>();
	return_from<R>(
			r_return, [&]() -> R { return (p_object->*method)(VariantCaster<PlainType<P>>::cast(*p_args[I])...); });
}

template <typename R, typename... P, size_t... I>
void invoke_function(const MethodBind &p_bind, const Variant **p_args, Variant &r_return, std::index_sequence<I...>) {
	const auto function = p_bind.held<R (*)(P...)>();
	return_from<R>(r_return, [&]() -> R { return function(VariantCaster<PlainType<P>>::cast(*p_args[I])...); });
}

// The lambda captures nothing, since only then does it convert to the plain function pointer
// Invoke; the method itself travels in the bind's bytes. The bind is allocated here and belongs to
// the caller.
template <typename Method, typename R, typename... P>
MethodBind *make_method_bind(const StringName &p_class, Method p_method, uint32_t p_flags) {
	MethodBind *bind = new MethodBind(
			p_class, &SignatureOf<R, P...>::signature,
			[](const MethodBind &bind, Object *object, const Variant **args, Variant &result) {
				invoke_method<Method, R, P...>(bind, object, args, result, std::index_sequence_for<P...>());
			},
			p_flags);
	bind->hold(p_method);
	return bind;
}

// A base that isn't a class of the database lends its methods to the class that binds them.
template <typename T>
constexpr const char *class_of_method() {
	return std::is_same_v<typename T::self_type, T> ? T::class_text : "";
}

// Casting to a member of Object lets classes with equal signatures share one lambda. The call is
// valid only on an object that really is a T, and callp() checks the instance for null alone.
template <typename T, typename R, typename... P>
MethodBind *create_method_bind(R (T::*p_method)(P...)) {
	using Method = R (Object::*)(P...);
	return make_method_bind<Method, R, P...>(class_of_method<T>(), static_cast<Method>(p_method), METHOD_FLAG_NORMAL);
}

template <typename T, typename R, typename... P>
MethodBind *create_method_bind(R (T::*p_method)(P...) const) {
	using Method = R (Object::*)(P...) const;
	return make_method_bind<Method, R, P...>(
			class_of_method<T>(), static_cast<Method>(p_method), METHOD_FLAG_NORMAL | METHOD_FLAG_CONST);
}

// The class has to be named by the caller, since a plain function's type doesn't tell it. The
// object passed to the lambda is ignored, and callp() allows it to be null.
template <typename R, typename... P>
MethodBind *create_static_method_bind(const StringName &p_class, R (*p_function)(P...)) {
	MethodBind *bind = new MethodBind(
			p_class, &SignatureOf<R, P...>::signature,
			[](const MethodBind &bind, Object *, const Variant **args, Variant &result) {
				invoke_function<R, P...>(bind, args, result, std::index_sequence_for<P...>());
			},
			METHOD_FLAG_NORMAL | METHOD_FLAG_STATIC);
	bind->hold(p_function);
	return bind;
}

// The signature is made from the return type alone, so it counts no arguments. The method receives
// the caller's array and count as they are and reports a bad call through the error itself.
template <typename T, typename R>
MethodBind *create_vararg_method_bind(R (T::*p_method)(const Variant **, GDExtensionInt, GDExtensionCallError &)) {
	using Method = R (Object::*)(const Variant **, GDExtensionInt, GDExtensionCallError &);
	MethodBind *bind = new MethodBind(class_of_method<T>(), &SignatureOf<R>::signature,
			[](const MethodBind &bind, Object *object, const Variant **args, GDExtensionInt argcount,
					GDExtensionCallError &error, Variant &result) {
				const Method method = bind.held<Method>();
				return_from<R>(result, [&]() -> R { return (object->*method)(args, argcount, error); });
			});
	bind->hold(static_cast<Method>(p_method));
	return bind;
}

} // namespace godot
