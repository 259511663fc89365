/*
 * Holds any one value of the engine in 24 bytes laid out as the engine expects. C++ values come in
 * through constructors and go out through conversion operators, both of which rest on make() and
 * give(). Copies and destruction go through the engine, while moves only swap bytes and leave the
 * source to be destroyed as usual. Calls by name pack their arguments with VariantArguments and
 * pass them to callp().
 */
#pragma once

#include <godot_cpp/core/engine_interface.hpp>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/builtin_types.hpp>

#include <array>

namespace godot {

class Object;

// Any value.
class Variant {
public:
	// The numbers are cast to and from the engine's own type numbers, so order and values must
	// match its list. They also index the conversion tables and decide how values of different
	// types sort.
	enum Type {
		NIL,
		BOOL,
		INT,
		FLOAT,
		STRING,
		VECTOR2,
		VECTOR2I,
		RECT2,
		RECT2I,
		VECTOR3,
		VECTOR3I,
		TRANSFORM2D,
		VECTOR4,
		VECTOR4I,
		PLANE,
		QUATERNION,
		AABB,
		BASIS,
		TRANSFORM3D,
		PROJECTION,
		COLOR,
		STRING_NAME,
		NODE_PATH,
		RID,
		OBJECT,
		CALLABLE,
		SIGNAL,
		DICTIONARY,
		ARRAY,
		PACKED_BYTE_ARRAY,
		PACKED_INT32_ARRAY,
		PACKED_INT64_ARRAY,
		PACKED_FLOAT32_ARRAY,
		PACKED_FLOAT64_ARRAY,
		PACKED_STRING_ARRAY,
		PACKED_VECTOR2_ARRAY,
		PACKED_VECTOR3_ARRAY,
		PACKED_COLOR_ARRAY,
		PACKED_VECTOR4_ARRAY,
		// Not a type but the length of the tables, so a new type must go before it.
		VARIANT_MAX
	};

	// Cast straight to the engine's operator numbers by evaluate(), so the order here must be the
	// same.
	enum Operator {
		OP_EQUAL,
		OP_NOT_EQUAL,
		OP_LESS,
		OP_LESS_EQUAL,
		OP_GREATER,
		OP_GREATER_EQUAL,
		OP_ADD,
		OP_SUBTRACT,
		OP_MULTIPLY,
		OP_DIVIDE,
		OP_NEGATE,
		OP_POSITIVE,
		OP_MODULE,
		OP_POWER,
		OP_SHIFT_LEFT,
		OP_SHIFT_RIGHT,
		OP_BIT_AND,
		OP_BIT_OR,
		OP_BIT_XOR,
		OP_BIT_NEGATE,
		OP_AND,
		OP_OR,
		OP_XOR,
		OP_NOT,
		OP_IN,
		OP_MAX
	};

private:
	// All zeros is NIL, which is why the default constructor needs no call to the engine and why
	// swapping with a new Variant empties the other one.
	alignas(8) unsigned char bytes[24] = {};

