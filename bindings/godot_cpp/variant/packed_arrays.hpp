/*
 * Gives the engine's packed arrays typed C++ access through one template. Each concrete class
 * passes itself, its item type and two members of the engine's function table, one for writing and
 * one for reading. Reads go through ptr() and writes through ptrw(), and the choice matters
 * because asking for a writable pointer separates the array from copies that share its items. A
 * pointer or iterator goes stale once the array is resized or separated.
 */
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector3.hpp>
#include <godot_cpp/variant/vector4.hpp>

#include <algorithm>
#include <initializer_list>

namespace godot {

class PackedColorArray;
class PackedFloat32Array;
class PackedInt32Array;
class PackedInt64Array;
class PackedVector2Array;
class PackedVector3Array;
class PackedVector4Array;

// Numbers, vectors or texts side by side. Copies share them until one of them is written.
template <typename Self, typename T, GDExtensionVariantType m_type, auto m_place, auto m_constant_place>
class PackedArray : public EngineValue<Self, m_type, 16> {
	// The size and append methods come from each class's own member include, so the template
	// reaches them by casting to Self. That holds only while Self is the class that derives from
	// this base.
	const Self &self() const { return static_cast<const Self &>(*this); }

protected:
	using Value = PackedArray;
	using Unmade = typename EngineValue<Self, m_type, 16>::Unmade;
	explicit PackedArray(Unmade p_unmade) : EngineValue<Self, m_type, 16>(p_unmade) {}

public:
	using Item = T;

	PackedArray() = default;
	// The resize must come first, since ptrw() points only at items that exist. For an empty list
	// ptrw() is null and nothing is copied.
	PackedArray(std::initializer_list<T> p_items) {
		static_cast<Self &>(*this).resize(int64_t(p_items.size()));
		std::copy(p_items.begin(), p_items.end(), ptrw());
	}

	// An empty array has no item 0 for the engine to point to, so the answer is null and not an
	// address.
	const T *ptr() const {
		return self().is_empty() ? nullptr : (const T *)(engine.*m_constant_place)(this->_native_ptr(), 0);
	}
	T *ptrw() { return self().is_empty() ? nullptr : (T *)(engine.*m_place)(this->_native_ptr(), 0); }
	const T &operator[](int64_t p_index) const {
		CRASH_BAD_INDEX(p_index, self().size());
		return ptr()[p_index];
	}
	// The check precedes ptrw(), which would be null for an empty array. Each call asks the engine
	// for the pointer again, so a long loop is cheaper with one ptrw() kept outside it.
	T &operator[](int64_t p_index) {
		CRASH_BAD_INDEX(p_index, self().size());
		return ptrw()[p_index];
	}
	ItemIterator<const T> begin() const { return { ptr() }; }
	ItemIterator<const T> end() const { return { ptr() + self().size() }; }
	// A range loop over an array that isn't const lands here and separates it from its copies even
	// if the loop only reads. Loop over a const reference to avoid that.
	ItemIterator<T> begin() { return { ptrw() }; }
	ItemIterator<T> end() { return { ptrw() + self().size() }; }

	// The copy shares its items with the left operand until append_array writes to it, so the
	// operand stays as it was.
	Self operator+(const Self &p_other) const {
		Self sum = self();
		sum.append_array(p_other);
		return sum;
	}
};

// Builds the base class from name parts: packed_byte_array becomes
// packed_byte_array_operator_index for writing and packed_byte_array_operator_index_const for
// reading. The order must match the template's m_place and m_constant_place.
#define PACKED(m_class, m_item, m_type, m_place)                                                                       \
	PackedArray<m_class, m_item, GDEXTENSION_VARIANT_TYPE_##m_type, &EngineInterface::m_place##_operator_index,        \
			&EngineInterface::m_place##_operator_index_const>

class PackedByteArray : public PACKED(PackedByteArray, uint8_t, PACKED_BYTE_ARRAY, packed_byte_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_byte_array_members.hpp>
};

class PackedInt32Array : public PACKED(PackedInt32Array, int32_t, PACKED_INT32_ARRAY, packed_int32_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_int32_array_members.hpp>
};

class PackedInt64Array : public PACKED(PackedInt64Array, int64_t, PACKED_INT64_ARRAY, packed_int64_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_int64_array_members.hpp>
};

class PackedFloat32Array : public PACKED(PackedFloat32Array, float, PACKED_FLOAT32_ARRAY, packed_float32_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_float32_array_members.hpp>
};

class PackedFloat64Array : public PACKED(PackedFloat64Array, double, PACKED_FLOAT64_ARRAY, packed_float64_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_float64_array_members.hpp>
};

class PackedStringArray : public PACKED(PackedStringArray, String, PACKED_STRING_ARRAY, packed_string_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_string_array_members.hpp>
};

class PackedVector2Array : public PACKED(PackedVector2Array, Vector2, PACKED_VECTOR2_ARRAY, packed_vector2_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_vector2_array_members.hpp>
};

class PackedVector3Array : public PACKED(PackedVector3Array, Vector3, PACKED_VECTOR3_ARRAY, packed_vector3_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_vector3_array_members.hpp>
};

class PackedColorArray : public PACKED(PackedColorArray, Color, PACKED_COLOR_ARRAY, packed_color_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_color_array_members.hpp>
};

class PackedVector4Array : public PACKED(PackedVector4Array, Vector4, PACKED_VECTOR4_ARRAY, packed_vector4_array) {
public:
	using PackedArray::PackedArray;
#include <godot_cpp/variant/packed_vector4_array_members.hpp>
};

#undef PACKED

} // namespace godot
