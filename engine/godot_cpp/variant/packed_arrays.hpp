/*
 * Declares the typed arrays for bytes, integers, floating-point numbers, text, vectors and colours
 * as thin classes over one template, PackedArray. Each class hands itself and its element type to
 * that base and takes over the base's constructors. Each also declares a constructor from an
 * Array, so an untyped list can become a packed one. The byte array adds ways to turn its bytes
 * into text.
 */
#pragma once

#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/packed_array.hpp>
#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector3.hpp>
#include <godot_cpp/variant/vector4.hpp>

namespace godot {

class PackedByteArray : public PackedArray<PackedByteArray, uint8_t> {
public:
	using PackedArray::PackedArray;
	// Declaring the constructor from an Array stops the language from supplying a default one, and
	// inheriting constructors doesn't bring it either. Without this line, here and in the classes
	// below, an empty array couldn't be declared.
	PackedByteArray() = default;
	// Not explicit, so an Array can be given where this type is expected.
	PackedByteArray(const Array &p_from);

	String get_string_from_ascii() const;
	String get_string_from_utf8() const;
	String hex_encode() const;
};

class PackedInt32Array : public PackedArray<PackedInt32Array, int32_t> {
public:
	using PackedArray::PackedArray;
	PackedInt32Array() = default;
	PackedInt32Array(const Array &p_from);
};

class PackedInt64Array : public PackedArray<PackedInt64Array, int64_t> {
public:
	using PackedArray::PackedArray;
	PackedInt64Array() = default;
	PackedInt64Array(const Array &p_from);
};

class PackedFloat32Array : public PackedArray<PackedFloat32Array, float> {
public:
	using PackedArray::PackedArray;
	PackedFloat32Array() = default;
	PackedFloat32Array(const Array &p_from);
};

class PackedFloat64Array : public PackedArray<PackedFloat64Array, double> {
public:
	using PackedArray::PackedArray;
	PackedFloat64Array() = default;
	PackedFloat64Array(const Array &p_from);
};

class PackedStringArray : public PackedArray<PackedStringArray, String> {
public:
	using PackedArray::PackedArray;
	PackedStringArray() = default;
	PackedStringArray(const Array &p_from);
};

class PackedVector2Array : public PackedArray<PackedVector2Array, Vector2> {
public:
	using PackedArray::PackedArray;
	PackedVector2Array() = default;
	PackedVector2Array(const Array &p_from);
};

class PackedVector3Array : public PackedArray<PackedVector3Array, Vector3> {
public:
	using PackedArray::PackedArray;
	PackedVector3Array() = default;
	PackedVector3Array(const Array &p_from);
};

class PackedColorArray : public PackedArray<PackedColorArray, Color> {
public:
	using PackedArray::PackedArray;
	PackedColorArray() = default;
	PackedColorArray(const Array &p_from);
};

class PackedVector4Array : public PackedArray<PackedVector4Array, Vector4> {
public:
	using PackedArray::PackedArray;
	PackedVector4Array() = default;
	PackedVector4Array(const Array &p_from);
};

} // namespace godot
