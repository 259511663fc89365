#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <atomic>
#include <type_traits>

namespace godot {

// Every type that a Variant holds as it is, that is all but nil and objects.
// clang-format off
#define EACH_VARIANT_TYPE(m_do) \
	m_do(BOOL, bool) \
	m_do(INT, int64_t) \
	m_do(FLOAT, double) \
	m_do(STRING, String) \
	m_do(VECTOR2, Vector2) \
	m_do(VECTOR2I, Vector2i) \
	m_do(RECT2, Rect2) \
	m_do(RECT2I, Rect2i) \
	m_do(VECTOR3, Vector3) \
	m_do(VECTOR3I, Vector3i) \
	m_do(TRANSFORM2D, Transform2D) \
	m_do(VECTOR4, Vector4) \
	m_do(VECTOR4I, Vector4i) \
	m_do(PLANE, Plane) \
	m_do(QUATERNION, Quaternion) \
	m_do(AABB, ::godot::AABB) \
	m_do(BASIS, Basis) \
	m_do(TRANSFORM3D, Transform3D) \
	m_do(PROJECTION, Projection) \
	m_do(COLOR, Color) \
	m_do(STRING_NAME, StringName) \
	m_do(NODE_PATH, NodePath) \
	m_do(RID, ::godot::RID) \
	m_do(CALLABLE, Callable) \
	m_do(SIGNAL, Signal) \
	m_do(DICTIONARY, Dictionary) \
	m_do(ARRAY, Array) \
	EACH_PACKED_TYPE(m_do)

#define EACH_PACKED_TYPE(m_do) \
	m_do(PACKED_BYTE_ARRAY, PackedByteArray) \
	m_do(PACKED_INT32_ARRAY, PackedInt32Array) \
	m_do(PACKED_INT64_ARRAY, PackedInt64Array) \
	m_do(PACKED_FLOAT32_ARRAY, PackedFloat32Array) \
	m_do(PACKED_FLOAT64_ARRAY, PackedFloat64Array) \
	m_do(PACKED_STRING_ARRAY, PackedStringArray) \
	m_do(PACKED_VECTOR2_ARRAY, PackedVector2Array) \
	m_do(PACKED_VECTOR3_ARRAY, PackedVector3Array) \
	m_do(PACKED_COLOR_ARRAY, PackedColorArray) \
	m_do(PACKED_VECTOR4_ARRAY, PackedVector4Array)
// clang-format on

// What is too large to lie inside. Copies of the Variant share it.
template <typename T>
struct VariantBox {
	std::atomic<uint32_t> holders{ 1 };
	T value;
	explicit VariantBox(const T &p_value) : value(p_value) {}
};

template <typename T>
constexpr bool is_packed_array = false;
#define IS_PACKED(m_type, m_class)                                                                                     \
	template <>                                                                                                        \
	inline constexpr bool is_packed_array<m_class> = true;
EACH_PACKED_TYPE(IS_PACKED)
#undef IS_PACKED

// Packed arrays are boxed too, so that whoever got one from a list or a dictionary writes to the one that is there.
template <typename T>
constexpr bool is_boxed = sizeof(T) > 16 || is_packed_array<T>;

template <typename T>
T &Variant::raw() {
	if constexpr (is_boxed<T>) {
		VariantBox<T> *box = static_cast<VariantBox<T> *>(as_pointer);
		if (!is_packed_array<T> && box->holders.load(std::memory_order_acquire) != 1) {
			// Whoever shares a transform has a copy of his own.
			as_pointer = new VariantBox<T>(box->value);
			if (box->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) {
				delete box;
			}
		}
		return static_cast<VariantBox<T> *>(as_pointer)->value;
	} else {
		return in_place<T>();
	}
}

template <typename T>
const T &Variant::raw() const {
	if constexpr (is_boxed<T>) {
		return static_cast<const VariantBox<T> *>(as_pointer)->value;
	} else {
		return in_place<T>();
	}
}

// Fills %s, %d and their like with one value or a list of them. False, and the reason, where they don't suit.
bool format_text(const String &p_text, const Variant &p_values, String &r_text);

// Calls p_function with the value itself; for nil and objects, which have none, with nothing.
template <typename F>
decltype(auto) visit_variant(const Variant &p_value, F p_function) {
	switch (p_value.get_type()) {
#define VISIT(m_type, m_class)                                                                                         \
	case Variant::m_type:                                                                                              \
		return p_function(p_value.raw<m_class>());
		EACH_VARIANT_TYPE(VISIT)
#undef VISIT
		default:
			return p_function();
	}
}

} // namespace godot
