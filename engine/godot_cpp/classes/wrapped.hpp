/*
 * Builds, at compile time, a record for each class that uses GDCLASS: its name, the ids from the
 * root down to itself, and pointers to the hooks it declares. ClassHooks climbs from parent_type
 * to parent_type until it meets void, and tag_of packs what it finds into class_tag. An object
 * hands out its class's record through the virtual _get_class_tag, so a caller with a mere Object
 * pointer can learn the class and call its hooks.
 */
#pragma once

#include <cstdint>
#include <type_traits>

namespace godot {

class ClassDB;
class Object;
class String;
class StringName;
class Variant;
struct PropertyInfo;
template <typename T>
class List;

// What the compiler knows of a class. The engine and an extension hold copies of their own, so classes are told apart
// by these numbers and never by the record's address.
struct ClassTag {
	// Slots in a line, the class's own included, so depths run from 0 to 11. Changing this moves
	// the hooks that follow the line, so an engine and an extension must be built with the same
	// value.
	static constexpr int MOST_ANCESTORS = 12;

	const char *name;
	int depth;
	// The class itself at `depth`, and above it all it derives from, the root first.
	uint64_t line[MOST_ANCESTORS];

	// Only what the class declares itself; null otherwise.
	void (*notification)(Object *p_object, int p_what);
	bool (*get)(const Object *p_object, const StringName &p_name, Variant &r_value);
	bool (*set)(Object *p_object, const StringName &p_name, const Variant &p_value);
	void (*get_property_list)(const Object *p_object, List<PropertyInfo> *p_list);
	void (*validate_property)(const Object *p_object, PropertyInfo &p_property);
	String (*to_string)(const Object *p_object);
};

// A friend of every class, so that the hooks may be protected.
struct ClassHooks {
	// 64-bit FNV-1a over the name's bytes. The engine and an extension must compute it alike,
	// since they compare ids.
	static constexpr uint64_t id_of(const char *p_name) {
		uint64_t id = 0xcbf29ce484222325;
		for (; *p_name; p_name++) {
			id = (id ^ uint8_t(*p_name)) * 0x100000001b3;
		}
		return id;
	}

	// Counts the steps up to the class whose parent_type is void, which is at depth 0; its child
	// is at 1.
	template <typename T>
	static constexpr int depth_of() {
		if constexpr (std::is_void_v<typename T::parent_type>) {
			return 0;
		} else {
			return depth_of<typename T::parent_type>() + 1;
		}
	}

	template <typename T>
	static constexpr uint64_t id_of() {
		return id_of(T::class_text);
	}

	// A pointer to a member names the class that declares it: the parent or one above it, when it is inherited.
	template <typename T, typename C>
	static constexpr bool declares() {
		// The root has no parent to inherit a hook from. Elsewhere C must not be the parent or
		// above it: WorldEnvironment declares _notification, so C is WorldEnvironment, no base of
		// Node, and the answer is true. World2D declares none, so C is an ancestor and the answer
		// is false.
		if constexpr (std::is_void_v<typename T::parent_type>) {
			return true;
		} else {
			return !std::is_base_of_v<C, typename T::parent_type>;
		}
	}
	template <typename T, typename R, typename C, typename... P>
	static constexpr bool is_own(R (C::*)(P...)) {
		return declares<T, C>();
	}
	template <typename T, typename R, typename C, typename... P>
	static constexpr bool is_own(R (C::*)(P...) const) {
		return declares<T, C>();
	}

	// Writes each id at its class's own depth, so an ancestor has the same index in the line of
	// each descendant. One comparison at that index tells whether a class derives from another.
	template <typename T>
	static constexpr void fill_line(uint64_t *r_line) {
		r_line[depth_of<T>()] = id_of<T>();
		if constexpr (!std::is_void_v<typename T::parent_type>) {
			fill_line<typename T::parent_type>(r_line);
		}
	}

	template <typename T>
	static constexpr ClassTag tag_of() {
		// Zeroed first, so undeclared hooks stay null and the slots past the depth stay 0.
		ClassTag tag = {};
		static_assert(depth_of<T>() < ClassTag::MOST_ANCESTORS);
		tag.name = T::class_text;
		tag.depth = depth_of<T>();
		fill_line<T>(tag.line);
		// Inherited hooks are left out, or they would run twice once hooks are gathered along the
		// ancestry. The lambdas capture nothing and so become plain function pointers.
		if constexpr (is_own<T>(&T::_notification)) {
			tag.notification = [](Object *p_object, int p_what) { static_cast<T *>(p_object)->_notification(p_what); };
		}
		if constexpr (is_own<T>(&T::_get)) {
			tag.get = [](const Object *p_object, const StringName &p_name, Variant &r_value) {
				return static_cast<const T *>(p_object)->_get(p_name, r_value);
			};
		}
		if constexpr (is_own<T>(&T::_set)) {
			tag.set = [](Object *p_object, const StringName &p_name, const Variant &p_value) {
				return static_cast<T *>(p_object)->_set(p_name, p_value);
			};
		}
		if constexpr (is_own<T>(&T::_get_property_list)) {
			tag.get_property_list = [](const Object *p_object, List<PropertyInfo> *p_list) {
				static_cast<const T *>(p_object)->_get_property_list(p_list);
			};
		}
		if constexpr (is_own<T>(&T::_validate_property)) {
			tag.validate_property = [](const Object *p_object, PropertyInfo &p_property) {
				static_cast<const T *>(p_object)->_validate_property(p_property);
			};
		}
		if constexpr (is_own<T>(&T::_to_string)) {
			tag.to_string = [](const Object *p_object) { return static_cast<const T *>(p_object)->_to_string(); };
		}
		return tag;
	}

	// For a class with no _bind_methods of its own this yields the inherited function's address,
	// which ClassDB::add_class compares with the parent's.
	template <typename T>
	static constexpr void (*bind_methods_of())() {
		return &T::_bind_methods;
	}
};

template <typename T>
inline constexpr ClassTag class_tag = ClassHooks::tag_of<T>();

} // namespace godot

// Leaves access private for what follows it in the class body. The friends let ClassHooks and
// ClassDB reach protected and private members. The parent must offer get_class_static and a
// virtual _get_class_tag, so the root class can't use this.
#define GDCLASS(m_class, m_inherits)                                                                                   \
private:                                                                                                               \
	void operator=(const m_class &) = delete;                                                                          \
	friend struct ::godot::ClassHooks;                                                                                 \
	friend class ::godot::ClassDB;                                                                                     \
                                                                                                                       \
public:                                                                                                                \
	using self_type = m_class;                                                                                         \
	using parent_type = m_inherits;                                                                                    \
	static constexpr const char *class_text = #m_class;                                                                \
	static ::godot::StringName get_class_static() {                                                                    \
		return ::godot::StringName(#m_class);                                                                          \
	}                                                                                                                  \
	static ::godot::StringName get_parent_class_static() {                                                             \
		return m_inherits::get_class_static();                                                                         \
	}                                                                                                                  \
	const ::godot::ClassTag *_get_class_tag() const override {                                                         \
		return &::godot::class_tag<m_class>;                                                                           \
	}                                                                                                                  \
                                                                                                                       \
private:
