/*
 * Ties each C++ object to the engine's object that it stands for. EngineObject keeps the engine's
 * pointer and the default answers that ClassHooks falls back on; EngineClass is a list of known
 * classes, each with a function that makes the wrapper for an object met for the first time. The
 * macros fill in the rest: ENGINE_CLASS and ENGINE_CLASS_DEFINED for the engine's own classes,
 * GDCLASS for ours, ENGINE_OVERRIDE to collect the methods that a class of ours replaces. An
 * object is either made new in the engine by its class name or wrapped around a pointer that is
 * already there, and Owner carries that choice up the constructors.
 */
#pragma once

#include <godot_cpp/core/class_hooks.hpp>
#include <godot_cpp/core/engine_calls.hpp>
#include <godot_cpp/core/memory.hpp>
#include <godot_cpp/core/object_db.hpp>
#include <godot_cpp/core/type_info.hpp>

#include <vector>

namespace godot {

template <typename T>
class List;

// What stands here for an object of the engine. Each object has one, made when it is first met, and it goes with the
// object. An object of a class of ours is born with it.
class EngineObject {
	friend struct ClassHooks;
	GDExtensionObjectPtr owner;

public:
	// The engine's object: one that is there, or a new one of the class.
	class Owner {
		friend class EngineObject;
		GDExtensionObjectPtr object;
		// Stays false when the Owner is given an object that is already there.
		bool is_new = false;

	public:
		explicit Owner(GDExtensionObjectPtr p_object) : object(p_object) {}
		explicit Owner(const char *p_new_of_class);
	};

	// Ends the climb in ClassHooks. ENGINE_CLASS doesn't set it, so the engine's classes inherit
	// false; GDCLASS hides it with true.
	static constexpr bool is_ours = false;

	// Null when p_object is null or isn't a T. This asks the C++ type of the wrapper, not the
	// engine's class name.
	template <typename T>
	static T *cast_to(Object *p_object) {
		return dynamic_cast<T *>(p_object);
	}
	template <typename T>
	static const T *cast_to(const Object *p_object) {
		return dynamic_cast<const T *>(p_object);
	}

	GDExtensionObjectPtr get_owner_ptr() const { return owner; }

	// A copy would be a second wrapper with the same owner.
	EngineObject(const EngineObject &) = delete;
	void operator=(const EngineObject &) = delete;
	// Besides deleting through a base pointer, this gives the class the virtual table that
	// dynamic_cast needs.
	virtual ~EngineObject() = default;

protected:
	explicit EngineObject(const Owner &p_owner);

	// These make `&T::_set` and its like name something in every class. EngineObject is a base of
	// every parent, so ClassHooks::is_own is false for them and they aren't asked. False from _set
	// or _get means "not mine", which sends the question on to the parent class.
	static void _bind_methods() {}
	void _notification(int p_what) {}
	bool _set(const StringName &p_name, const Variant &p_value) { return false; }
	bool _get(const StringName &p_name, Variant &r_value) const { return false; }
	void _get_property_list(List<PropertyInfo> *p_list) const {}
	void _validate_property(PropertyInfo &p_property) const {}
	String _to_string() const { return String(); }
};

// Which of the engine's classes this program knows. An object of any other is met as what it is besides.
class EngineClass {
	// Head of a list linked through the entries themselves. Entries add themselves while statics
	// are being set up, in no fixed order between source files, so this has to be null before any
	// constructor runs.
	static const EngineClass *first;

	// Only the pointer is kept, so the text has to last as long as the entry; ENGINE_CLASS_DEFINED
	// passes a literal.
	const char *name;
	EngineObject *(*wrap)(GDExtensionObjectPtr p_object);
	const EngineClass *next;

public:
	// Puts the entry in front. After A and then B, first is B, B's next is A and A's next is null.
	// Nothing takes an entry out again, so each has to live as long as the list is used.
	EngineClass(const char *p_name, EngineObject *(*p_wrap)(GDExtensionObjectPtr p_object)) :
			name(p_name), wrap(p_wrap), next(first) {
		first = this;
	}
	static const EngineClass *find(const StringName &p_name);
	EngineObject *make_wrapper(GDExtensionObjectPtr p_object) const { return wrap(p_object); }
};

// The methods of the engine's classes that a class of ours has in another form.
class EngineOverrides {
public:
	using Function = void (*)(EngineObject *p_object, const void *const *p_arguments, void *r_returned);

