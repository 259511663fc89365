/*
 * Wraps C++ functions of any signature in one plain class that the engine can call.
 * create_method_bind and create_static_method_bind deduce the types and hand them to Invoke, whose
 * bind stores the function's bytes, a constant table from SignatureOf and two small functions. At
 * a call, one of these two restores the function from its bytes, converts the arguments, invokes
 * it and converts the result. One takes Variants, the other raw pointers to values. No type is
 * kept beside the bytes, so the three parts must come from the same Invoke.
 */
#pragma once

#include <godot_cpp/core/binder_common.hpp>
#include <godot_cpp/core/object.hpp>

#include <cstring>
#include <utility>
#include <vector>

namespace godot {

// A C++ function that the engine can call, by values or as it calls its own. What depends on the function's type is a
// table and two small functions; classes share them, since a member of any class is held as a member of Object.
class MethodBind {
	friend class ClassDB;

public:
	// SignatureOf checks this while compiling, so a longer parameter list stops the build.
	static constexpr int MOST_ARGUMENTS = 16;

	// info is a function and not a finished PropertyInfo, because a constant table cannot hold
	// names that are made at run time. suits is null for types that are not objects.
	struct Type {
		Variant::Type type;
		PropertyInfo (*info)();
		// For objects: whether it is of the class that is wanted.
		bool (*suits)(Object *p_object);
	};
	// arguments has one empty entry after the last, which argument_count leaves out.
	struct Signature {
		int argument_count;
		const Type *arguments;
		PropertyInfo (*returns)(); // Null for functions that return nothing.
	};
	using Function = unsigned char[2 * sizeof(void *)];
	using Call = void (*)(
			const Function &p_function, Object *p_object, const Variant *const *p_args, Variant &r_return);
	using PtrCall = void (*)(const Function &p_function, Object *p_object, const void *const *p_args, void *r_return);

	// The signature is kept by reference and must outlive the bind; SignatureOf's static one does.
	template <typename F>
	MethodBind(const Signature &p_signature, Call p_call, PtrCall p_ptrcall, uint32_t p_flags, F p_function) :
			signature(p_signature), call(p_call), ptrcall(p_ptrcall), flags(p_flags) {
		// A pointer to a member function can be larger than a plain pointer, which is why Function
		// has room for two. Anything larger is refused here and not cut off.
		static_assert(sizeof(F) <= sizeof(function));
		memcpy(function, &p_function, sizeof(F));
	}

private:
	alignas(void *) Function function = {};
	const Signature &signature;
	Call call;
	PtrCall ptrcall;
	uint32_t flags;
	std::vector<Variant> defaults;

	bool takes(int p_argument, const Variant &p_value) const;
	void call_checked(Object *p_object, const Variant *const *p_args, int64_t p_count, Variant &r_return,
			GDExtensionCallError &r_error) const;
};

// F must be exactly the type that the constructor stored, as nothing here can check it. Copying
// the bytes avoids reading them through a pointer of another type.
template <typename F>
F held_function(const MethodBind::Function &p_function) {
	F function;
	memcpy(&function, p_function, sizeof(F));
	return function;
}

// A null pointer here and functions in the specialization below: both fit the suits field of the
// table. A Ref is checked as the pointer it holds.
template <typename T>
struct ClassOf {
	static constexpr bool (*suits)(Object *) = nullptr;
};
template <typename T>
struct ClassOf<T *> {
	static bool suits(Object *p_object) { return Object::cast_to<std::remove_cv_t<T>>(p_object); }
};
template <typename T>
struct ClassOf<Ref<T>> : ClassOf<T *> {};

template <typename R, typename... P>
struct SignatureOf {
	static_assert(sizeof...(P) <= MethodBind::MOST_ARGUMENTS);
	// The empty entry at the end keeps the array valid for functions without parameters, since C++
	// has no arrays of length zero.
	static constexpr MethodBind::Type arguments[sizeof...(P) + 1] = {
		{ Variant::Type(GetTypeInfo<PlainType<P>>::VARIANT_TYPE), &GetTypeInfo<PlainType<P>>::get_class_info,
				ClassOf<PlainType<P>>::suits }...,
		{}
	};
	// Evaluated while compiling: it picks the function that describes R and does not call it.
	static constexpr PropertyInfo (*returns())() {
		if constexpr (std::is_void_v<R>) {
			return nullptr;
		} else {
			return &GetTypeInfo<PlainType<R>>::get_class_info;
		}
	}
	static constexpr MethodBind::Signature signature = { sizeof...(P), arguments, returns() };
};

// An argument as the engine hands it to its own functions, and what is returned to it.
template <typename T>
T taken_from(const void *p_argument) {
	// Numbers and enums lie in the slot in their widest form. Reading a narrow T straight from it
	// would take only some of the bytes, and for a float the wrong ones.
	if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
		return T(*static_cast<const WidestOf<T> *>(p_argument));
	} else if constexpr (std::is_pointer_v<T>) {
		// A script's null comes without a pointer to it.
		return p_argument ? Object::cast_to<std::remove_cv_t<std::remove_pointer_t<T>>>(static_cast<Object *>(
									wrapper_of(*static_cast<const GDExtensionObjectPtr *>(p_argument))))
						  : nullptr;
	} else {
		return *static_cast<const T *>(p_argument);
	}
}
// Structs, because function templates cannot be specialized for a whole family such as Ref<T>.
template <typename T>
struct TakenFrom {
	static T take(const void *p_argument) { return taken_from<T>(p_argument); }
};
template <typename T>
struct TakenFrom<Ref<T>> {
	// The slot holds an object pointer, so it is read as T * and the Ref is made from that.
	static Ref<T> take(const void *p_argument) { return taken_from<T *>(p_argument); }
};
// A BitField is a class and would otherwise be read as its own type; the slot holds an int64_t.
template <typename T>
struct TakenFrom<BitField<T>> {
	static BitField<T> take(const void *p_argument) { return *static_cast<const int64_t *>(p_argument); }
};

