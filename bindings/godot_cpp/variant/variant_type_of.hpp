/*
 * Answers at compile time which type of the engine a C++ type belongs to, and which class name
 * goes with an object type. Typed containers use both answers to describe their elements. The
 * tests form one chain in which the first match wins, so their order matters.
 */
#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <type_traits>

namespace godot {

// The engine's type for a C++ type. Objects are whatever is left.
template <typename T>
constexpr Variant::Type variant_type_of() {
	using P = std::remove_cv_t<std::remove_reference_t<T>>;
	// NIL stands for no fixed type as well as for no value, which is why Variant and void share
	// it.
	if constexpr (std::is_same_v<P, Variant> || std::is_void_v<P>) {
		return Variant::NIL;
	} else if constexpr (std::is_same_v<P, bool>) {
		// Has to come before the integers, since bool counts as an integral type in C++.
		return Variant::BOOL;
	} else if constexpr (std::is_integral_v<P> || std::is_enum_v<P> || std::is_same_v<P, ObjectID>) {
		return Variant::INT;
	} else if constexpr (std::is_floating_point_v<P>) {
		return Variant::FLOAT;
	}
// Adds one link to the chain. It matches the exact class, so a type derived from one of these goes
// on to the tests below.
#define TYPE_OF(m_class, m_type)                                                                                       \
	else if constexpr (std::is_same_v<P, m_class>) {                                                                   \
		return Variant::m_type;                                                                                        \
	}
	TYPE_OF(String, STRING)
	TYPE_OF(Vector2, VECTOR2)
	TYPE_OF(Vector2i, VECTOR2I)
	TYPE_OF(Rect2, RECT2)
	TYPE_OF(Rect2i, RECT2I)
	TYPE_OF(Vector3, VECTOR3)
	TYPE_OF(Vector3i, VECTOR3I)
	TYPE_OF(Transform2D, TRANSFORM2D)
	TYPE_OF(Vector4, VECTOR4)
	TYPE_OF(Vector4i, VECTOR4I)
	TYPE_OF(Plane, PLANE)
	TYPE_OF(Quaternion, QUATERNION)
	TYPE_OF(AABB, AABB)
	TYPE_OF(Basis, BASIS)
	TYPE_OF(Transform3D, TRANSFORM3D)
	TYPE_OF(Projection, PROJECTION)
	TYPE_OF(Color, COLOR)
	TYPE_OF(StringName, STRING_NAME)
	TYPE_OF(NodePath, NODE_PATH)
	TYPE_OF(RID, RID)
	TYPE_OF(Callable, CALLABLE)
	TYPE_OF(Signal, SIGNAL)
	TYPE_OF(PackedByteArray, PACKED_BYTE_ARRAY)
	TYPE_OF(PackedInt32Array, PACKED_INT32_ARRAY)
	TYPE_OF(PackedInt64Array, PACKED_INT64_ARRAY)
	TYPE_OF(PackedFloat32Array, PACKED_FLOAT32_ARRAY)
	TYPE_OF(PackedFloat64Array, PACKED_FLOAT64_ARRAY)
	TYPE_OF(PackedStringArray, PACKED_STRING_ARRAY)
	TYPE_OF(PackedVector2Array, PACKED_VECTOR2_ARRAY)
	TYPE_OF(PackedVector3Array, PACKED_VECTOR3_ARRAY)
	TYPE_OF(PackedColorArray, PACKED_COLOR_ARRAY)
	TYPE_OF(PackedVector4Array, PACKED_VECTOR4_ARRAY)
#undef TYPE_OF
	else if constexpr (std::is_base_of_v<Dictionary, P>) {
		// Tests for a base class, so that a TypedDictionary is found too.
		return Variant::DICTIONARY;
	}
	else if constexpr (std::is_base_of_v<Array, P>) {
		return Variant::ARRAY;
	}
	else {
		// Reached by pointers and Ref, but also by a type that nobody has listed above.
		return Variant::OBJECT;
	}
}

template <typename T>
class Ref;
// Peels off the pointer to reach the class: Node * gives Node. The version for Ref gives the class
// it refers to.
template <typename T>
struct ClassWithin {
	using Type = std::remove_pointer_t<T>;
};
template <typename T>
struct ClassWithin<Ref<T>> {
	using Type = T;
};

// The class that a list of objects is limited to; empty for other types.
template <typename T>
StringName class_name_of() {
	// Decided at compile time, so a type like String is never asked for get_class_static(), which
	// would not compile.
	if constexpr (variant_type_of<T>() == Variant::OBJECT) {
		return ClassWithin<T>::Type::get_class_static();
	} else {
		return StringName();
	}
}

} // namespace godot
