/*
 * Carries typed C++ calls over to engine functions that take nothing but untyped pointers. Each
 * argument is wrapped in a Sent, which gives the address of its form for the engine, and a
 * Received gives the place where the result is written. call_with joins the two: it gathers the
 * addresses, runs the call and then takes the result out as the C++ type. The call_* templates
 * differ only in which kind of engine function they hand those pointers to, save call_with_any,
 * which goes by Variants instead.
 */
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/core/bit_field.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <type_traits>
#include <utility>

// How values go to the engine and come back: numbers in their widest form, an object as the pointer that the engine has
// of it, anything else as it lies in memory.
namespace godot {

// An enum is neither bool nor floating point, so it falls through to int64_t: a float travels as a
// double, a uint8_t or an enum as eight bytes.
template <typename T>
using WidestOf = std::conditional_t<std::is_same_v<T, bool>, GDExtensionBool,
		std::conditional_t<std::is_floating_point_v<T>, double, int64_t>>;

// The general form keeps only the address, so the value has to outlive the call. The forms below
// hold a converted copy and point at that.
template <typename T, typename = void>
class Sent {
	const void *place;

public:
	explicit Sent(const T &p_value) : place(&p_value) {}
	const void *ptr() const { return place; }
};
template <typename T>
class Sent<T, std::enable_if_t<std::is_arithmetic_v<T> || std::is_enum_v<T>>> {
	WidestOf<T> value;

public:
	explicit Sent(T p_value) : value(WidestOf<T>(p_value)) {}
	const void *ptr() const { return &value; }
};
template <typename T>
class Sent<BitField<T>> {
	int64_t value;

public:
	explicit Sent(BitField<T> p_value) : value(int64_t(p_value)) {}
	const void *ptr() const { return &value; }
};
template <typename T>
class Sent<T *> {
	GDExtensionObjectPtr object;

public:
	explicit Sent(const T *p_object) : object(engine_pointer(p_object)) {}
	const void *ptr() const { return &object; }
};
// A reference goes as the bare object pointer. Nothing here adds to the count, so the caller's Ref
// has to keep the object alive during the call.
template <typename T>
class Sent<Ref<T>> : public Sent<T *> {
public:
	explicit Sent(const Ref<T> &p_object) : Sent<T *>(p_object.ptr()) {}
};

// The value is a finished, default-made T before the engine writes to it, so T needs a default
// constructor.
template <typename T, typename = void>
class Received {
	T value;

public:
	void *ptr() { return &value; }
	T take() { return std::move(value); }
};
// Lets call_with treat void like any other type: the engine gets a null place, and returning the
// result of a void take() is valid.
template <typename T>
class Received<T, std::enable_if_t<std::is_void_v<T>>> {
public:
	void *ptr() { return nullptr; }
	void take() {}
};
template <typename T>
class Received<T, std::enable_if_t<std::is_arithmetic_v<T> || std::is_enum_v<T>>> {
	WidestOf<T> value = {};

public:
	void *ptr() { return &value; }
	T take() { return T(value); }
};
template <typename T>
class Received<BitField<T>> {
	int64_t value = 0;

public:
	void *ptr() { return &value; }
	BitField<T> take() { return BitField<T>(value); }
};
// The engine writes its own pointer here, and only take() turns it into our wrapper. The cast
// checks nothing, so T has to fit what the method returns.
template <typename T>
class Received<T *> {
	GDExtensionObjectPtr object = nullptr;

public:
	void *ptr() { return &object; }
	T *take() { return reinterpret_cast<T *>(wrapper_of(object)); }
};
// It was counted for whoever receives it.
template <typename T>
class Received<Ref<T>> {
	GDExtensionObjectPtr object = nullptr;

public:
	void *ptr() { return &object; }
	Ref<T> take() { return Ref<T>::counted_already(reinterpret_cast<T *>(wrapper_of(object))); }
};
// Starts from untyped() instead of the default constructor; otherwise as the general form.
template <typename T>
class Received<TypedArray<T>> {
	TypedArray<T> value = TypedArray<T>::untyped();

public:
	void *ptr() { return &value; }
	TypedArray<T> take() { return std::move(value); }
};
template <typename K, typename V>
class Received<TypedDictionary<K, V>> {
	TypedDictionary<K, V> value = TypedDictionary<K, V>::untyped();

public:
	void *ptr() { return &value; }
	TypedDictionary<K, V> take() { return std::move(value); }
};

template <typename R, typename Call, typename... Arguments>
R call_with(const Call &p_call, const Arguments &...p_sent) {
	// The null at the end keeps the array from having no elements when there are no arguments. Two
	// arguments give { a, b, nullptr }. It isn't counted: callers that need a count pass
	// sizeof...(Args) themselves.
	const void *arguments[] = { p_sent.ptr()..., nullptr };
	Received<R> received;
	p_call(arguments, received.ptr());
	return received.take();
}

// A method of one of the engine's classes. The number is that of its signature.
class EngineMethod {
	GDExtensionMethodBindPtr bind;

public:
	EngineMethod(const char *p_class, const char *p_name, int64_t p_hash);
	void call(const void *p_object, const void **p_arguments, void *r_returned) const {
		engine.object_method_bind_ptrcall(bind, engine_pointer(p_object), p_arguments, r_returned);
	}
	// By values, as scripts do: for methods that take any number of them. What goes wrong is told.
	Variant call(const void *p_object, const Variant **p_arguments, int p_count) const;
};

template <typename R, typename... Args>
R call_engine(const EngineMethod &p_method, const void *p_object, const Args &...p_args) {
	return call_with<R>([&](const void **arguments, void *returned) { p_method.call(p_object, arguments, returned); },
			Sent<Args>(p_args)...);
}
// The arguments become Variants that live in `args` until the call is over. The answer is a
// Variant too: dropped for void, and brought to an enum by way of int64_t.
template <typename R, typename... Args>
R call_with_any(const EngineMethod &p_method, const void *p_object, const Args &...p_args) {
	VariantArguments<Args...> args(p_args...);
	if constexpr (std::is_void_v<R>) {
		p_method.call(p_object, args.ptr(), args.count());
	} else if constexpr (std::is_enum_v<R>) {
		return R(int64_t(p_method.call(p_object, args.ptr(), args.count())));
	} else {
		return R(p_method.call(p_object, args.ptr(), args.count()));
	}
}

// A method of a value.
class ValueMethod {
	GDExtensionPtrBuiltInMethod function;

public:
	ValueMethod(GDExtensionVariantType p_type, const char *p_name, int64_t p_hash);
	void call(const void *p_value, const void **p_arguments, void *r_returned, int p_count) const {
		// The engine's signature has no const here, so it is cast away even for methods that only
		// read.
		function(const_cast<void *>(p_value), p_arguments, r_returned, p_count);
	}
};

template <typename R, typename... Args>
R call_value(const ValueMethod &p_method, const void *p_value, const Args &...p_args) {
	return call_with<R>([&](const void **arguments,
								void *returned) { p_method.call(p_value, arguments, returned, int(sizeof...(Args))); },
			Sent<Args>(p_args)...);
}

// A function that scripts call without an object.
class UtilityFunction {
	GDExtensionPtrUtilityFunction function;

public:
	UtilityFunction(const char *p_name, int64_t p_hash);
	void call(const void **p_arguments, void *r_returned, int p_count) const {
		function(r_returned, p_arguments, p_count);
	}
};

template <typename R, typename... Args>
R call_utility(const UtilityFunction &p_function, const Args &...p_args) {
	return call_with<R>(
			[&](const void **arguments, void *returned) { p_function.call(arguments, returned, int(sizeof...(Args))); },
			Sent<Args>(p_args)...);
}

} // namespace godot

#include <godot_cpp/variant/value_templates.hpp>
