#pragma once

#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <functional>
#include <string>
#include <utility>
#include <vector>

// Scripts made in C++. One file a script:
//
//	static const ScriptFile file("res://addons/tarnwick/runtime/bag.gd", "TWInventory", [](ScriptBuilder &script) {
//		script.extends("Node")
//				.exported(PropertyInfo(Variant::INT, "slots"), 0)
//				.static_variable("everything", Dictionary())
//				.method(D_METHOD("count", "item"), [](Node *self, const Variant &item) -> int64_t { ... })
//				.static_method(D_METHOD("on", "node", "which"), [](Node *node, int64_t which) -> Variant { ... }, 0)
//				.signal(MethodInfo("changed", PropertyInfo(Variant::INT, "place")));
//	});
//
// The resource loader finds it under its path, whether such a file exists on disk or not.
namespace godot {

struct ScriptMethod {
	using Body = std::function<Variant(Object *p_self, const Variant **p_args)>;

	StringName name;
	const GDScript *script = nullptr;
	const MethodBind::Signature *signature = nullptr;
	Body body;
	std::vector<StringName> argument_names;
	std::vector<Variant> defaults;
	bool is_static = false;
};

struct ScriptVariable {
	PropertyInfo info;
	Variant value; // A copy for each object; the one value of a static variable.
	std::function<Variant(Object *p_self)> getter;
	std::function<void(Object *p_self, const Variant &p_value)> setter;
};

class ScriptBuilder {
	friend class Scripts;

	GDScript *script;
	ScriptParts *parts;

	ScriptBuilder(GDScript *p_script, ScriptParts *p_parts);
	ScriptBuilder &add_method(const MethodDefinition &p_definition, ScriptMethod p_method);

	template <typename F, typename R, typename... P, size_t... I>
	static ScriptMethod::Body static_body(F p_function, std::index_sequence<I...>) {
		return [p_function](Object *, const Variant **args) {
			Variant result;
			return_from<R>(result, [&]() -> R { return p_function(VariantCaster<PlainType<P>>::cast(*args[I])...); });
			return result;
		};
	}
	template <typename F, typename R, typename Self, typename... P, size_t... I>
	static ScriptMethod::Body method_body(F p_function, std::index_sequence<I...>) {
		return [p_function](Object *self, const Variant **args) {
			Variant result;
			return_from<R>(result, [&]() -> R {
				return p_function(static_cast<Self>(self), VariantCaster<PlainType<P>>::cast(*args[I])...);
			});
			return result;
		};
	}
	template <typename F, typename L, typename R, typename... P>
	static ScriptMethod static_from(F p_function, R (L::*)(P...) const) {
		ScriptMethod method;
		method.is_static = true;
		method.signature = &SignatureOf<R, P...>::signature;
		method.body = static_body<F, R, P...>(p_function, std::index_sequence_for<P...>());
		return method;
	}
	template <typename F, typename L, typename R, typename Self, typename... P>
	static ScriptMethod method_from(F p_function, R (L::*)(Self, P...) const) {
		ScriptMethod method;
		method.signature = &SignatureOf<R, P...>::signature;
		method.body = method_body<F, R, Self, P...>(p_function, std::index_sequence_for<P...>());
		return method;
	}

public:
	// A class of the engine or an extension, or the path or global name of another script. RefCounted when not told.
	ScriptBuilder &extends(const String &p_base);
	ScriptBuilder &abstract();
	// As most scripts of a game are: the editor can't instantiate it.
	ScriptBuilder &no_tool();
	ScriptBuilder &constant(const StringName &p_name, const Variant &p_value);
	ScriptBuilder &signal(const MethodInfo &p_signal);

	// `var name = value`: any type, and neither shown nor saved.
	ScriptBuilder &variable(const StringName &p_name, const Variant &p_value = Variant());
	// `@export var name: type = value`. Of type NIL it takes any type.
	ScriptBuilder &exported(const PropertyInfo &p_info, const Variant &p_value = Variant());
	// One whose reading or writing does something.
	ScriptBuilder &exported(const PropertyInfo &p_info, std::function<Variant(Object *p_self)> p_getter,
			std::function<void(Object *p_self, const Variant &p_value)> p_setter);
	ScriptBuilder &static_variable(const StringName &p_name, const Variant &p_value = Variant());

	// The function takes the object first, as Object * or as the class the script extends, then the arguments.
	// Values after it are defaults of the last arguments.
	template <typename F, typename... Defaults>
	ScriptBuilder &method(const MethodDefinition &p_definition, F p_function, const Defaults &...p_defaults) {
		ScriptMethod method = method_from(p_function, &F::operator());
		method.defaults = { Variant(p_defaults)... };
		return add_method(p_definition, std::move(method));
	}
	template <typename F, typename... Defaults>
	ScriptBuilder &static_method(const MethodDefinition &p_definition, F p_function, const Defaults &...p_defaults) {
		ScriptMethod method = static_from(p_function, &F::operator());
		method.defaults = { Variant(p_defaults)... };
		return add_method(p_definition, std::move(method));
	}
};

// Makes a script known by its path for as long as this object lives. It is built when first asked for.
class ScriptFile {
	friend class Scripts;

	std::string path;
	std::string global_name;
	std::function<void(ScriptBuilder &)> build;
	ScriptFile *next;

	void unlist();

public:
	ScriptFile(const char *p_path, const char *p_global_name, std::function<void(ScriptBuilder &)> p_build);
	ScriptFile(const ScriptFile &) = delete;
	void operator=(const ScriptFile &) = delete;
	~ScriptFile();

	ScriptFile *get_next() const { return next; }
};

class Scripts {
	static Ref<GDScript> build(const ScriptFile &p_file);

public:
	static bool exists(const String &p_path);
	// The same object each time, and null for a path without a script.
	static Ref<Script> load(const String &p_path);
	static Ref<Script> find_global(const StringName &p_name);
	// Every script with a global name: class, path, and base (a class or another script's global name).
	static TypedArray<Dictionary> get_global_class_list();
	static void forget_all();
	// Deletes the file from the project. What is loaded of it stays.
	static void remove(const String &p_path);

	// Inside a script's method: the version that this one overrides, of the base script or the class.
	static Variant call_basep(Object *p_self, const StringName &p_method, const Variant **p_args, int p_argcount);
	template <typename... Args>
	static Variant call_base(Object *p_self, const StringName &p_method, const Args &...p_args) {
		VariantArguments<Args...> args(p_args...);
		return call_basep(p_self, p_method, args.ptr(), args.count());
	}
};

} // namespace godot
