#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <type_traits>

namespace godot {

class EngineObject;
struct PropertyInfo;
template <typename T>
class List;

// What the engine asks an object of ours besides its bound methods. Each class of its line that has an answer of its
// own is asked. A friend of every class, so that the answers may be protected.
struct ClassHooks {
	// A pointer to a member names the class that declares it: the parent or one above it, when it is inherited.
	template <typename T, typename R, typename C, typename... P>
	static constexpr bool is_own(R (C::*)(P...)) {
		return !std::is_base_of_v<C, typename T::parent_type>;
	}
	template <typename T, typename R, typename C, typename... P>
	static constexpr bool is_own(R (C::*)(P...) const) {
		return !std::is_base_of_v<C, typename T::parent_type>;
	}

	template <typename T>
	static void notify(T *p_object, int p_what, bool p_reversed) {
		if constexpr (T::is_ours) {
			if (!p_reversed) {
				notify<typename T::parent_type>(p_object, p_what, false);
			}
			if constexpr (is_own<T>(&T::_notification)) {
				p_object->T::_notification(p_what);
			}
			if (p_reversed) {
				notify<typename T::parent_type>(p_object, p_what, true);
			}
		}
	}
	template <typename T>
	static bool set(T *p_object, const StringName &p_name, const Variant &p_value) {
		if constexpr (!T::is_ours) {
			return false;
		} else {
			if constexpr (is_own<T>(&T::_set)) {
				if (p_object->T::_set(p_name, p_value)) {
					return true;
				}
			}
			return set<typename T::parent_type>(p_object, p_name, p_value);
		}
	}
	template <typename T>
	static bool get(const T *p_object, const StringName &p_name, Variant &r_value) {
		if constexpr (!T::is_ours) {
			return false;
		} else {
			if constexpr (is_own<T>(&T::_get)) {
				if (p_object->T::_get(p_name, r_value)) {
					return true;
				}
			}
			return get<typename T::parent_type>(p_object, p_name, r_value);
		}
	}
	// The engine asks each class of the line for its own.
	template <typename T>
	static void list_properties(const T *p_object, List<PropertyInfo> *r_list) {
		if constexpr (T::is_ours) {
			if constexpr (is_own<T>(&T::_get_property_list)) {
				p_object->T::_get_property_list(r_list);
			}
		}
	}
	template <typename T>
	static void validate(const T *p_object, PropertyInfo &r_property) {
		if constexpr (T::is_ours) {
			validate<typename T::parent_type>(p_object, r_property);
			if constexpr (is_own<T>(&T::_validate_property)) {
				p_object->T::_validate_property(r_property);
			}
		}
	}
	template <typename T>
	static constexpr bool has_text() {
		if constexpr (!T::is_ours) {
			return false;
		} else {
			return is_own<T>(&T::_to_string) || has_text<typename T::parent_type>();
		}
	}
	template <typename T>
	static String text(const T *p_object) {
		return p_object->_to_string();
	}

	// Null when it is the parent's.
	template <typename T>
	static constexpr void (*bind_methods())() {
		constexpr void (*own)() = &T::_bind_methods;
		constexpr void (*inherited)() = &T::parent_type::_bind_methods;
		return own == inherited ? nullptr : own;
	}
};

} // namespace godot