	struct Override {
		const char *name;
		uint32_t hash;
		Function function;
	};
	// Filled by ENGINE_OVERRIDE, one entry for each method whose pointer type differs from that of
	// the engine's class.
	std::vector<Override> found;
};
// The method is a template argument, so each one gets a plain function of its own whose address
// fits Function, with no object to carry along.
template <auto m_method>
void call_override(EngineObject *p_object, const void *const *p_arguments, void *r_returned);

// An object's class is known before its first constructor runs: the engine's object has to be made of it.
void announce_new(const char *p_class);

} // namespace godot

// Stands first in a class of ours and leaves it at `private:`, so what follows is private until
// another label. The class's operator new runs before any constructor, which is why the name is
// announced there; an object made without `new` isn't announced. A class derived from ours needs
// the macro too, or it would announce its parent's name and share its parent's `self_type`.
#define GDCLASS(m_class, m_inherits)                                                                                   \
	friend struct ::godot::ClassHooks;                                                                                 \
                                                                                                                       \
public:                                                                                                                \
	using self_type = m_class;                                                                                         \
	using parent_type = m_inherits;                                                                                    \
	static constexpr bool is_ours = true;                                                                              \
	static constexpr const char *class_text = #m_class;                                                                \
	static ::godot::StringName get_class_static() {                                                                    \
		return ::godot::StringName(#m_class);                                                                          \
	}                                                                                                                  \
	static ::godot::StringName get_parent_class_static() {                                                             \
		return m_inherits::get_class_static();                                                                         \
	}                                                                                                                  \
	static void *operator new(size_t p_size) {                                                                         \
		::godot::announce_new(#m_class);                                                                               \
		return ::operator new(p_size);                                                                                 \
	}                                                                                                                  \
                                                                                                                       \
private:

// Declares two ways to be made: the default one asks the engine for a new object, the one with an
// Owner passes on what it is given. It leaves is_ours as inherited.
#define ENGINE_CLASS(m_class, m_parent, m_name)                                                                        \
	friend struct ::godot::ClassHooks;                                                                                 \
                                                                                                                       \
public:                                                                                                                \
	using self_type = m_class;                                                                                         \
	using parent_type = m_parent;                                                                                      \
	static constexpr const char *class_text = m_name;                                                                  \
	static StringName get_class_static() {                                                                             \
		return StringName(m_name);                                                                                     \
	}                                                                                                                  \
	m_class();                                                                                                         \
	explicit m_class(const Owner &p_owner);                                                                            \
	~m_class() override;                                                                                               \
                                                                                                                       \
private:

// Only the default constructor of the class that is asked for names a new object. With B derived
// from A, B() calls A(Owner("B")), so A() doesn't run and one engine object is made, of class B.
// The static entry adds the class to EngineClass's list; its lambda captures nothing and so turns
// into the plain function pointer that the entry keeps.
#define ENGINE_CLASS_DEFINED(m_class, m_parent, m_name)                                                                \
	m_class::m_class() : m_parent(Owner(m_name)) {}                                                                    \
	m_class::m_class(const Owner &p_owner) : m_parent(p_owner) {}                                                      \
	m_class::~m_class() = default;                                                                                     \
	static const EngineClass known_##m_class(m_name,                                                                   \
			[](GDExtensionObjectPtr object) -> EngineObject * { return new m_class(EngineObject::Owner(object)); });

// A class that has a method of its own has it by another type: the pointer to it names the class.
#define ENGINE_OVERRIDE(m_class, m_method, m_hash)                                                                     \
	if constexpr (!std::is_same_v<decltype(&T::m_method), decltype(&m_class::m_method)>) {                             \
		r_overrides.found.push_back({ #m_method, m_hash, &call_override<&T::m_method> });                              \
	}
