/*
 * Converts between Variant and the C++ types of bound functions, choosing the conversion at
 * compile time: VariantCaster turns an argument into what the function takes, and as_variant turns
 * a value back.
 */
#pragma once

#include <godot_cpp/core/type_info.hpp>

namespace godot {

// True for enums with a fixed underlying type: only they accept braces around a number of that
// type, and only they may hold any value of it.
template <typename Enum, typename = void>
constexpr bool holds_any_number = false;
template <typename Enum>
constexpr bool holds_any_number<Enum, std::void_t<decltype(Enum{ std::underlying_type_t<Enum>() })>> = true;

#ifdef ENGINE_INSIDES
constexpr bool is_for_the_engine = true;
#else
constexpr bool is_for_the_engine = false;
#endif

// A Variant as the type a C++ function takes.
template <typename T>
struct VariantCaster {
	using Plain = PlainType<T>;

	static decltype(auto) cast(const Variant &p_variant) {
		if constexpr (std::is_same_v<Plain, Variant>) {
			// The parentheses make decltype(auto) a reference, so the Variant is passed on
			// uncopied.
			return (p_variant);
		} else if constexpr (std::is_enum_v<Plain>) {
			static_assert(holds_any_number<Plain> || !is_for_the_engine,
					"A scene can name any number: declare the enum with a type, as in `enum Mode : int`.");
			return Plain(p_variant.operator int64_t());
		} else if constexpr (std::is_pointer_v<Plain>) {
			// The engine's own methods take a freed object as null. An extension's are handed what is left of it.
			using Class = std::remove_cv_t<std::remove_pointer_t<Plain>>;
			return Object::cast_to<Class>(
					is_for_the_engine ? p_variant.get_validated_object() : p_variant.operator Object *());
		} else if constexpr (std::is_same_v<Plain, ObjectID>) {
			return ObjectID(p_variant.operator uint64_t());
		} else {
			return Plain(p_variant);
		}
	}
};

template <typename T>
struct VariantCaster<BitField<T>> {
	static BitField<T> cast(const Variant &p_variant) { return BitField<T>(p_variant.operator int64_t()); }
};

template <typename T>
Variant as_variant(const T &p_value) {
	if constexpr (std::is_enum_v<T>) {
		return Variant(int64_t(p_value));
	} else if constexpr (std::is_pointer_v<T>) {
		// The pointed-to class must be complete here, or the compiler can't see that it is an
		// Object.
		return Variant(static_cast<const Object *>(p_value));
	} else {
		return Variant(p_value);
	}
}

} // namespace godot
