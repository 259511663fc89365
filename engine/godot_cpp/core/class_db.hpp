/*
 * Turns classes and methods known to the compiler into calls that need no templates.
 * register_class and its relatives pack a class into a Definition of plain pointers and pass it to
 * one shared add_class; bind_method and its relatives wrap the function in a MethodBind and pass
 * it to a shared add_method. The ADD_ macros are for use inside a class's static _bind_methods,
 * where class_text and get_class_static name the class. Registration runs that function, so the
 * members are on file when it returns.
 */
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/method_bind.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/vector.hpp>

#include <initializer_list>
#include <type_traits>
#include <vector>

namespace godot {

// Thousands of lines build these: what can be is left to one place, so that each line compiles to few calls.
struct MethodDefinition {
	StringName name;
	std::vector<StringName> args;

	MethodDefinition(const StringName &p_name);
	MethodDefinition(const char *p_name);
	MethodDefinition(const StringName &p_name, std::initializer_list<const char *> p_args);
	MethodDefinition(const MethodDefinition &p_other);
	~MethodDefinition();
};

inline MethodDefinition D_METHOD(const char *p_name) {
	return MethodDefinition(p_name);
}
// The names after the first are the arguments', in order. The braces need each to convert to const
// char *, so string literals are what fits.
template <typename... Args>
MethodDefinition D_METHOD(const StringName &p_name, Args... p_args) {
	return MethodDefinition(p_name, { p_args... });
}

#define DEFVAL(m_defval) (m_defval)

// What the engine and its extensions tell of their classes.
class ClassDB {
public:
	// API_CORE is what applies until set_api is called.
	enum APIType {
		API_CORE,
		API_EDITOR,
		API_EXTENSION,
		API_EDITOR_EXTENSION,
		API_NONE,
	};

	template <typename T>
	static void register_class(bool p_virtual = false, bool p_exposed = true, bool p_runtime = false) {
		// A class without GDCLASS inherits its parent's self_type, which then differs from T; it
		// would otherwise be registered under the parent's name.
		static_assert(std::is_same_v<typename T::self_type, T>, "The class lacks GDCLASS.");
		static_assert(!std::is_abstract_v<T>, "This one can only be registered as abstract.");
		// No captures, so it converts to the plain pointer kept as ClassRecord::create.
		// _post_initialize runs once T's constructor is done.
		add_class<T>([]() -> Object * { return _post_initialize(new T); }, p_virtual, p_exposed, p_runtime);
	}
	template <typename T>
	static void register_abstract_class() {
		// With no create function the class is known, but instantiate refuses it.
		add_class<T>(nullptr, false, true, false);
	}
	template <typename T>
	static void register_internal_class() {
		// An ordinary class except that exposed is false.
		register_class<T>(false, false);
	}

	template <typename M, typename... VarArgs>
	static MethodBind *bind_method(const MethodDefinition &p_method_name, M p_method, const VarArgs &...p_args) {
		return add_method(p_method_name, create_method_bind(p_method), { Variant(p_args)... });
	}
	// Chosen over the one above when there are no defaults, which spares the call site a list of
	// Variants.
	template <typename M>
	static MethodBind *bind_method(const MethodDefinition &p_method_name, M p_method) {
		return add_method(p_method_name, create_method_bind(p_method));
	}
	template <typename M, typename... VarArgs>
	static MethodBind *bind_static_method(
			const StringName &p_class, const MethodDefinition &p_method_name, M p_method, const VarArgs &...p_args) {
		// A pointer to a static function names no class, so the caller has to.
		return add_method(p_method_name, create_static_method_bind(p_class, p_method), { Variant(p_args)... });
	}
	template <typename M>
	static MethodBind *bind_vararg_method(uint32_t p_flags, StringName p_name, M p_method,
			const MethodInfo &p_info = MethodInfo(),
			const std::vector<Variant> &p_default_args = std::vector<Variant>(), bool p_return_nil_is_variant = true) {
		return add_vararg_method(
				p_flags, p_name, create_vararg_method_bind(p_method), p_info, p_default_args, p_return_nil_is_variant);
	}

	// The accessors are looked up by name at once, so bind both methods first. A p_index of 0 or
	// more asks for accessors that take an index, -1 for ones that don't.
	static void add_property(const StringName &p_class, const PropertyInfo &p_info, const StringName &p_setter,
			const StringName &p_getter, int p_index = -1);
	// For ADD_PROPERTY: literals become StringNames in one place rather than at each line.
	static void add_property(const char *p_class, const PropertyInfo &p_info, const char *p_setter,
			const char *p_getter, int p_index = -1);
	static void add_property_group(const StringName &p_class, const String &p_name, const String &p_prefix);
	static void add_property_subgroup(const StringName &p_class, const String &p_name, const String &p_prefix);
	static void add_signal(const StringName &p_class, const MethodInfo &p_signal);
	static void bind_integer_constant(const StringName &p_class, const StringName &p_enum, const StringName &p_constant,
			int64_t p_value, bool p_is_bitfield = false);
	static void add_virtual_method(const StringName &p_class, const MethodInfo &p_method,
			const Vector<StringName> &p_arg_names = Vector<StringName>());
	// The class that binds it may be an ancestor.
	static MethodBind *get_method(const StringName &p_class, const StringName &p_method);

