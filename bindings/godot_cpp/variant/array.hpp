/*
 * Lets C++ code fill, index and walk an array that the engine holds, with EngineValue as its base
 * and further members included into the class body.
 */
#pragma once

#include <godot_cpp/core/engine_value.hpp>

#include <initializer_list>

namespace godot {

// Names are enough for the signatures here; code that passes or receives one of these by value
// needs its full header.
class Callable;
class PackedByteArray;
class PackedColorArray;
class PackedFloat32Array;
class PackedFloat64Array;
class PackedInt32Array;
class PackedInt64Array;
class PackedStringArray;
class PackedVector2Array;
class PackedVector3Array;
class PackedVector4Array;
class StringName;
class Variant;

// Values side by side, shared by every copy.
class Array : public EngineValue<Array, GDEXTENSION_VARIANT_TYPE_ARRAY, 8> {
protected:
	explicit Array(Unmade p_unmade) : EngineValue(p_unmade) {}

public:
	Array() = default;
	Array(std::initializer_list<Variant> p_items);

#include <godot_cpp/variant/array_members.hpp>

	// The comma fold pushes from left to right, so make(1, 2) holds 1 and then 2. Without
	// arguments nothing is pushed.
	template <typename... Args>
	static Array make(const Args &...p_args) {
		Array made;
		(made.push_back(p_args), ...);
		return made;
	}

	// Outside the bounds these crash, where get() and set() report an error.
	const Variant &operator[](int64_t p_index) const;
	Variant &operator[](int64_t p_index);
	ItemIterator<const Variant> begin() const;
	ItemIterator<const Variant> end() const;

	void set_typed(uint32_t p_type, const StringName &p_class_name, const Variant &p_script);

	bool operator<(const Array &p_other) const {
		return is_before<GDEXTENSION_VARIANT_OP_LESS>(p_other);
	}
	Array operator+(const Array &p_other) const;
};

} // namespace godot
