/*
 * Maps C++ types to the descriptions that scripts and the editor see, while compiling. GetTypeInfo
 * is chosen by specialization: the general case covers plain values, and others cover Variant,
 * objects, Refs, typed containers and enums. Enums take part only after one of the macros has
 * named them, which must come before the first use of their GetTypeInfo.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/core/bit_field.hpp>
#include <godot_cpp/core/property_info.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>
#include <godot_cpp/variant/variant_type_of.hpp>

#include <type_traits>

namespace godot {

// How a C++ type looks to scripts.
template <typename T, typename = void>
struct GetTypeInfo {
	// An enum gets here only if no macro has specialized it, so the build stops with a clear
	// message.
	static_assert(!std::is_enum_v<T>, "The enum lacks VARIANT_ENUM_CAST.");
	static constexpr Variant::Type VARIANT_TYPE = variant_type_of<T>();
	static PropertyInfo get_class_info() { return PropertyInfo(VARIANT_TYPE, StringName()); }
};

// GetTypeInfo is specialized for bare types, so const String & has to be reduced to String before
// the lookup.
template <typename T>
using PlainType = std::remove_cv_t<std::remove_reference_t<T>>;

template <>
struct GetTypeInfo<Variant> {
	static constexpr Variant::Type VARIANT_TYPE = Variant::NIL;
	static PropertyInfo get_class_info() {
		// NIL alone would read as no value; the extra flag says that any value is meant.
		return PropertyInfo(Variant::NIL, StringName(), PROPERTY_HINT_NONE, String(),
				PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_NIL_IS_VARIANT);
	}
};

// Only pointers to Object and its descendants match. Other pointers fall through to the general
// case.
template <typename T>
struct GetTypeInfo<T *, std::enable_if_t<std::is_base_of_v<Object, T>>> {
	static constexpr Variant::Type VARIANT_TYPE = Variant::OBJECT;
	static PropertyInfo get_class_info() {
		return PropertyInfo(Variant::OBJECT, StringName(), PROPERTY_HINT_NONE, String(), PROPERTY_USAGE_DEFAULT,
				T::get_class_static());
	}
};

template <typename T>
struct GetTypeInfo<Ref<T>> {
	static constexpr Variant::Type VARIANT_TYPE = Variant::OBJECT;
	static PropertyInfo get_class_info() {
		// No class name is passed: the PropertyInfo constructor copies it from the hint string for
		// this hint.
		return PropertyInfo(Variant::OBJECT, StringName(), PROPERTY_HINT_RESOURCE_TYPE, T::class_text);
	}
};

// The element of a typed list: a class, a type, or nothing for any value.
template <typename T>
String element_type_name() {
	// Classes are tested first, as the last branch knows only the built-in types, and Variant has
	// no single type to name.
	if constexpr (std::is_base_of_v<Object, T>) {
		return T::class_text;
	} else if constexpr (std::is_same_v<T, Variant>) {
		return "Variant";
	} else {
		return Variant::get_type_name(variant_type_of<T>());
	}
}

template <typename T>
struct GetTypeInfo<TypedArray<T>> {
	static constexpr Variant::Type VARIANT_TYPE = Variant::ARRAY;
	static PropertyInfo get_class_info() {
		return PropertyInfo(Variant::ARRAY, StringName(), PROPERTY_HINT_ARRAY_TYPE, element_type_name<T>());
	}
};

template <typename K, typename V>
struct GetTypeInfo<TypedDictionary<K, V>> {
	static constexpr Variant::Type VARIANT_TYPE = Variant::DICTIONARY;
	static PropertyInfo get_class_info() {
		// Key and value are joined by a semicolon: String keys with int values give "String;int".
		return PropertyInfo(Variant::DICTIONARY, StringName(), PROPERTY_HINT_DICTIONARY_TYPE,
				element_type_name<K>() + String(";") + element_type_name<V>());
	}
};

// "TWPrintAction::Level" is shown as "TWPrintAction.Level".
PropertyInfo enum_type_info(const char *p_qualified_name, bool p_is_bitfield);

// m_type is the type being specialized and m_enum the text shown. They differ for BitField<E>,
// which appears under the name of E.
#define _MAKE_ENUM_INFO(m_type, m_enum, m_is_bitfield)                                                                 \
	template <>                                                                                                        \
	struct GetTypeInfo<m_type> {                                                                                       \
		static constexpr Variant::Type VARIANT_TYPE = Variant::INT;                                                    \
		static PropertyInfo get_class_info() { return enum_type_info(#m_enum, m_is_bitfield); }                        \
	};

// Beside the class, outside of any namespace.
#define VARIANT_ENUM_CAST(m_enum)                                                                                      \
	namespace godot {                                                                                                  \
	_MAKE_ENUM_INFO(m_enum, m_enum, false)                                                                             \
	}
// Both forms are needed: single constants have the type of the enum, combined values that of
// BitField.
#define VARIANT_BITFIELD_CAST(m_enum)                                                                                  \
	namespace godot {                                                                                                  \
	_MAKE_ENUM_INFO(m_enum, m_enum, true)                                                                              \
	_MAKE_ENUM_INFO(BitField<m_enum>, m_enum, true)                                                                    \
	}

// The name of the enum a constant belongs to, without its class.
StringName enum_name_of(const StringName &p_class_name);
// Only the type of p_constant counts; its value and p_name are not read. A constant of
// TWPrintAction::Level gives "Level".
template <typename T>
StringName _gde_constant_get_enum_name(T p_constant, const StringName &p_name) {
	return enum_name_of(GetTypeInfo<T>::get_class_info().class_name);
}
// Looks up BitField<T> instead of T, so it compiles only for enums named with
// VARIANT_BITFIELD_CAST.
template <typename T>
StringName _gde_constant_get_bitfield_name(T p_constant, const StringName &p_name) {
	return enum_name_of(GetTypeInfo<BitField<T>>::get_class_info().class_name);
}

} // namespace godot

#include <godot_cpp/classes/global_casts.hpp>