	// For the engine. Null for a name it doesn't know.
	static const ClassRecord *find(const StringName &p_class);
	// The nearest class that is registered.
	static const ClassRecord *find(const ClassTag &p_class);
	// Like find, but an unknown name is reported as an error.
	static const ClassRecord *find_told(const StringName &p_class);
	static Object *instantiate(const StringName &p_class);
	static bool is_parent_class(const StringName &p_class, const StringName &p_inherits);
	// In the order of registration.
	static std::vector<const ClassRecord *> get_classes();
	// What the property holds in an object just made; r_valid is false where there is no telling.
	static Variant get_property_default_value(
			const StringName &p_class, const StringName &p_property, bool *r_valid = nullptr);
	// Notes a class that overrides a virtual of the engine's, such as Node::_process.
	static void mark_override(const ClassTag &p_class, const char *p_virtual);

	static void start();
	static void end();
	// Needed when the defaults may have changed, since each class's are kept once read.
	static void forget_default_values();
	// Who tells of classes from now on.
	static void set_api(APIType p_api);

private:
	// The tags outlive the call, as class_tag has static storage; ClassRecord keeps the pointer to
	// its own.
	struct Definition {
		const ClassTag *tag;
		// Null for the root.
		const ClassTag *parent;
		// Null for an abstract class.
		Object *(*create)();
		void (*bind_methods)(); // Null when it is the parent's.
		void (*find_overrides)();
		bool is_virtual;
		bool exposed;
		bool runtime;
	};

	template <typename T>
	static void add_class(Object *(*p_create)(), bool p_virtual, bool p_exposed, bool p_runtime) {
		Definition definition = { &class_tag<T>, nullptr, p_create, ClassHooks::bind_methods_of<T>(), nullptr,
			p_virtual, p_exposed, p_runtime };
		if constexpr (!std::is_void_v<typename T::parent_type>) {
			using Parent = typename T::parent_type;
			definition.parent = &class_tag<Parent>;
			// Meant for BIND_VIRTUAL_METHOD, which compares a method in T with the one in its
			// direct parent: if T doesn't declare it, both have the same pointer type and nothing
			// is noted. What the parent overrides is already in the set copied from it.
			definition.find_overrides = [] { Parent::template register_virtuals<T, Parent>(); };
			// Equal addresses mean that T only inherited _bind_methods; running it again would try
			// to bind the parent's members a second time.
			if (definition.bind_methods == ClassHooks::bind_methods_of<Parent>()) {
				definition.bind_methods = nullptr;
			}
		}
		add_class(definition);
	}
	static void add_class(const Definition &p_definition);
	static ClassRecord *find_own(const StringName &p_class);
	static ClassRecord *binding_class(const StringName &p_class);
	static MethodBind *add_method(const MethodDefinition &p_definition, MethodBind *p_bind);
	// Takes ownership of p_bind, also on failure, when it returns null.
	static MethodBind *add_method(
			const MethodDefinition &p_definition, MethodBind *p_bind, std::initializer_list<Variant> p_defaults);
	static MethodBind *add_vararg_method(uint32_t p_flags, const StringName &p_name, MethodBind *p_bind,
			const MethodInfo &p_info, const std::vector<Variant> &p_defaults, bool p_return_nil_is_variant);
};

} // namespace godot

#define GDREGISTER_CLASS(m_class) ::godot::ClassDB::register_class<m_class>()
#define GDREGISTER_VIRTUAL_CLASS(m_class) ::godot::ClassDB::register_class<m_class>(true)
#define GDREGISTER_ABSTRACT_CLASS(m_class) ::godot::ClassDB::register_abstract_class<m_class>()
#define GDREGISTER_INTERNAL_CLASS(m_class) ::godot::ClassDB::register_internal_class<m_class>()

#define ADD_PROPERTY(m_property, m_setter, m_getter)                                                                   \
	::godot::ClassDB::add_property(class_text, m_property, m_setter, m_getter)
#define ADD_PROPERTYI(m_property, m_setter, m_getter, m_index)                                                         \
	::godot::ClassDB::add_property(class_text, m_property, m_setter, m_getter, m_index)
#define ADD_GROUP(m_name, m_prefix) ::godot::ClassDB::add_property_group(get_class_static(), m_name, m_prefix)
#define ADD_SUBGROUP(m_name, m_prefix) ::godot::ClassDB::add_property_subgroup(get_class_static(), m_name, m_prefix)
#define ADD_SIGNAL(m_signal) ::godot::ClassDB::add_signal(get_class_static(), m_signal)

// For a constant outside any enum: the enum name is left empty.
#define BIND_CONSTANT(m_constant)                                                                                      \
	::godot::ClassDB::bind_integer_constant(get_class_static(), "", #m_constant, m_constant)
#define BIND_ENUM_CONSTANT(m_constant)                                                                                 \
	::godot::ClassDB::bind_integer_constant(get_class_static(),                                                        \
			::godot::_gde_constant_get_enum_name(m_constant, #m_constant), #m_constant, m_constant)
// The last argument marks the constant as one of a set of flags.
#define BIND_BITFIELD_FLAG(m_constant)                                                                                 \
	::godot::ClassDB::bind_integer_constant(get_class_static(),                                                        \
			::godot::_gde_constant_get_bitfield_name(m_constant, #m_constant), #m_constant, m_constant, true)

// Inside register_virtuals<T, B>() of the class that declares the virtual: notes a class that overrides it.
#define BIND_VIRTUAL_METHOD(m_class, m_base, m_method)                                                                 \
	if constexpr (!std::is_same_v<decltype(&m_class::m_method), decltype(&m_base::m_method)>) {                        \
		::godot::ClassDB::mark_override(::godot::class_tag<m_class>, #m_method);                                       \
	}                                                                                                                  \
	static_assert(true)
