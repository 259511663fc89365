#pragma once

#include <core/variant_internal.hpp>

namespace godot {

// The value itself, whose type the caller has checked. It is good for as long as the Variant holds it.
class VariantInternal {
public:
	template <typename T>
	static T *get_internal_value(Variant *p_value) {
		return &p_value->raw<T>();
	}
	template <typename T>
	static const T *get_internal_value(const Variant *p_value) {
		return &p_value->raw<T>();
	}
};

} // namespace godot
