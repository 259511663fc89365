#pragma once

#include <godot_cpp/variant/variant.hpp>
#include <godot_cpp/variant/variant_type_of.hpp>

namespace godot {

// The value itself, whose type the caller has checked. It is good for as long as the Variant holds it.
class VariantInternal {
public:
	template <typename T>
	static T *get_internal_value(Variant *p_value) {
		static const auto place = engine.variant_get_ptr_internal_getter(GDExtensionVariantType(variant_type_of<T>()));
		return static_cast<T *>(place(p_value->_native_ptr()));
	}
	template <typename T>
	static const T *get_internal_value(const Variant *p_value) {
		return get_internal_value<T>(const_cast<Variant *>(p_value));
	}
};

} // namespace godot
