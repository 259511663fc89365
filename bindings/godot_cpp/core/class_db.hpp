/*
 * Lets a C++ class register itself with the engine. register_class and its siblings lead to the
 * add_class template, which fills a table with callbacks that turn the engine's untyped pointers
 * back into T, and hands it to the plain add_class together with a ClassRecord. The class's
 * bind_methods then adds its members through bind_method and the macros at the end. Calls to
 * overridden engine methods come in through call_override, which unpacks the arguments and writes
 * the result.
 */
#pragma once

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/core/method_bind.hpp>
#include <godot_cpp/templates/vector.hpp>

#include <functional>
#include <initializer_list>
#include <type_traits>
#include <vector>

namespace godot {

struct MethodDefinition {
	StringName name;
	std::vector<StringName> args;

	// Not explicit, so bind_method also takes a bare name when the arguments need none.
	MethodDefinition(const char *p_name) : name(p_name) {}
	MethodDefinition(const StringName &p_name, std::initializer_list<const char *> p_args = {}) :
			name(p_name), args(p_args.begin(), p_args.end()) {}
};

// The names are gathered into a list of const char *, so each has to be a C string:
// D_METHOD("move", "by") names one argument.
template <typename... Args>
MethodDefinition D_METHOD(const StringName &p_name, Args... p_args) {
	return MethodDefinition(p_name, { p_args... });
}

// Leaves the value as it is. bind_method is what turns it into a Variant.
#define DEFVAL(m_defval) (m_defval)

// Tells the engine of our classes.
class ClassDB {
public:
	using APIType = ClassDBSingleton::APIType;
	// Repeated here so that they can be written as ClassDB::API_CORE and so on.
	static constexpr APIType API_CORE = ClassDBSingleton::API_CORE;
	static constexpr APIType API_EDITOR = ClassDBSingleton::API_EDITOR;
	static constexpr APIType API_EXTENSION = ClassDBSingleton::API_EXTENSION;
	static constexpr APIType API_EDITOR_EXTENSION = ClassDBSingleton::API_EDITOR_EXTENSION;
	static constexpr APIType API_NONE = ClassDBSingleton::API_NONE;

	template <typename T>
	static void register_class(bool p_virtual = false, bool p_exposed = true, bool p_runtime = false) {
		// A class without the macro would inherit self_type from its parent, and with it the
		// parent's name. The comparison stops the build instead.
		static_assert(std::is_same_v<typename T::self_type, T>, "The class lacks GDCLASS.");
		// The lambda captures nothing, so it becomes the plain function pointer that ClassRecord
		// keeps.
		add_class<T>([]() -> EngineObject * { return new T; }, p_virtual, p_exposed, p_runtime);
	}
	template <typename T>
	static void register_abstract_class() {
		// The null create function is what makes add_class declare the class abstract, so T
		// needn't have a constructor that can be called.
		add_class<T>(nullptr, false, true, false);
	}
	template <typename T>
	static void register_internal_class() {
		// The same as an ordinary class, but p_exposed is false.
		register_class<T>(false, false);
	}

	template <typename M, typename... Defaults>
	static MethodBind *bind_method(const MethodDefinition &p_definition, M p_method, const Defaults &...p_defaults) {
		// The empty name means the class being registered. Defaults fill the arguments from the
		// end: for a method of two, a single default belongs to the second.
		return add_method(StringName(), p_definition, create_method_bind(p_method), { Variant(p_defaults)... });
	}
	template <typename M, typename... Defaults>
	static MethodBind *bind_static_method(const StringName &p_class, const MethodDefinition &p_definition, M p_function,
			const Defaults &...p_defaults) {
		// No object tells the class here, so it is named outright, and the call needn't come from
		// that class's bind_methods.
		return add_method(p_class, p_definition, create_static_method_bind(p_function), { Variant(p_defaults)... });
	}

	// An index other than -1 is for properties that share a setter and getter, which then get it
	// as their first argument.
	static void add_property(const StringName &p_class, const PropertyInfo &p_info, const StringName &p_setter,
			const StringName &p_getter, int p_index = -1);
	static void add_property_group(const StringName &p_class, const String &p_name, const String &p_prefix);
	static void add_property_subgroup(const StringName &p_class, const String &p_name, const String &p_prefix);
	static void add_signal(const StringName &p_class, const MethodInfo &p_signal);
	// An empty p_enum makes it a constant of the class that belongs to no enum.
	static void bind_integer_constant(const StringName &p_class, const StringName &p_enum, const StringName &p_constant,
			int64_t p_value, bool p_is_bitfield = false);
	static void add_virtual_method(const StringName &p_class, const MethodInfo &p_method,
			const Vector<StringName> &p_argument_names = Vector<StringName>());

