/*
 * Root of the engine's class tree, joining identity, properties, method calls, signals, metadata
 * and an optional script in one object. The variadic templates pack their arguments into an array
 * of Variants that lives on the stack, then hand pointer and count to one untemplated function
 * each, which does the work. Casts compare class tags instead of using C++ type information. The
 * tag, id, script instance and signal book are private state which the befriended engine classes
 * and the two befriended functions can also reach.
 */
#pragma once

#include <gdextension_interface.h>

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/wrapped.hpp>
#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/string_name.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

class ScriptInstance;
class SignalBook;
struct ClassRecord;
struct MethodInfo;
struct PropertyInfo;
template <typename T>
class TypedArray;

class Object {
	friend struct ClassHooks;
	friend class ClassDB;
	friend class GDScript;
	friend class ObjectDB;
	friend class RefCounted;
	friend class SignalBook;
	friend void _postinitialize_object(Object *p_object);
	friend bool _predelete_object(Object *p_object);

public:
	using self_type = Object;
	using parent_type = void;
	static constexpr const char *class_text = "Object";
	static StringName get_class_static() { return StringName("Object"); }
	virtual const ClassTag *_get_class_tag() const;

	enum {
		NOTIFICATION_POSTINITIALIZE = 0,
		NOTIFICATION_PREDELETE = 1,
	};

	// Each flag is a bit of its own, so they combine with `|`: CONNECT_DEFERRED | CONNECT_ONE_SHOT
	// is 5. connect() takes the result as a plain uint32_t.
	enum ConnectFlags : int {
		CONNECT_DEFERRED = 1,
		CONNECT_PERSIST = 2,
		CONNECT_ONE_SHOT = 4,
		CONNECT_REFERENCE_COUNTED = 8,
		CONNECT_APPEND_SOURCE_OBJECT = 16,
	};

	template <typename T>
	static T *cast_to(Object *p_object) {
		// A null pointer and an object of another class both give null, so a caller needs one
		// check for the two cases. The static_cast is sound because the tag was compared first.
		return is_a<T>(p_object) ? static_cast<T *>(p_object) : nullptr;
	}
	template <typename T>
	static const T *cast_to(const Object *p_object) {
		return is_a<T>(p_object) ? static_cast<const T *>(p_object) : nullptr;
	}

	// Who it is.
	String get_class() const;
	bool is_class(const String &p_class) const;
	uint64_t get_instance_id() const { return id; }
	String to_string();

	// Properties.
	void set(const StringName &p_property, const Variant &p_value, bool *r_valid = nullptr);
	Variant get(const StringName &p_property, bool *r_valid = nullptr) const;
	void set_indexed(const NodePath &p_property_path, const Variant &p_value);
	Variant get_indexed(const NodePath &p_property_path) const;
	TypedArray<Dictionary> get_property_list() const;
	void notify_property_list_changed();

	// Methods.
	bool has_method(const StringName &p_method) const;
	TypedArray<Dictionary> get_method_list() const;
	template <typename... Args>
	Variant call(const StringName &p_method, const Args &...p_args) {
		// Scripts are told of a call that fails; here it just gives nil.
		VariantArguments<Args...> args(p_args...);
		GDExtensionCallError ignored = {};
		return callp(p_method, args.ptr(), args.count(), ignored);
	}
	template <typename... Args>
	Variant call_deferred(const StringName &p_method, const Args &...p_args) {
		// The packed arguments die when this method returns, before a deferred call runs.
		// call_deferredp therefore has to copy whatever it needs later, and must not keep the
		// pointers.
		VariantArguments<Args...> args(p_args...);
		call_deferredp(p_method, args.ptr(), args.count());
		// Nil whatever the method will return, as its result is not known yet.
		return Variant();
	}
	Variant callv(const StringName &p_method, const Array &p_arg_array);
	void set_deferred(const StringName &p_property, const Variant &p_value);

	// Signals.
	void add_user_signal(const String &p_signal, const Array &p_arguments = Array());
	bool has_user_signal(const StringName &p_signal) const;
	bool has_signal(const StringName &p_signal) const;
	TypedArray<Dictionary> get_signal_list() const;
	TypedArray<Dictionary> get_signal_connection_list(const StringName &p_signal) const;
	TypedArray<Dictionary> get_incoming_connections() const;
	Error connect(const StringName &p_signal, const Callable &p_callable, uint32_t p_flags = 0);
	void disconnect(const StringName &p_signal, const Callable &p_callable);
	bool is_connected(const StringName &p_signal, const Callable &p_callable) const;
	bool has_connections(const StringName &p_signal) const;
	template <typename... Args>
	Error emit_signal(const StringName &p_signal, const Args &...p_args) {
		VariantArguments<Args...> args(p_args...);
		return emit_signalp(p_signal, args.ptr(), args.count());
	}
	void set_block_signals(bool p_enable) { blocks_signals = p_enable; }
	bool is_blocking_signals() const { return blocks_signals; }

	// Metadata.
	void set_meta(const StringName &p_name, const Variant &p_value);
	Variant get_meta(const StringName &p_name, const Variant &p_default = Variant()) const;
	bool has_meta(const StringName &p_name) const;
	void remove_meta(const StringName &p_name);
	TypedArray<StringName> get_meta_list() const;

	// The script.
	void set_script(const Variant &p_script);
	Variant get_script() const;

