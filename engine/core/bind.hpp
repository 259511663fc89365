/*
 * Registers methods, properties, signals and constants of a class with ClassDB in short form.
 * property() binds two accessor methods and then adds the property that names them. field() does
 * the same for a plain member, with binds that read or write it through a member pointer stored in
 * the bind. The shorter overloads make the accessor names from the property's name and pass on to
 * the full ones.
 */
#pragma once

#include <godot_cpp/core/class_db.hpp>

#include <string>

namespace godot {

// Stand for the accessors of a property that is nothing but a field.
template <class T, class V>
struct FieldSetter {
	// A pointer to the member, not to a value: it needs an object to be read or written.
	V T::*field;
};
template <class T, class V>
struct FieldGetter {
	V T::*field;
};

template <class T, class V>
MethodBind *create_method_bind(FieldSetter<T, V> p_setter) {
	// The function captures nothing, so the member pointer has to travel inside the bind. It is
	// read back with held() under the very type that hold() was given, and the two must stay the
	// same.
	MethodBind *bind = new MethodBind(
			class_of_method<T>(), &SignatureOf<void, V>::signature,
			[](const MethodBind &bind, Object *object, const Variant **args, Variant &) {
				static_cast<T *>(object)->*bind.held<V T::*>() = VariantCaster<V>::cast(*args[0]);
			},
			METHOD_FLAG_NORMAL);
	bind->hold(p_setter.field);
	return bind;
}

template <class T, class V>
MethodBind *create_method_bind(FieldGetter<T, V> p_getter) {
	// The counterpart of the setter's bind: no arguments, a result of the field's type, and marked
	// const as it only reads.
	MethodBind *bind = new MethodBind(
			class_of_method<T>(), &SignatureOf<V>::signature,
			[](const MethodBind &bind, Object *object, const Variant **, Variant &result) {
				result = as_variant<V>(static_cast<T *>(object)->*bind.held<V T::*>());
			},
			METHOD_FLAG_NORMAL | METHOD_FLAG_CONST);
	bind->hold(p_getter.field);
	return bind;
}

// Binds members that a template declares to the class `T` made of it: a bound method is filed under the class that its
// pointer names.
template <class T>
class Binder {
	template <class V>
	static void add_property(const char *p_name, const char *p_set_name, const char *p_get_name, PropertyHint p_hint,
			const char *p_hint_string) {
		PropertyInfo info = GetTypeInfo<V>::get_class_info();
		info.name = p_name;
		// Without a hint from the caller, the one that comes with the type stays in place.
		if (p_hint != PROPERTY_HINT_NONE) {
			info.hint = p_hint;
			info.hint_string = p_hint_string;
		}
		// Both callers bind the accessors before they come here, since the property refers to them
		// by name.
		ClassDB::add_property(T::get_class_static(), info, p_set_name, p_get_name);
	}

public:
	template <class R, class B, class... A, class... Defaults>
	static void method(const MethodDefinition &p_definition, R (B::*p_method)(A...), const Defaults &...p_defaults) {
		// B is deduced as the class that declares the method, which may be a base of T. The cast
		// makes it a pointer to a member of T, so it is filed there.
		ClassDB::bind_method(p_definition, static_cast<R (T::*)(A...)>(p_method), p_defaults...);
	}
	template <class R, class B, class... A, class... Defaults>
	static void method(
			const MethodDefinition &p_definition, R (B::*p_method)(A...) const, const Defaults &...p_defaults) {
		// Const is part of a method pointer's type, so const methods need an overload of their
		// own.
		ClassDB::bind_method(p_definition, static_cast<R (T::*)(A...) const>(p_method), p_defaults...);
	}

	template <class Set, class R, class B>
	static void property(const char *p_name, const char *p_set_name, Set p_set, const char *p_get_name,
			R (B::*p_get)() const, PropertyHint p_hint = PROPERTY_HINT_NONE, const char *p_hint_string = "") {
		// The setter's only argument gets the name of the property.
		method(D_METHOD(p_set_name, p_name), p_set);
		method(D_METHOD(p_get_name), p_get);
		// The type of the property comes from what the getter returns, not from what the setter
		// takes.
		add_property<PlainType<R>>(p_name, p_set_name, p_get_name, p_hint, p_hint_string);
	}
	// With the usual names of the accessors.
	template <class Set, class R, class B>
	static void property(const char *p_name, Set p_set, R (B::*p_get)() const, PropertyHint p_hint = PROPERTY_HINT_NONE,
			const char *p_hint_string = "") {
		// "stream" gives "set_stream" and "get_stream". The temporary strings live until the whole
		// call is over, so their pointers hold that long.
		property(p_name, (std::string("set_") + p_name).c_str(), p_set, (std::string("get_") + p_name).c_str(), p_get,
				p_hint, p_hint_string);
	}

	// A property that is nothing but a field: its accessors need no functions of their own.
	template <class V, class B>
	static void field(const char *p_name, const char *p_set_name, const char *p_get_name, V B::*p_field,
			PropertyHint p_hint = PROPERTY_HINT_NONE, const char *p_hint_string = "") {
		// The field pointer converts to one of T by itself, which compiles only if B is T or a
		// base of it.
		ClassDB::bind_method(D_METHOD(p_set_name, p_name), FieldSetter<T, V>{ p_field });
		ClassDB::bind_method(D_METHOD(p_get_name), FieldGetter<T, V>{ p_field });
		add_property<V>(p_name, p_set_name, p_get_name, p_hint, p_hint_string);
	}
	template <class V, class B>
	static void field(const char *p_name, V B::*p_field, PropertyHint p_hint = PROPERTY_HINT_NONE,
			const char *p_hint_string = "") {
		field(p_name, (std::string("set_") + p_name).c_str(), (std::string("get_") + p_name).c_str(), p_field, p_hint,
				p_hint_string);
	}

	template <class... Arguments>
	static void signal(const char *p_name, const Arguments &...p_arguments) {
		// With no further arguments the signal is declared without parameters.
		ClassDB::add_signal(T::get_class_static(), MethodInfo(p_name, p_arguments...));
	}

	template <class E>
	static void constant(const char *p_name, E p_value) {
		// The name of the enum is found from the type of the value, so constants should be passed
		// as their enum and not as plain integers.
		ClassDB::bind_integer_constant(
				T::get_class_static(), _gde_constant_get_enum_name(p_value, p_name), p_name, int64_t(p_value));
	}
};

} // namespace godot