	static bool is_parent_class(const StringName &p_class, const StringName &p_inherits) {
		return ClassDBSingleton::get_singleton()->is_parent_class(p_class, p_inherits);
	}

	// In the order in which they came, the last first.
	static void unregister_all();

private:
	// ClassRecord is private, and ToldOfClasses keeps a deque of them.
	friend struct ToldOfClasses;

	// What the engine gets back when it wants something of a class and not of an object.
	struct ClassRecord {
		// Both names are bare pointers and not copies, so the text has to last until
		// unregister_all, which reads the name once more.
		const char *name;
		const char *parent;
		// Null for an abstract class.
		EngineObject *(*create)();
		void (*bind_methods)(); // Null when it is the parent's.
		// The engine is given the addresses of entries in here, so it is filled before
		// registration and left alone afterwards.
		EngineOverrides overrides;
	};

	template <typename T>
	static void add_class(EngineObject *(*p_create)(), bool p_virtual, bool p_exposed, bool p_runtime) {
		ClassRecord record = { T::class_text, T::parent_type::class_text, p_create, ClassHooks::bind_methods<T>(), {} };
		// Has to come before the record is handed over, as the engine may ask for overrides once
		// the class is registered.
		T::template find_overrides<T>(record.overrides);
		GDExtensionClassCreationInfo5 info = {};
		info.is_virtual = p_virtual;
		info.is_exposed = p_exposed;
		info.is_runtime = p_runtime;
		// None of these callbacks captures anything, since the engine takes plain function
		// pointers. T is built into each of them instead, and the object comes in as instance.
		info.notification_func = [](void *instance, int32_t what, GDExtensionBool reversed) {
			ClassHooks::notify(object_at<T>(instance), what, reversed);
		};
		// The result tells the engine whether the property was taken care of. On false it goes on
		// looking elsewhere.
		info.set_func = [](void *instance, const void *name, const void *value) -> GDExtensionBool {
			return ClassHooks::set(object_at<T>(instance), *static_cast<const StringName *>(name),
					*static_cast<const Variant *>(value));
		};
		info.get_func = [](void *instance, const void *name, void *r_value) -> GDExtensionBool {
			return ClassHooks::get<T>(
					object_at<T>(instance), *static_cast<const StringName *>(name), *static_cast<Variant *>(r_value));
		};
		// The list ends with this function, but lend copies it, so what the engine gets stays
		// valid until it is given back.
		info.get_property_list_func = [](void *instance, uint32_t *r_count) {
			List<PropertyInfo> properties;
			ClassHooks::list_properties<T>(object_at<T>(instance), &properties);
			return lend(properties, r_count);
		};
		info.validate_property_func = [](void *instance, GDExtensionPropertyInfo *r_property) -> GDExtensionBool {
			return validate(r_property,
					[&](PropertyInfo &property) { ClassHooks::validate<T>(object_at<T>(instance), property); });
		};
		// Without a text of its own the class leaves to_string_func null, and the engine falls
		// back on its usual text.
		if constexpr (ClassHooks::has_text<T>()) {
			info.to_string_func = [](void *instance, GDExtensionBool *r_valid, void *r_text) {
				*static_cast<String *>(r_text) = ClassHooks::text<T>(object_at<T>(instance));
				*r_valid = true;
			};
		}
		add_class(std::move(record), info);
	}
	// Goes through EngineObject because the engine was given the address as that type. A cast
	// straight from void * to T would be wrong wherever EngineObject doesn't lie at the start of
	// T.
	template <typename T>
	static T *object_at(void *p_instance) {
		return static_cast<T *>(static_cast<EngineObject *>(p_instance));
	}
	// The part that doesn't depend on T, so that it isn't compiled again for every class.
	static void add_class(ClassRecord &&p_record, GDExtensionClassCreationInfo5 &p_info);
	// Until the engine gives them back.
	static const GDExtensionPropertyInfo *lend(const List<PropertyInfo> &p_properties, uint32_t *r_count);
	// Takes the pointer that lend returned, or null.
	static void take_back(const GDExtensionPropertyInfo *p_properties);
	static bool validate(GDExtensionPropertyInfo *r_property, const std::function<void(PropertyInfo &)> &p_validate);
	// Without a class it is for the one that is being registered.
	static MethodBind *add_method(const StringName &p_class, const MethodDefinition &p_definition, MethodBind *p_bind,
			std::vector<Variant> p_defaults);
};

// What the engine calls for a method of its own that a class of ours has in another form.
template <auto m_method>
struct OverrideOf;
// The general form is just declared, so anything but a member function that fits one of these two
// forms fails to compile.
template <typename T, typename R, typename... P, R (T::*m_method)(P...)>
struct OverrideOf<m_method> {
	template <size_t... I>
	static void call(T *p_object, const void *const *p_arguments, void *r_returned, std::index_sequence<I...>) {
		// A method without a result leaves r_returned untouched.
		if constexpr (std::is_void_v<R>) {
			(p_object->*m_method)(TakenFrom<PlainType<P>>::take(p_arguments[I])...);
		} else {
			GivenTo<PlainType<R>>::give(
					r_returned, (p_object->*m_method)(TakenFrom<PlainType<P>>::take(p_arguments[I])...));
		}
	}
	// T is the class in the type of m_method, so for an inherited method it may be a base of the
	// object's own class.
	static void call(EngineObject *p_object, const void *const *p_arguments, void *r_returned) {
		call(static_cast<T *>(p_object), p_arguments, r_returned, std::index_sequence_for<P...>());
	}
};
// A const member function has a type of its own, which the form above doesn't match. This one
// writes a result without asking whether there is one.
template <typename T, typename R, typename... P, R (T::*m_method)(P...) const>
struct OverrideOf<m_method> {
	template <size_t... I>
	static void call(const T *p_object, const void *const *p_arguments, void *r_returned, std::index_sequence<I...>) {
		GivenTo<PlainType<R>>::give(
				r_returned, (p_object->*m_method)(TakenFrom<PlainType<P>>::take(p_arguments[I])...));
	}
	static void call(EngineObject *p_object, const void *const *p_arguments, void *r_returned) {
		call(static_cast<const T *>(p_object), p_arguments, r_returned, std::index_sequence_for<P...>());
	}
};
// Gives each method a plain function of one common shape, whatever its parameters, so that all
// overrides can be kept in one table and called alike.
template <auto m_method>
void call_override(EngineObject *p_object, const void *const *p_arguments, void *r_returned) {
	OverrideOf<m_method>::call(p_object, p_arguments, r_returned);
}

} // namespace godot