	// For constructors only: it doesn't free an earlier value.
	void make(Type p_type, const void *p_value);
	void give(Type p_type, void *r_value) const;
	// The engine makes the value in memory that holds none yet.
	template <typename T>
	T given(Type p_type) const {
		// The union keeps the constructor of T from running. Otherwise the engine would write over
		// a living value, and whatever that one owned would be lost.
		struct Given {
			union {
				T value;
			};
			Given() {}
			// C++ doesn't destroy a union member by itself. This runs after the value has been
			// moved out, and it relies on give() having made one.
			~Given() { value.~T(); }
		} given;
		give(p_type, &given.value);
		return std::move(given.value);
	}

public:
	Variant() = default;
	Variant(std::nullptr_t) {}
	Variant(const Variant &p_other);
	// The bytes start as NIL, so after the swap p_other is NIL and can be destroyed or given a new
	// value.
	Variant(Variant &&p_other) noexcept { swap(p_other); }
	Variant(bool p_value);
	Variant(int64_t p_value);
	Variant(long long p_value) : Variant(int64_t(p_value)) {}
	Variant(int p_value) : Variant(int64_t(p_value)) {}
	// INT is signed, so a number above the signed range is stored as a negative one: the largest
	// unsigned 64-bit value becomes -1. Reading it back as uint64_t restores it.
	Variant(unsigned long long p_value) : Variant(int64_t(p_value)) {}
	Variant(unsigned long p_value) : Variant(int64_t(p_value)) {}
	Variant(unsigned int p_value) : Variant(int64_t(p_value)) {}
	Variant(double p_value);
	Variant(float p_value) : Variant(double(p_value)) {}
	// Stored as a plain INT, which operator ObjectID() takes as an id again.
	Variant(const ObjectID &p_id) : Variant(int64_t(uint64_t(p_id))) {}
	Variant(const char *p_value);
	Variant(const char32_t *p_value);
	Variant(const String &p_value);
	Variant(const StringName &p_value);
	Variant(const NodePath &p_value);
	Variant(const Vector2 &p_value);
	Variant(const Vector2i &p_value);
	Variant(const Rect2 &p_value);
	Variant(const Rect2i &p_value);
	Variant(const Vector3 &p_value);
	Variant(const Vector3i &p_value);
	Variant(const Transform2D &p_value);
	Variant(const Vector4 &p_value);
	Variant(const Vector4i &p_value);
	Variant(const Plane &p_value);
	Variant(const Quaternion &p_value);
	Variant(const ::godot::AABB &p_value);
	Variant(const Basis &p_value);
	Variant(const Transform3D &p_value);
	Variant(const Projection &p_value);
	Variant(const Color &p_value);
	Variant(const ::godot::RID &p_value);
	Variant(const Object *p_value);
	// A pointer to anything else, or to a class that is only declared, would become a bool.
	template <typename T,
			std::enable_if_t<!std::is_convertible_v<T *, const Object *> && !std::is_convertible_v<T *, const char *>,
					int> = 0>
	Variant(T *p_value) = delete;
	Variant(const Callable &p_value);
	Variant(const Signal &p_value);
	Variant(const Dictionary &p_value);
	Variant(const Array &p_value);
	Variant(const PackedByteArray &p_value);
	Variant(const PackedInt32Array &p_value);
	Variant(const PackedInt64Array &p_value);
	Variant(const PackedFloat32Array &p_value);
	Variant(const PackedFloat64Array &p_value);
	Variant(const PackedStringArray &p_value);
	Variant(const PackedVector2Array &p_value);
	Variant(const PackedVector3Array &p_value);
	Variant(const PackedColorArray &p_value);
	Variant(const PackedVector4Array &p_value);
	~Variant();

	Variant &operator=(const Variant &p_other) {
		// Copying first keeps assignment to itself sound. The old value leaves with the local copy
		// at the end.
		Variant copy(p_other);
		swap(copy);
		return *this;
	}
	// The old value goes last: what it frees may look at this one.
	Variant &operator=(Variant &&p_other) noexcept {
		// Also holds for a move onto itself: the value waits in the local while this one is NIL,
		// and the swap brings it back.
		Variant taken(std::move(p_other));
		swap(taken);
		return *this;
	}
	// Exchanges ownership without the engine, so no count changes and nothing is made or freed.
	void swap(Variant &p_other) noexcept {
		unsigned char kept[sizeof(bytes)];
		memcpy(kept, bytes, sizeof(bytes));
		memcpy(bytes, p_other.bytes, sizeof(bytes));
		memcpy(p_other.bytes, kept, sizeof(bytes));
	}
	// Drops const because the engine's functions differ in what they ask for. Whoever calls it on
	// a const Variant must not write through the pointer.
	void *_native_ptr() const { return const_cast<unsigned char *>(bytes); }

	// Gives the truth of any value, so it doesn't need to hold a BOOL.
	operator bool() const { return booleanize(); }
	operator int64_t() const;
	operator int32_t() const { return int32_t(int64_t(*this)); }
	operator int16_t() const { return int16_t(int64_t(*this)); }
	operator int8_t() const { return int8_t(int64_t(*this)); }
	operator uint64_t() const { return uint64_t(int64_t(*this)); }
	operator uint32_t() const { return uint32_t(int64_t(*this)); }
	operator uint16_t() const { return uint16_t(int64_t(*this)); }
	// The narrower integers pass through 64 bits and keep the low ones, without a range check: 300
	// read as uint8_t gives 44.
	operator uint8_t() const { return uint8_t(int64_t(*this)); }
	operator double() const;
	operator float() const { return float(double(*this)); }
	operator String() const;
	operator StringName() const;
	operator NodePath() const;
	operator Vector2() const;
	operator Vector2i() const;
	operator Rect2() const;
	operator Rect2i() const;
	operator Vector3() const;
	operator Vector3i() const;
	operator Transform2D() const;
	operator Vector4() const;
	operator Vector4i() const;
	operator Plane() const;
	operator Quaternion() const;
	operator ::godot::AABB() const;
	operator Basis() const;
	operator Transform3D() const;
	operator Projection() const;
	operator Color() const;
	operator ::godot::RID() const;
	// Only of an object that is still there: get_validated_object() is for one that may have been freed.
	operator Object *() const;
	// Stays readable once the object is freed.
	operator ObjectID() const;
	operator Callable() const;
	operator Signal() const;
	operator Dictionary() const;
	operator Array() const;
	operator PackedByteArray() const;
	operator PackedInt32Array() const;
	operator PackedInt64Array() const;
	operator PackedFloat32Array() const;
	operator PackedFloat64Array() const;
	operator PackedStringArray() const;
	operator PackedVector2Array() const;
	operator PackedVector3Array() const;
	operator PackedColorArray() const;
	operator PackedVector4Array() const;

