/*
 * Fills, copies, frees, compares and hashes the storage of a Variant, guided by its type tag.
 * Boxed classes live in a counted box that copies share, others stand in the storage itself, and
 * an object is kept as an id with a pointer. make or make_object begins a value, copy adds a
 * holder and destroy takes one away, so these have to stay in balance. Comparing comes in several
 * strengths, and recursive_hash has to agree with hash_compare for values to work as keys.
 */
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/hashfuncs.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <core/call_error.hpp>
#include <core/variant_internal.hpp>

// What a Variant holds and how it is compared. Conversions stand in variant_convert.cpp, operators in variant_op.cpp,
// members and entries in variant_access.cpp, methods and constructors in variant_call.cpp.

namespace godot {

// Nothing here frees a former value, so the storage must be empty or already destroyed. The tag is
// set along with the value, since the other functions pick the class by it.
template <typename T>
void Variant::make(Type p_type, const T &p_value) {
	type = p_type;
	if constexpr (is_boxed<T>) {
		as_pointer = new VariantBox<T>(p_value);
	} else {
		memset(memory, 0, sizeof(memory));
		new (memory) T(p_value);
	}
}

#define MAKE(m_type, m_class)                                                                                          \
	Variant::Variant(const m_class &p_value) {                                                                         \
		make(m_type, p_value);                                                                                         \
	}
MAKE(STRING, String)
MAKE(STRING_NAME, StringName)
MAKE(NODE_PATH, NodePath)
MAKE(VECTOR2, Vector2)
MAKE(VECTOR2I, Vector2i)
MAKE(RECT2, Rect2)
MAKE(RECT2I, Rect2i)
MAKE(VECTOR3, Vector3)
MAKE(VECTOR3I, Vector3i)
MAKE(TRANSFORM2D, Transform2D)
MAKE(VECTOR4, Vector4)
MAKE(VECTOR4I, Vector4i)
MAKE(PLANE, Plane)
MAKE(QUATERNION, Quaternion)
MAKE(AABB, ::godot::AABB)
MAKE(BASIS, Basis)
MAKE(TRANSFORM3D, Transform3D)
MAKE(PROJECTION, Projection)
MAKE(COLOR, Color)
MAKE(RID, ::godot::RID)
MAKE(CALLABLE, Callable)
MAKE(SIGNAL, Signal)
MAKE(DICTIONARY, Dictionary)
MAKE(ARRAY, Array)
EACH_PACKED_TYPE(MAKE)
#undef MAKE

Variant::Variant(const char *p_value) : Variant(String(p_value)) {}
Variant::Variant(const char32_t *p_value) : Variant(String(p_value)) {}

Variant::Variant(const Object *p_value) {
	make_object(p_value);
}
// Without an object the result still has the type OBJECT, with id 0 and a null pointer. The same
// is left when init_ref fails, because the fields are cleared before anything is tried.
void Variant::make_object(const Object *p_object) {
	type = OBJECT;
	as_object = { 0, nullptr };
	if (!p_object) {
		return;
	}
	const ObjectID id(p_object->get_instance_id());
	Object *object = const_cast<Object *>(p_object);
	// One whose last reference is just going can't be held any more.
	if (!id.is_ref_counted() || static_cast<RefCounted *>(object)->init_ref()) {
		as_object = { id, object };
	}
}
// Only for counted objects, as the cast is unchecked; destroy looks at the id first. unreference
// tells whether that was the last reference, and then the object is deleted here.
void Variant::release_object(Object *p_object) {
	RefCounted *counted = static_cast<RefCounted *>(p_object);
	if (counted->unreference()) {
		memdelete(counted);
	}
}

// type has to be that of p_other already, as it is read here but not written, and the storage must
// hold no live value.
void Variant::copy(const Variant &p_other) {
	if (type == OBJECT) {
		as_object = p_other.as_object;
		// The other Variant holds a reference of its own, so a plain reference() is enough,
		// without the test that make_object needs.
		if (as_object.object && ObjectID(as_object.id).is_ref_counted()) {
			static_cast<RefCounted *>(as_object.object)->reference();
		}
		return;
	}
	visit_variant(p_other, [&](const auto &...p_value) {
		if constexpr (sizeof...(p_value) == 1) {
			using T = std::decay_t<decltype((p_value, ...))>;
			if constexpr (is_boxed<T>) {
				as_pointer = p_other.as_pointer;
				// Copying a boxed value only adds a holder, so both Variants see the same T.
				// Relaxed order will do, since p_other keeps the box alive meanwhile.
				static_cast<VariantBox<T> *>(as_pointer)->holders.fetch_add(1, std::memory_order_relaxed);
			} else {
				new (memory) T(p_value...);
			}
		}
	});
}

// The tag stays as it was, so a new value or tag has to be set before the Variant is used or
// destroyed again.
void Variant::destroy() {
	if (type == OBJECT) {
		if (as_object.object && ObjectID(as_object.id).is_ref_counted()) {
			release_object(as_object.object);
		}
		return;
	}
	visit_variant(*this, [this](const auto &...p_value) {
		if constexpr (sizeof...(p_value) == 1) {
			using T = std::decay_t<decltype((p_value, ...))>;
			if constexpr (is_boxed<T>) {
				VariantBox<T> *box = static_cast<VariantBox<T> *>(as_pointer);
				// fetch_sub gives the count before it, so with two holders the first gets 2 and
				// leaves the box, the second gets 1 and deletes it. Release and acquire make
				// earlier writes by other holders visible to the one that deletes.
				if (box->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) {
					delete box;
				}
			} else {
				in_place<T>().~T();
			}
		}
	});
}

// A counted object can't go while this Variant holds its reference, so its pointer is used as it
// is. Another may have been freed elsewhere, so it is looked up by id, which gives null when it is
// gone.
Object *Variant::get_validated_object() const {
	if (type != OBJECT || !as_object.object) {
		return nullptr;
	}
	return ObjectID(as_object.id).is_ref_counted() ? as_object.object : ObjectDB::get_instance(as_object.id);
}
Object *Variant::get_validated_object_with_check(bool &r_previously_freed) const {
	Object *object = get_validated_object();
	// An id of 0 means that no object was stored, so only a nonzero id without an object counts as
	// freed.
	r_previously_freed = type == OBJECT && as_object.id != 0 && !object;
	return object;
}
Variant::operator Object *() const {
	bool is_freed = false;
	Object *object = get_validated_object_with_check(is_freed);
	if (is_freed) {
		_crash("A freed object is taken out of a Variant, which gives a dangling pointer.");
	}
	return object;
}
Variant::operator ObjectID() const {
	return type == INT ? ObjectID(as_int) : ObjectID(type == OBJECT ? as_object.id : 0);
}
bool Variant::is_null() const {
	return type == NIL || (type == OBJECT && !get_validated_object());
}
bool Variant::is_ref_counted() const {
	return type == OBJECT && as_object.object && ObjectID(as_object.id).is_ref_counted();
}

bool Variant::booleanize() const {
	if (type == OBJECT) {
		return get_validated_object() != nullptr;
	}
	return visit_variant(*this, [](const auto &...p_value) {
		if constexpr (sizeof...(p_value) == 0) {
			return false;
		} else {
			const auto &value = (p_value, ...);
			using T = std::decay_t<decltype(value)>;
			if constexpr (is_packed_array<T> || std::is_same_v<T, Array> || std::is_same_v<T, Dictionary>) {
				return !value.is_empty();
			} else if constexpr (std::is_same_v<T, Callable> || std::is_same_v<T, Signal>) {
				return !value.is_null();
			} else {
				// Compared with the default of the class and not with zeros: 0 and 0.0 are false,
				// but so is an identity Quaternion, as that is what Quaternion() gives.
				return !(value == T());
			}
		}
	});
}

bool Variant::operator==(const Variant &p_other) const {
	if (type != p_other.type) {
		return false;
	}
	if (type == OBJECT) {
		// All that are gone are alike, as nothing.
		return get_validated_object() == p_other.get_validated_object();
	}
	return visit_variant(*this, [&](const auto &...p_value) {
		if constexpr (sizeof...(p_value) == 0) {
			return true;
		} else {
			return ((p_value == p_other.raw<std::decay_t<decltype(p_value)>>()), ...);
		}
	});
}

bool Variant::operator<(const Variant &p_other) const {
	// Values of different types are ordered by their tags, so a mixed list still has an order.
	// Within a type evaluate decides, and of two values it can't compare neither is less.
	if (type != p_other.type) {
		return type < p_other.type;
	}
	Variant result;
	bool valid = false;
	evaluate(OP_LESS, *this, p_other, result, valid);
	return valid && result.booleanize();
}

// The numbers that a value of several consists of; null for other types.
static const real_t *numbers_in(const Variant &p_value, int &r_count) {
	// The class is read as a plain run of real_t, which relies on its fields lying one after
	// another without gaps. A Vector3 gives 3, a Transform3D 12. r_count is not written when null
	// is returned.
	switch (p_value.get_type()) {
#define NUMBERS(m_type, m_class)                                                                                       \
	case Variant::m_type:                                                                                              \
		r_count = sizeof(m_class) / sizeof(real_t);                                                                    \
		return reinterpret_cast<const real_t *>(&p_value.raw<m_class>());
		NUMBERS(VECTOR2, Vector2)
		NUMBERS(RECT2, Rect2)
		NUMBERS(VECTOR3, Vector3)
		NUMBERS(TRANSFORM2D, Transform2D)
		NUMBERS(VECTOR4, Vector4)
		NUMBERS(PLANE, Plane)
		NUMBERS(QUATERNION, Quaternion)
		NUMBERS(AABB, ::godot::AABB)
		NUMBERS(BASIS, Basis)
		NUMBERS(TRANSFORM3D, Transform3D)
		NUMBERS(PROJECTION, Projection)
		NUMBERS(COLOR, Color)
#undef NUMBERS
		default:
			return nullptr;
	}
}

template <typename T>
static bool same_number(T p_a, T p_b) {
	// NaN is the one number that differs from itself, so the second half lets two of them match.
	return p_a == p_b || (p_a != p_a && p_b != p_b);
}

// Arrays and dictionaries are compared by content, and objects by id alone, so two different freed
// objects differ here although operator== finds them alike. With p_semantic, NaN on both sides
// matches too: Vector2(NAN, 1) fails operator== against itself but passes by the second look at
// its numbers.
bool Variant::hash_compare(const Variant &p_variant, int p_recursion, bool p_semantic) const {
	if (type != p_variant.type) {
		return false;
	}
	if (type == ARRAY) {
		return raw<Array>().recursive_equal(p_variant.raw<Array>(), p_recursion);
	}
	if (type == DICTIONARY) {
		return raw<Dictionary>().recursive_equal(p_variant.raw<Dictionary>(), p_recursion);
	}
	if (type == OBJECT) {
		return as_object.id == p_variant.as_object.id;
	}
	if (*this == p_variant) {
		return true;
	}
	if (!p_semantic) {
		return false;
	}
	if (type == FLOAT) {
		return same_number(as_float, p_variant.as_float);
	}
	int count = 0;
	const real_t *ours = numbers_in(*this, count);
	const real_t *theirs = numbers_in(p_variant, count);
	return ours && std::equal(ours, ours + count, theirs, same_number<real_t>);
}

bool VariantComparator::compare(const Variant &p_lhs, const Variant &p_rhs) {
	// A String and a StringName with the same text count as the same key. For a hash table to find
	// one by the other, recursive_hash has to give both the same value.
	if (p_lhs.get_type() == p_rhs.get_type()) {
		return p_lhs.hash_compare(p_rhs);
	}
	if (p_lhs.get_type() == Variant::STRING_NAME && p_rhs.get_type() == Variant::STRING) {
		return p_lhs.raw<StringName>() == p_rhs.raw<String>();
	}
	return p_lhs.get_type() == Variant::STRING && p_rhs.get_type() == Variant::STRING_NAME &&
			p_rhs.raw<StringName>() == p_lhs.raw<String>();
}

bool Variant::identity_compare(const Variant &p_variant) const {
	if (type != p_variant.type) {
		return false;
	}
	switch (type) {
		case ARRAY:
			return raw<Array>().is_same_instance(p_variant.raw<Array>());
		case DICTIONARY:
			return raw<Dictionary>().is_same_instance(p_variant.raw<Dictionary>());
		default:
			// The packed arrays come last in the enumeration, and two of them are the same only
			// when they share a box; equal contents in two boxes don't suffice. The rest falls
			// back on hash_compare.
			return type >= PACKED_BYTE_ARRAY ? as_pointer == p_variant.as_pointer : hash_compare(p_variant);
	}
}

static uint32_t hash_of(const String &p_text) {
	return p_text.hash();
}
static uint32_t hash_of(const Color &p_color) {
	return p_color.to_rgba32();
}
template <typename T>
static uint32_t hash_of(const T &p_number) {
	if constexpr (std::is_floating_point_v<T>) {
		return hash_murmur3_one_double(p_number);
	} else if constexpr (std::is_integral_v<T>) {
		return hash_one_uint64(uint64_t(p_number));
	} else {
		uint32_t hash = HASH_MURMUR3_SEED;
		for (int i = 0; i < T::AXIS_COUNT; i++) {
			hash = hash_murmur3_one_float(float(p_number[i]), hash);
		}
		return hash_fmix32(hash);
	}
}

// What hash_compare finds equal must hash alike here, so an object goes by its id in both. A
// changed rule in one needs the same change in the other.
int64_t Variant::recursive_hash(int p_recursion) const {
	if (type == OBJECT) {
		return hash_one_uint64(as_object.id);
	}
	int count = 0;
	if (const real_t *numbers = numbers_in(*this, count)) {
		uint32_t hash = HASH_MURMUR3_SEED;
		for (int i = 0; i < count; i++) {
			hash = hash_murmur3_one_real(numbers[i], hash);
		}
		return hash_fmix32(hash);
	}
	return visit_variant(*this, [p_recursion](const auto &...p_value) -> int64_t {
		if constexpr (sizeof...(p_value) == 0) {
			return 0;
		} else {
			const auto &value = (p_value, ...);
			using T = std::decay_t<decltype(value)>;
			if constexpr (std::is_same_v<T, Array> || std::is_same_v<T, Dictionary>) {
				return value.recursive_hash(p_recursion);
			} else if constexpr (is_packed_array<T>) {
				uint32_t hash = HASH_MURMUR3_SEED;
				for (const auto &item : value) {
					hash = hash_murmur3_one_32(hash_of(item), hash);
				}
				return hash_fmix32(hash);
			} else if constexpr (std::is_same_v<T, ::godot::RID>) {
				return hash_one_uint64(uint64_t(value.get_id()));
			} else if constexpr (std::is_same_v<T, Signal>) {
				return hash_murmur3_one_64(uint64_t(value.get_object_id()), value.get_name().hash());
			} else if constexpr (std::is_same_v<T, Rect2i>) {
				return hash_murmur3_one_32(hash_of(value.size), hash_of(value.position));
			} else if constexpr (std::is_same_v<T, StringName> || std::is_same_v<T, NodePath> ||
					std::is_same_v<T, Callable>) {
				return value.hash();
			} else if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, String> || std::is_same_v<T, Vector2i> ||
					std::is_same_v<T, Vector3i> || std::is_same_v<T, Vector4i>) {
				return hash_of(value);
			} else {
				return 0; // The rest consists of numbers.
			}
		}
	});
}

