/*
 * Carries out the work of Variant by passing its raw bytes to functions of the engine. Building
 * from a C++ value and reading one back go through two tables of function pointers, one entry for
 * each type, fetched together at the first conversion. Results are written to a fresh local
 * Variant and handed over afterwards, which lets the caller pass the same Variant as input and
 * output. The engine's flags arrive as GDExtensionBool and are copied into a C++ bool.
 */
#include <godot_cpp/core/object.hpp>

namespace godot {

// What each type is made from and turned into. The engine tells it once.
struct Conversions {
	// Both tables are indexed by Variant::Type. The entry for NIL stays null, so neither make()
	// nor give() may be called with that type.
	GDExtensionVariantFromTypeConstructorFunc make[Variant::VARIANT_MAX] = {};
	GDExtensionTypeFromVariantConstructorFunc give[Variant::VARIANT_MAX] = {};

	Conversions() {
		// Starts after NIL, which has no C++ value to convert: a default Variant stands for it.
		for (int type = Variant::NIL + 1; type < Variant::VARIANT_MAX; type++) {
			make[type] = engine.get_variant_from_type_constructor(GDExtensionVariantType(type));
			give[type] = engine.get_variant_to_type_constructor(GDExtensionVariantType(type));
		}
	}
};
static const Conversions &conversions() {
	// Filled at the first conversion, not when the library loads, so the engine's functions must
	// have been fetched by then. C++ runs this initialisation once, even if several threads arrive
	// together.
	static const Conversions told;
	return told;
}

// Writes over the bytes without destroying what they held, so it belongs in constructors, where
// they still hold nothing. The cast is there because the engine's function takes a pointer that
// isn't const.
void Variant::make(Type p_type, const void *p_value) {
	conversions().make[p_type](bytes, const_cast<void *>(p_value));
}
// The reverse of make(): r_value must point to memory that is large enough for the type and holds
// no living value.
void Variant::give(Type p_type, void *r_value) const {
	conversions().give[p_type](r_value, _native_ptr());
}

Variant::Variant(const Variant &p_other) {
	// The engine has to make the copy, since the bytes may refer to shared data. Copied as they
	// are, they would leave two owners where one is counted.
	engine.variant_new_copy(bytes, p_other.bytes);
}
Variant::~Variant() {
	engine.variant_destroy(bytes);
}

Variant::Variant(bool p_value) {
	// The engine reads its own boolean type through the pointer, so the C++ bool is converted
	// before its address is taken.
	const GDExtensionBool value = p_value;
	make(BOOL, &value);
}
Variant::Variant(int64_t p_value) {
	make(INT, &p_value);
}
Variant::Variant(double p_value) {
	make(FLOAT, &p_value);
}
Variant::Variant(const char *p_value) : Variant(String(p_value)) {}
Variant::Variant(const char32_t *p_value) : Variant(String(p_value)) {}
Variant::Variant(const Object *p_value) {
	// What is stored is the engine's object, not the C++ wrapper around it, and make() wants the
	// address of that pointer.
	GDExtensionObjectPtr object = engine_pointer(p_value);
	make(OBJECT, &object);
}

Variant::operator int64_t() const {
	return given<int64_t>(INT);
}
Variant::operator double() const {
	return given<double>(FLOAT);
}
// Whatever was there is still told, also where it has been freed.
Variant::operator Object *() const {
	// Takes the engine's pointer out and goes from it to the C++ wrapper, the opposite way to the
	// constructor.
	return static_cast<Object *>(wrapper_of(given<GDExtensionObjectPtr>(OBJECT)));
}
Variant::operator ObjectID() const {
	// The constructor from ObjectID stores an INT, so an INT is read back as the id itself. Other
	// types are asked for the id of the object they hold.
	return get_type() == INT ? ObjectID(int64_t(*this)) : ObjectID(engine.variant_get_object_instance_id(bytes));
}
Object *Variant::get_validated_object() const {
	// Goes by the id and not by the pointer, so an object that has been freed gives null instead
	// of being touched.
	return ObjectDB::get_instance(engine.variant_get_object_instance_id(bytes));
}

// Defines the constructor and the conversion operator for one class. Both must be declared in the
// header, and the type must be the one the engine uses for that class, as the bytes of the value
// are read and written without a check. AABB and RID are written with ::godot:: because inside
// Variant the plain names mean the enumerators.
#define CONVERSION(m_class, m_type)                                                                                    \
	Variant::Variant(const m_class &p_value) {                                                                         \
		make(m_type, &p_value);                                                                                        \
	}                                                                                                                  \
	Variant::operator m_class() const {                                                                                \
		return given<m_class>(m_type);                                                                                 \
	}
CONVERSION(String, STRING)
CONVERSION(Vector2, VECTOR2)
CONVERSION(Vector2i, VECTOR2I)
CONVERSION(Rect2, RECT2)
CONVERSION(Rect2i, RECT2I)
CONVERSION(Vector3, VECTOR3)
CONVERSION(Vector3i, VECTOR3I)
CONVERSION(Transform2D, TRANSFORM2D)
CONVERSION(Vector4, VECTOR4)
CONVERSION(Vector4i, VECTOR4I)
CONVERSION(Plane, PLANE)
CONVERSION(Quaternion, QUATERNION)
CONVERSION(::godot::AABB, AABB)
CONVERSION(Basis, BASIS)
CONVERSION(Transform3D, TRANSFORM3D)
CONVERSION(Projection, PROJECTION)
CONVERSION(Color, COLOR)
CONVERSION(StringName, STRING_NAME)
CONVERSION(NodePath, NODE_PATH)
CONVERSION(::godot::RID, RID)
CONVERSION(Callable, CALLABLE)
CONVERSION(Signal, SIGNAL)
CONVERSION(Dictionary, DICTIONARY)
CONVERSION(Array, ARRAY)
CONVERSION(PackedByteArray, PACKED_BYTE_ARRAY)
CONVERSION(PackedInt32Array, PACKED_INT32_ARRAY)
CONVERSION(PackedInt64Array, PACKED_INT64_ARRAY)
CONVERSION(PackedFloat32Array, PACKED_FLOAT32_ARRAY)
CONVERSION(PackedFloat64Array, PACKED_FLOAT64_ARRAY)
CONVERSION(PackedStringArray, PACKED_STRING_ARRAY)
CONVERSION(PackedVector2Array, PACKED_VECTOR2_ARRAY)
CONVERSION(PackedVector3Array, PACKED_VECTOR3_ARRAY)
CONVERSION(PackedColorArray, PACKED_COLOR_ARRAY)
CONVERSION(PackedVector4Array, PACKED_VECTOR4_ARRAY)
#undef CONVERSION

Variant::Type Variant::get_type() const {
	return Type(engine.variant_get_type(bytes));
}

void Variant::callp(const StringName &p_method, const Variant **p_args, int p_argcount, Variant &r_ret,
		GDExtensionCallError &r_error) {
	Variant result; // It may be this one.
	// The bytes are the only data member, so a pointer to a Variant is also a pointer to its bytes
	// and the array can be passed on as it is.
	engine.variant_call(bytes, p_method._native_ptr(), reinterpret_cast<const void *const *>(p_args), p_argcount,
			result.bytes, &r_error);
	r_ret = std::move(result);
}

void Variant::evaluate(const Operator &p_op, const Variant &p_a, const Variant &p_b, Variant &r_ret, bool &r_valid) {
	Variant result; // It may be one of the two.
	GDExtensionBool valid = false;
	engine.variant_evaluate(GDExtensionVariantOperator(p_op), p_a.bytes, p_b.bytes, result.bytes, &valid);
	r_ret = std::move(result);
	r_valid = valid;
}

// Here r_valid may be null, as it may in get(), in() and has_key(). The named, indexed and keyed
// forms take a reference and write it each time.
void Variant::set(const Variant &p_key, const Variant &p_value, bool *r_valid) {
	GDExtensionBool valid = false;
	engine.variant_set(bytes, p_key.bytes, p_value.bytes, &valid);
	if (r_valid) {
		*r_valid = valid;
	}
}
void Variant::set_named(const StringName &p_name, const Variant &p_value, bool &r_valid) {
	GDExtensionBool valid = false;
	engine.variant_set_named(bytes, p_name._native_ptr(), p_value.bytes, &valid);
	r_valid = valid;
}
void Variant::set_indexed(int64_t p_index, const Variant &p_value, bool &r_valid, bool &r_oob) {
	GDExtensionBool valid = false;
	// Kept apart from valid, so a caller can tell an index out of range from a value that can't be
	// indexed.
	GDExtensionBool outside = false;
	engine.variant_set_indexed(bytes, p_index, p_value.bytes, &valid, &outside);
	r_valid = valid;
	r_oob = outside;
}
void Variant::set_keyed(const Variant &p_key, const Variant &p_value, bool &r_valid) {
	GDExtensionBool valid = false;
	engine.variant_set_keyed(bytes, p_key.bytes, p_value.bytes, &valid);
	r_valid = valid;
}
Variant Variant::get(const Variant &p_key, bool *r_valid) const {
	Variant result;
	GDExtensionBool valid = false;
	engine.variant_get(bytes, p_key.bytes, result.bytes, &valid);
	if (r_valid) {
		*r_valid = valid;
	}
	return result;
}
Variant Variant::get_named(const StringName &p_name, bool &r_valid) const {
	Variant result;
	GDExtensionBool valid = false;
	engine.variant_get_named(bytes, p_name._native_ptr(), result.bytes, &valid);
	r_valid = valid;
	return result;
}
Variant Variant::get_indexed(int64_t p_index, bool &r_valid, bool &r_oob) const {
	Variant result;
	GDExtensionBool valid = false;
	GDExtensionBool outside = false;
	engine.variant_get_indexed(bytes, p_index, result.bytes, &valid, &outside);
	r_valid = valid;
	r_oob = outside;
	return result;
}
Variant Variant::get_keyed(const Variant &p_key, bool &r_valid) const {
	Variant result;
	GDExtensionBool valid = false;
	engine.variant_get_keyed(bytes, p_key.bytes, result.bytes, &valid);
	r_valid = valid;
	return result;
}
bool Variant::in(const Variant &p_index, bool *r_valid) const {
	Variant result;
	bool valid = false;
	// The operands are turned round: the value looked for is on the left of OP_IN and this
	// container on the right.
	evaluate(OP_IN, p_index, *this, result, valid);
	if (r_valid) {
		*r_valid = valid;
	}
	// A pair of types that the operator doesn't know counts as not contained.
	return valid && bool(result);
}

bool Variant::operator==(const Variant &p_other) const {
	// Types are compared before values, so Variant(1) and Variant(1.0) differ here: one is an INT,
	// the other a FLOAT. evaluate() with OP_EQUAL leaves that decision to the engine.
	if (get_type() != p_other.get_type()) {
		return false;
	}
	Variant result;
	bool valid = false;
	evaluate(OP_EQUAL, *this, p_other, result, valid);
	return bool(result);
}
bool Variant::operator<(const Variant &p_other) const {
	if (get_type() != p_other.get_type()) {
		// Follows the order of the enum, so Variant(5) sorts before Variant(1.0), INT coming
		// before FLOAT.
		return get_type() < p_other.get_type();
	}
	Variant result;
	bool valid = false;
	evaluate(OP_LESS, *this, p_other, result, valid);
	// Where a type has no such operator both directions give false, and a sort takes the two
	// values as equivalent.
	return valid && bool(result);
}
bool Variant::hash_compare(const Variant &p_variant) const {
	return engine.variant_hash_compare(bytes, p_variant.bytes);
}
int64_t Variant::hash() const {
	return engine.variant_hash(bytes);
}
int64_t Variant::recursive_hash(int p_recursion) const {
	return engine.variant_recursive_hash(bytes, p_recursion);
}
bool Variant::booleanize() const {
	return engine.variant_booleanize(bytes);
}
String Variant::stringify() const {
	String text;
	engine.variant_stringify(bytes, text._native_ptr());
	return text;
}
Variant Variant::duplicate(bool p_deep) const {
	Variant copy;
	engine.variant_duplicate(bytes, copy.bytes, p_deep);
	return copy;
}

String Variant::get_type_name(Type p_type) {
	String name;
	engine.variant_get_type_name(GDExtensionVariantType(p_type), name._native_ptr());
	return name;
}
bool Variant::can_convert(Type p_from, Type p_to) {
	return engine.variant_can_convert(GDExtensionVariantType(p_from), GDExtensionVariantType(p_to));
}
bool Variant::can_convert_strict(Type p_from, Type p_to) {
	return engine.variant_can_convert_strict(GDExtensionVariantType(p_from), GDExtensionVariantType(p_to));
}
bool Variant::has_method(const StringName &p_method) const {
	return engine.variant_has_method(bytes, p_method._native_ptr());
}
bool Variant::has_key(const Variant &p_key, bool *r_valid) const {
	GDExtensionBool valid = false;
	const bool has = engine.variant_has_key(bytes, p_key.bytes, &valid);
	if (r_valid) {
		*r_valid = valid;
	}
	return has;
}

} // namespace godot
