#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant_type_of.hpp>

namespace godot {

template <typename T>
class TypedArray : public Array {
	enum Untyped { UNTYPED };
	explicit TypedArray(Untyped) {}

public:
	TypedArray() { set_typed(variant_type_of<T>(), class_name_of<T>(), Variant()); }
	// One typed alike is shared, another is copied, each value converted.
	TypedArray(const Array &p_array) : TypedArray() {
		if (is_same_typed(p_array)) {
			Array::operator=(p_array);
		} else {
			assign(p_array);
		}
	}
	TypedArray(const Variant &p_variant) : TypedArray(Array(p_variant)) {}
	TypedArray(std::initializer_list<Variant> p_init) : TypedArray(Array(p_init)) {}
	// For the engine to fill.
	static TypedArray untyped() { return TypedArray(UNTYPED); }

	void operator=(const Array &p_array) {
		ERR_FAIL_COND_MSG(!is_same_typed(p_array), "Cannot assign an array with a different element type.");
		Array::operator=(p_array);
	}
};

} // namespace godot