Variant Variant::duplicate(bool p_deep) const {
	return recursive_duplicate(p_deep, 0);
}
Variant Variant::recursive_duplicate(bool p_deep, int p_recursion) const {
	if (type == ARRAY) {
		return raw<Array>().recursive_duplicate(p_deep, p_recursion);
	}
	if (type == DICTIONARY) {
		return raw<Dictionary>().recursive_duplicate(p_deep, p_recursion);
	}
	// A plain copy would share the box of a packed array, so a change through one would show in
	// the other. The remaining types are copied as usual, and an object stays the same object.
	return visit_variant(*this, [this](const auto &...p_value) -> Variant {
		if constexpr (sizeof...(p_value) == 1) {
			if constexpr (is_packed_array<std::decay_t<decltype((p_value, ...))>>) {
				return Variant(p_value...); // In a box of its own.
			}
		}
		return *this;
	});
}

// Indexed by Type, so a name has to stand where its type stands in the enumeration.
static const char *TYPE_NAMES[Variant::VARIANT_MAX] = { "Nil", "bool", "int", "float", "String", "Vector2", "Vector2i",
	"Rect2", "Rect2i", "Vector3", "Vector3i", "Transform2D", "Vector4", "Vector4i", "Plane", "Quaternion", "AABB",
	"Basis", "Transform3D", "Projection", "Color", "StringName", "NodePath", "RID", "Object", "Callable", "Signal",
	"Dictionary", "Array", "PackedByteArray", "PackedInt32Array", "PackedInt64Array", "PackedFloat32Array",
	"PackedFloat64Array", "PackedStringArray", "PackedVector2Array", "PackedVector3Array", "PackedColorArray",
	"PackedVector4Array" };

String Variant::get_type_name(Type p_type) {
	ERR_FAIL_INDEX_V(p_type, VARIANT_MAX, String());
	return TYPE_NAMES[p_type];
}
Variant::Type Variant::get_type_by_name(const String &p_name) {
	for (int i = 0; i < VARIANT_MAX; i++) {
		if (p_name == TYPE_NAMES[i]) {
			return Type(i);
		}
	}
	return VARIANT_MAX;
}

Variant Variant::call_told(const StringName &p_method, const Variant **p_args, int p_argcount) {
	Variant result;
	GDExtensionCallError error = {};
	callp(p_method, p_args, p_argcount, result, error);
	ERR_FAIL_COND_V_MSG(error.error != GDEXTENSION_CALL_OK, Variant(),
			"Error calling method from 'call': " +
					call_error_text(get_validated_object(), p_method, p_args, p_argcount, error) + ".");
	return result;
}

} // namespace godot
