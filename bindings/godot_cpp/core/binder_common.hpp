#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

// A Variant as the type that a C++ function takes. An object that has been freed is taken for none.
template <typename T>
struct VariantCaster {
	using Plain = PlainType<T>;

	static decltype(auto) cast(const Variant &p_variant) {
		if constexpr (std::is_same_v<Plain, Variant>) {
			return (p_variant);
		} else if constexpr (std::is_enum_v<Plain>) {
			return Plain(int64_t(p_variant));
		} else if constexpr (std::is_pointer_v<Plain>) {
			return Object::cast_to<std::remove_cv_t<std::remove_pointer_t<Plain>>>(p_variant.get_validated_object());
		} else if constexpr (std::is_same_v<Plain, ObjectID>) {
			return ObjectID(uint64_t(p_variant));
		} else {
			return Plain(p_variant);
		}
	}
};
template <typename T>
struct VariantCaster<BitField<T>> {
	static BitField<T> cast(const Variant &p_variant) { return BitField<T>(int64_t(p_variant)); }
};

template <typename T>
Variant as_variant(const T &p_value) {
	if constexpr (std::is_enum_v<T>) {
		return Variant(int64_t(p_value));
	} else if constexpr (std::is_pointer_v<T>) {
		return Variant(static_cast<const Object *>(p_value));
	} else {
		return Variant(p_value);
	}
}

} // namespace godot