	void notification(int p_what, bool p_reversed = false);
	bool is_queued_for_deletion() const { return queued_for_deletion; }

	// For the engine's own classes.
	ScriptInstance *get_script_instance() const { return script_instance; }
	// Whether the script, or a class that an extension or the engine derives, has a version of its own of a method
	// that the engine calls, such as _process.
	bool overrides(const StringName &p_virtual) const;
	// Calls the script's version of it. False when there is none, and the class's own is to be called.
	template <typename... Args>
	bool call_script(const StringName &p_method, Variant &r_return, const Args &...p_args) {
		// Leaves before any argument is turned into a Variant, so an object without a script pays
		// for one pointer test. r_return is not touched then.
		if (!script_instance) {
			return false;
		}
		VariantArguments<Args...> args(p_args...);
		return call_scriptp(p_method, args.ptr(), args.count(), r_return);
	}
	// While `tag` is still null the virtual is asked instead. In a constructor that call reaches
	// no further than the class being constructed, so a cast made there does not yet see the
	// derived class.
	const ClassTag *get_class_tag() const { return tag ? tag : _get_class_tag(); }
	const ClassRecord *get_class_record() const;
	// This overload and the two below fill a list of native records for the engine, where those
	// without parameters give scripts an array of dictionaries.
	void get_property_list(List<PropertyInfo> *r_list) const;
	void get_method_list(List<MethodInfo> *r_list) const;
	void get_signal_list(List<MethodInfo> *r_list) const;
	void validate_property(PropertyInfo &p_property) const;
	void set_queued_for_deletion() { queued_for_deletion = true; }

	Object();
	// A copy would carry the same id and the same raw pointers to script instance, signals and
	// metadata, so two objects would claim one identity.
	Object(const Object &) = delete;
	void operator=(const Object &) = delete;
	virtual ~Object();

	template <typename T, typename B>
	static void register_virtuals() {}

protected:
	static void _bind_methods();
	// These hooks are not virtual: a derived class's version hides the one here, and a call
	// through an Object pointer ends in this empty body. Whoever wants a class's own version has
	// to call it by that class.
	void _notification(int p_what) {}
	// False means that the name is not handled at this level; r_value stays as it was.
	bool _get(const StringName &p_name, Variant &r_value) const { return false; }
	bool _set(const StringName &p_name, const Variant &p_value) { return false; }
	void _get_property_list(List<PropertyInfo> *p_list) const {}
	void _validate_property(PropertyInfo &p_property) const {}
	String _to_string() const;

	explicit Object(bool p_ref_counted);

	// Marks a stretch after which the engine goes on using the object, whatever the scripts and signals that it calls
	// meanwhile have done. Freeing it there is a crash in the engine, and stops the program here.
	class InUse {
		Object &object;
		const char *const outer;

	public:
		// Keeps the former text and puts it back at the end, so stretches nest like a stack:
		// inside "a" a stretch "b" shows "b", and after it "a" again. The text is held by pointer,
		// not copied, and must outlive the stretch. So must the object, since the destructor
		// writes to it.
		InUse(Object *p_object, const char *p_doing) : object(*p_object), outer(object.doing) {
			object.doing = p_doing;
		}
		InUse(const InUse &) = delete;
		~InUse() { object.doing = outer; }
	};

private:
	// Both are unknown while constructors run.
	const ClassTag *tag = nullptr;
	const ClassRecord *record = nullptr;
	uint64_t id = 0;
	ScriptInstance *script_instance = nullptr;
	SignalBook *signals = nullptr;
	HashMap<StringName, Variant> *metadata = nullptr;
	// What the innermost open InUse is doing, or null when none is open.
	const char *doing = nullptr;
	uint32_t emitting = 0;
	bool queued_for_deletion = false;
	bool blocks_signals = false;

	template <typename T>
	static bool is_a(const Object *p_object) {
		// A class without a self_type of its own inherits its parent's. The two types then differ
		// and the build stops, where the test below might otherwise be made for the wrong class.
		// Const is stripped first, so T may be const.
		static_assert(std::is_same_v<typename T::self_type, std::remove_cv_t<T>>, "The class lacks GDCLASS.");
		// One comparison replaces a walk up the parents: `line` holds class ids by depth, and the
		// object is a T when T's id stands at T's depth. The index is not checked here, so `line`
		// must be readable at the depth of any class that is cast to, even when the object's own
		// class is less deep.
		return p_object && p_object->get_class_tag()->line[ClassHooks::depth_of<T>()] == ClassHooks::id_of<T>();
	}

	bool call_scriptp(const StringName &p_method, const Variant **p_args, int p_argcount, Variant &r_return);
	SignalBook &signal_book();

	// get() and set() without the r_valid pointer, so callers through these two are not told
	// whether the property was found.
	Variant get_bound(const StringName &p_property) const { return get(p_property); }
	void set_bound(const StringName &p_property, const Variant &p_value) { set(p_property, p_value); }
	Variant call_bound(const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error);
	Variant call_deferred_bound(const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error);
	Error emit_signal_bound(const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error);

	ENGINE_ONLY
	Variant callp(const StringName &p_method, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error);
	void call_deferredp(const StringName &p_method, const Variant **p_args, int p_argcount);
	Error emit_signalp(const StringName &p_signal, const Variant **p_args, int p_argcount);
};

} // namespace godot