// The leading :: lets these be used from inside any namespace.
#define GDREGISTER_CLASS(m_class) ::godot::ClassDB::register_class<m_class>()
#define GDREGISTER_VIRTUAL_CLASS(m_class) ::godot::ClassDB::register_class<m_class>(true)
#define GDREGISTER_ABSTRACT_CLASS(m_class) ::godot::ClassDB::register_abstract_class<m_class>()
#define GDREGISTER_INTERNAL_CLASS(m_class) ::godot::ClassDB::register_internal_class<m_class>()

// This and the macros below call get_class_static without naming a class, so they belong in a
// static method of the class that gets the member.
#define ADD_PROPERTY(m_property, m_setter, m_getter)                                                                   \
	::godot::ClassDB::add_property(get_class_static(), m_property, m_setter, m_getter)
#define ADD_PROPERTYI(m_property, m_setter, m_getter, m_index)                                                         \
	::godot::ClassDB::add_property(get_class_static(), m_property, m_setter, m_getter, m_index)
#define ADD_GROUP(m_name, m_prefix) ::godot::ClassDB::add_property_group(get_class_static(), m_name, m_prefix)
#define ADD_SUBGROUP(m_name, m_prefix) ::godot::ClassDB::add_property_subgroup(get_class_static(), m_name, m_prefix)
#define ADD_SIGNAL(m_signal) ::godot::ClassDB::add_signal(get_class_static(), m_signal)

// The constant is registered under its name as written in the code, and the empty string says that
// it has no enum.
#define BIND_CONSTANT(m_constant)                                                                                      \
	::godot::ClassDB::bind_integer_constant(get_class_static(), "", #m_constant, m_constant)
// The enum's name is worked out from the constant, so just the constant has to be given.
#define BIND_ENUM_CONSTANT(m_constant)                                                                                 \
	::godot::ClassDB::bind_integer_constant(get_class_static(),                                                        \
			::godot::_gde_constant_get_enum_name(m_constant, #m_constant), #m_constant, m_constant)
// As above, but the final true marks the values as flags that can be combined.
#define BIND_BITFIELD_FLAG(m_constant)                                                                                 \
	::godot::ClassDB::bind_integer_constant(get_class_static(),                                                        \
			::godot::_gde_constant_get_bitfield_name(m_constant, #m_constant), #m_constant, m_constant, true)