	Type get_type() const;
	Object *get_validated_object() const;
	// The old value is freed only after this one has become NIL.
	void clear() { *this = Variant(); }

	template <typename... Args>
	Variant call(const StringName &p_method, const Args &...p_args);
	void callp(const StringName &p_method, const Variant **p_args, int p_argcount, Variant &r_ret,
			GDExtensionCallError &r_error);

	static void evaluate(const Operator &p_op, const Variant &p_a, const Variant &p_b, Variant &r_ret, bool &r_valid);

	void set(const Variant &p_key, const Variant &p_value, bool *r_valid = nullptr);
	void set_named(const StringName &p_name, const Variant &p_value, bool &r_valid);
	void set_indexed(int64_t p_index, const Variant &p_value, bool &r_valid, bool &r_oob);
	void set_keyed(const Variant &p_key, const Variant &p_value, bool &r_valid);
	Variant get(const Variant &p_key, bool *r_valid = nullptr) const;
	Variant get_named(const StringName &p_name, bool &r_valid) const;
	Variant get_indexed(int64_t p_index, bool &r_valid, bool &r_oob) const;
	Variant get_keyed(const Variant &p_key, bool &r_valid) const;
	bool in(const Variant &p_index, bool *r_valid = nullptr) const;

	bool operator==(const Variant &p_other) const;
	bool operator!=(const Variant &p_other) const { return !(*this == p_other); }
	// By type first, then by value: for sorting.
	bool operator<(const Variant &p_other) const;
	// The equality that belongs with hash(), as used by VariantComparator. Operator == asks the
	// engine's OP_EQUAL instead.
	bool hash_compare(const Variant &p_variant) const;
	int64_t hash() const;
	int64_t recursive_hash(int p_recursion) const;
	bool booleanize() const;
	String stringify() const;
	Variant duplicate(bool p_deep = false) const;

	static String get_type_name(Type p_type);
	static bool can_convert(Type p_from, Type p_to);
	static bool can_convert_strict(Type p_from, Type p_to);
	bool has_method(const StringName &p_method) const;
	bool has_key(const Variant &p_key, bool *r_valid = nullptr) const;
};

// The engine reads and writes a whole value of its own in this memory, so another member or a
// virtual method would break every exchange with it.
static_assert(sizeof(Variant) == 24);

struct VariantHasher {
	// Drops the upper half of the 64-bit result, so different values may share a hash and
	// VariantComparator has to tell them apart.
	static uint32_t hash(const Variant &p_variant) { return uint32_t(p_variant.hash()); }
};
struct VariantComparator {
	static bool compare(const Variant &p_lhs, const Variant &p_rhs) { return p_lhs.hash_compare(p_rhs); }
};

// The arguments of a call by name: values, and pointers to them.
template <typename... Args>
struct VariantArguments {
	// One more than there are arguments, so that a call without any still has an element to point
	// to. With two arguments there are three values, and count() says 2.
	std::array<Variant, sizeof...(Args) + 1> values;
	std::array<const Variant *, sizeof...(Args) + 1> pointers;

	// The pointers lead into this same object, so use it where it was built: in a copy they would
	// still lead to the first one.
	explicit VariantArguments(const Args &...p_args) : values{ Variant(p_args)..., Variant() } {
		for (size_t i = 0; i < values.size(); i++) {
			pointers[i] = &values[i];
		}
	}
	const Variant **ptr() { return pointers.data(); }
	static constexpr int count() { return int(sizeof...(Args)); }
};

template <typename... Args>
Variant Variant::call(const StringName &p_method, const Args &...p_args) {
	// Has to outlive callp(), which reads the arguments through pointers into it. The error stays
	// in this function, so a caller who needs to know whether the call worked should use callp().
	VariantArguments<Args...> args(p_args...);
	Variant result;
	GDExtensionCallError error = {};
	callp(p_method, args.ptr(), args.count(), result, error);
	return result;
}

template <typename... Args>
String vformat(const String &p_text, const Args &...p_args) {
	// The arguments become an Array, because String's % operator takes the values for its
	// placeholders as one list.
	return p_text % Array::make(p_args...);
}

} // namespace godot