// The opposite of TakenFrom. Values of class type are assigned, not constructed, so r_return must
// already hold a live T.
template <typename T>
struct GivenTo {
	static void give(void *r_return, const T &p_value) {
		if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
			*static_cast<WidestOf<T> *>(r_return) = WidestOf<T>(p_value);
		} else if constexpr (std::is_pointer_v<T>) {
			*static_cast<GDExtensionObjectPtr *>(r_return) = engine_pointer(p_value);
		} else {
			*static_cast<T *>(r_return) = p_value;
		}
	}
};
template <typename T>
struct GivenTo<Ref<T>> {
	static void give(void *r_return, const Ref<T> &p_value) {
		// The target is a counted reference of the engine's, so the engine sets it and keeps the
		// count right; a plain write of the pointer would skip that.
		engine.ref_set_object(r_return, engine_pointer(p_value.ptr()));
	}
};
template <typename T>
struct GivenTo<BitField<T>> {
	static void give(void *r_return, BitField<T> p_value) { *static_cast<int64_t *>(r_return) = int64_t(p_value); }
};

// R is the result, F the exact type of the stored pointer and P the parameters as declared.
template <typename R, typename F, typename... P>
struct Invoke {
	template <typename... Args>
	static R invoke(const MethodBind::Function &p_function, Object *p_object, Args &&...p_args) {
		// Static functions take the second branch, where p_object is not used.
		if constexpr (std::is_member_function_pointer_v<F>) {
			return (p_object->*held_function<F>(p_function))(std::forward<Args>(p_args)...);
		} else {
			return held_function<F>(p_function)(std::forward<Args>(p_args)...);
		}
	}
	template <size_t... I>
	static void call(const MethodBind::Function &p_function, Object *p_object, const Variant *const *p_args,
			Variant &r_return, std::index_sequence<I...>) {
		if constexpr (std::is_void_v<R>) {
			invoke(p_function, p_object, VariantCaster<PlainType<P>>::cast(*p_args[I])...);
		} else {
			r_return = as_variant<PlainType<R>>(
					invoke(p_function, p_object, VariantCaster<PlainType<P>>::cast(*p_args[I])...));
		}
	}
	template <size_t... I>
	static void ptrcall(const MethodBind::Function &p_function, Object *p_object, const void *const *p_args,
			void *r_return, std::index_sequence<I...>) {
		if constexpr (std::is_void_v<R>) {
			invoke(p_function, p_object, TakenFrom<PlainType<P>>::take(p_args[I])...);
		} else {
			GivenTo<PlainType<R>>::give(
					r_return, invoke(p_function, p_object, TakenFrom<PlainType<P>>::take(p_args[I])...));
		}
	}

	// The lambdas capture nothing, so they convert to plain function pointers; all they need to
	// know is in the types. The result comes from new and belongs to the caller.
	static MethodBind *bind(F p_function, uint32_t p_flags) {
		using Each = std::index_sequence_for<P...>;
		return new MethodBind(
				SignatureOf<R, P...>::signature,
				[](const MethodBind::Function &function, Object *object, const Variant *const *args, Variant &result) {
					call(function, object, args, result, Each());
				},
				[](const MethodBind::Function &function, Object *object, const void *const *args, void *result) {
					ptrcall(function, object, args, result, Each());
				},
				p_flags, p_function);
	}
};

// Casting the method to a member of Object lets classes share one Invoke for equal signatures. The
// call is valid only on an object that really is a T, which the caller has to ensure.
template <typename T, typename R, typename... P>
MethodBind *create_method_bind(R (T::*p_method)(P...)) {
	using Method = R (Object::*)(P...);
	return Invoke<R, Method, P...>::bind(static_cast<Method>(p_method), METHOD_FLAG_NORMAL);
}
// Const is part of a method's type, so it needs its own overload; this is also where
// METHOD_FLAG_CONST comes from.
template <typename T, typename R, typename... P>
MethodBind *create_method_bind(R (T::*p_method)(P...) const) {
	using Method = R (Object::*)(P...) const;
	return Invoke<R, Method, P...>::bind(static_cast<Method>(p_method), METHOD_FLAG_NORMAL | METHOD_FLAG_CONST);
}
template <typename R, typename... P>
MethodBind *create_static_method_bind(R (*p_function)(P...)) {
	return Invoke<R, R (*)(P...), P...>::bind(p_function, METHOD_FLAG_NORMAL | METHOD_FLAG_STATIC);
}

} // namespace godot
