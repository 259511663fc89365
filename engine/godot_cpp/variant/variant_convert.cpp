/*
 * Turns a Variant into a concrete type and tells beforehand which types may be turned into which.
 * Each conversion operator tests the type tag before it reads the stored value, converts the few
 * related types it knows, and otherwise returns a default value without reporting an error.
 * Vectors pass through a four-number form and arrays through one shared template. The two
 * can_convert functions look at type tags alone and keep their own list, so a new conversion has
 * to be added in both places.
 */
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <core/containers.hpp>
#include <core/variant_internal.hpp>
#include <core/whole_number.hpp>

namespace godot {

Variant::operator int64_t() const {
	switch (type) {
		case BOOL:
			return as_bool;
		case INT:
			return as_int;
		// NaN fails the comparison as well and so gives INT64_MIN. What fits is cut towards zero:
		// 2.9 gives 2 and -2.9 gives -2. The bound is 2^63 because that is the first positive
		// double beyond int64_t.
		case FLOAT:
			// As the processor's own cast: what doesn't fit gives the most negative number, whatever its sign.
			return std::fabs(as_float) < 0x1p63 ? int64_t(as_float) : INT64_MIN;
		case STRING:
			return raw<String>().to_int();
		default:
			return 0;
	}
}
Variant::operator double() const {
	switch (type) {
		case BOOL:
			return as_bool;
		case INT:
			// Above 2^53 not every integer has a double of its own, so large values may be
			// rounded.
			return double(as_int);
		case FLOAT:
			return as_float;
		case STRING:
			return raw<String>().to_float();
		default:
			return 0;
	}
}

Variant::operator String() const {
	return type == STRING ? raw<String>() : stringify();
}
Variant::operator StringName() const {
	return type == STRING_NAME ? raw<StringName>() : type == STRING ? StringName(raw<String>()) : StringName();
}
Variant::operator NodePath() const {
	return type == NODE_PATH ? raw<NodePath>() : is_string() ? NodePath(String(*this)) : NodePath();
}

// Any vector as one of four numbers; what it lacks is 0. False for other types.
static bool as_vector4(const Variant &p_value, Vector4 &r_vector) {
	// On false r_vector is left untouched; the operators below count on that and fill in their
	// zeros beforehand.
	switch (p_value.get_type()) {
		case Variant::VECTOR2: {
			const Vector2 &v = p_value.raw<Vector2>();
			r_vector = Vector4(v.x, v.y, 0, 0);
		} break;
		case Variant::VECTOR2I: {
			const Vector2i &v = p_value.raw<Vector2i>();
			r_vector = Vector4(v.x, v.y, 0, 0);
		} break;
		case Variant::VECTOR3: {
			const Vector3 &v = p_value.raw<Vector3>();
			r_vector = Vector4(v.x, v.y, v.z, 0);
		} break;
		case Variant::VECTOR3I: {
			const Vector3i &v = p_value.raw<Vector3i>();
			r_vector = Vector4(v.x, v.y, v.z, 0);
		} break;
		case Variant::VECTOR4:
			r_vector = p_value.raw<Vector4>();
			break;
		case Variant::VECTOR4I:
			r_vector = p_value.raw<Vector4i>();
			break;
		default:
			return false;
	}
	return true;
}
// The same for whole numbers, which single precision can't all hold.
static bool as_vector4i(const Variant &p_value, Vector4i &r_vector) {
	switch (p_value.get_type()) {
		case Variant::VECTOR2I: {
			const Vector2i &v = p_value.raw<Vector2i>();
			r_vector = Vector4i(v.x, v.y, 0, 0);
		} break;
		case Variant::VECTOR3I: {
			const Vector3i &v = p_value.raw<Vector3i>();
			r_vector = Vector4i(v.x, v.y, v.z, 0);
		} break;
		case Variant::VECTOR4I:
			r_vector = p_value.raw<Vector4i>();
			break;
		// Real vectors arrive here and lose their fractions in the assignment from Vector4 to
		// Vector4i. Whole ones must be caught above, or they would pass through floats and large
		// components would be rounded.
		default: {
			Vector4 vector;
			if (!as_vector4(p_value, vector)) {
				return false;
			}
			r_vector = vector;
		}
	}
	return true;
}

Variant::operator Vector2() const {
	if (type == VECTOR2) {
		return raw<Vector2>();
	}
	// The result of as_vector4 can be ignored, because a value that is no vector leaves these
	// zeros in place. Extra components are dropped and lacking ones are 0: Vector3(1, 2, 3) gives
	// Vector2(1, 2).
	Vector4 v(0, 0, 0, 0);
	as_vector4(*this, v);
	return Vector2(v.x, v.y);
}
Variant::operator Vector3() const {
	if (type == VECTOR3) {
		return raw<Vector3>();
	}
	Vector4 v(0, 0, 0, 0);
	as_vector4(*this, v);
	return Vector3(v.x, v.y, v.z);
}
Variant::operator Vector4() const {
	Vector4 v(0, 0, 0, 0);
	as_vector4(*this, v);
	return v;
}
Variant::operator Vector2i() const {
	Vector4i v;
	as_vector4i(*this, v);
	return Vector2i(v.x, v.y);
}
Variant::operator Vector3i() const {
	Vector4i v;
	as_vector4i(*this, v);
	return Vector3i(v.x, v.y, v.z);
}
Variant::operator Vector4i() const {
	Vector4i v;
	as_vector4i(*this, v);
	return v;
}
Variant::operator Rect2() const {
	return type == RECT2 ? raw<Rect2>() : type == RECT2I ? Rect2(raw<Rect2i>()) : Rect2();
}
Variant::operator Rect2i() const {
	return type == RECT2I ? raw<Rect2i>() : type == RECT2 ? Rect2i(raw<Rect2>()) : Rect2i();
}

Variant::operator Transform2D() const {
	if (type == TRANSFORM2D) {
		return raw<Transform2D>();
	}
	if (type == TRANSFORM3D) {
		// Keeps the x and y parts of the first two axes and of the origin; the third axis and
		// every z are lost.
		const Transform3D &t = raw<Transform3D>();
		const Vector3 x = t.basis.get_column(0);
		const Vector3 y = t.basis.get_column(1);
		return Transform2D(x.x, x.y, y.x, y.y, t.origin.x, t.origin.y);
	}
	return Transform2D();
}
Variant::operator Plane() const {
	return type == PLANE ? raw<Plane>() : Plane();
}
Variant::operator ::godot::AABB() const {
	return type == AABB ? raw<::godot::AABB>() : ::godot::AABB();
}
Variant::operator Quaternion() const {
	return type == QUATERNION	  ? raw<Quaternion>()
			: type == BASIS		  ? raw<Basis>().get_rotation_quaternion()
			: type == TRANSFORM3D ? raw<Transform3D>().basis.get_rotation_quaternion()
								  : Quaternion();
}
Variant::operator Basis() const {
	return type == BASIS		  ? raw<Basis>()
			: type == QUATERNION  ? Basis(raw<Quaternion>())
			: type == TRANSFORM3D ? raw<Transform3D>().basis
								  : Basis();
}
Variant::operator Transform3D() const {
	switch (type) {
		case TRANSFORM3D:
			return raw<Transform3D>();
		case BASIS:
			return Transform3D(raw<Basis>(), Vector3());
		case QUATERNION:
			return Transform3D(Basis(raw<Quaternion>()), Vector3());
		case PROJECTION:
			return raw<Projection>();
		case TRANSFORM2D: {
			// t[0] and t[1] are the axes and t[2] is the origin. The z axis is set to (0, 0, 1),
			// so that the flat transform leaves depth as it is.
			const Transform2D &t = raw<Transform2D>();
			return Transform3D(Vector3(t[0].x, t[0].y, 0), Vector3(t[1].x, t[1].y, 0), Vector3(0, 0, 1),
					Vector3(t[2].x, t[2].y, 0));
		}
		default:
			return Transform3D();
	}
}
Variant::operator Projection() const {
	// Other types go by way of Transform3D, so a Basis, a Quaternion or a Transform2D works too,
	// and an unrelated type ends as the projection of a default transform.
	return type == PROJECTION ? raw<Projection>() : Projection(Transform3D(*this));
}
Variant::operator Color() const {
	// An integer is cut to its low 32 bits before it is read as a colour.
	return type == COLOR	 ? raw<Color>()
			: type == STRING ? Color(raw<String>())
			: type == INT	 ? Color::hex(uint32_t(as_int))
							 : Color();
}
Variant::operator ::godot::RID() const {
	if (type == RID) {
		return raw<::godot::RID>();
	}
	// An object that stands for something on a server knows its number there.
	static const StringName &get_rid = SNAME("get_rid");
	Object *object = get_validated_object();
	if (object && object->has_method(get_rid)) {
		const Variant rid = object->call(get_rid);
		// The method is found by name alone and may return anything, so the type is checked before
		// the raw read.
		return rid.type == RID ? rid.raw<::godot::RID>() : ::godot::RID();
	}
	return ::godot::RID();
}
Variant::operator Callable() const {
	return type == CALLABLE ? raw<Callable>() : Callable();
}
Variant::operator Signal() const {
	return type == SIGNAL ? raw<Signal>() : Signal();
}
Variant::operator Dictionary() const {
	return type == DICTIONARY ? raw<Dictionary>() : Dictionary();
}

template <typename T>
static T converted_array(const Variant &p_value) {
	// The visitor may pass no value at all, which is why the size of the pack is tested first. A
	// value of the wanted type is returned as it is. A packed array of another type goes through
	// Array, so PackedInt32Array to PackedFloat32Array takes two steps and needs no code for the
	// pair. What is no array gives an empty T.
	return visit_variant(p_value, [](const auto &...p_held) -> T {
		if constexpr (sizeof...(p_held) == 1) {
			using Held = std::decay_t<decltype((p_held, ...))>;
			if constexpr (std::is_same_v<Held, T>) {
				return (p_held, ...);
			} else if constexpr (is_packed_array<Held>) {
				return T(Array(p_held...));
			} else if constexpr (std::is_same_v<Held, Array>) {
				return T(p_held...);
			}
		}
		return T();
	});
}
// The body has no use for m_type, but EACH_PACKED_TYPE hands over a type and a class, so the macro
// must take both.
#define CONVERT_ARRAY(m_type, m_class)                                                                                 \
	Variant::operator m_class() const {                                                                                \
		return converted_array<m_class>(*this);                                                                        \
	}
CONVERT_ARRAY(ARRAY, Array)
EACH_PACKED_TYPE(CONVERT_ARRAY)
#undef CONVERT_ARRAY

bool Variant::can_convert(Type p_from, Type p_to) {
	if (can_convert_strict(p_from, p_to)) {
		return true;
	}
	// Pairs among the three number types were accepted above, which leaves text as the only
	// further source.
	if (p_to == BOOL || p_to == INT || p_to == FLOAT) {
		return p_from == STRING;
	}
	return p_to == STRING && p_from != NIL && p_from != OBJECT;
}

// Only what keeps its sense.
bool Variant::can_convert_strict(Type p_from, Type p_to) {
	// NIL as a target accepts every type. This has to come before the next test, so that NIL to
	// NIL is allowed.
	if (p_from == p_to || p_to == NIL) {
		return true;
	}
	if (p_from == NIL) {
		return p_to == OBJECT;
	}
	// Each pair is source first, then target, and holds in that direction only: INT may become
	// COLOR, but COLOR may not become INT. The operators take some pairs that are not listed, such
	// as VECTOR3 to VECTOR2.
	static const std::pair<Type, Type> ALLOWED[] = {
		{ INT, BOOL },
		{ FLOAT, BOOL },
		{ BOOL, INT },
		{ FLOAT, INT },
		{ BOOL, FLOAT },
		{ INT, FLOAT },
		{ STRING_NAME, STRING },
		{ NODE_PATH, STRING },
		{ STRING, STRING_NAME },
		{ STRING, NODE_PATH },
		{ VECTOR2I, VECTOR2 },
		{ VECTOR2, VECTOR2I },
		{ RECT2I, RECT2 },
		{ RECT2, RECT2I },
		{ VECTOR3I, VECTOR3 },
		{ VECTOR3, VECTOR3I },
		{ VECTOR4I, VECTOR4 },
		{ VECTOR4, VECTOR4I },
		{ TRANSFORM3D, TRANSFORM2D },
		{ BASIS, QUATERNION },
		{ QUATERNION, BASIS },
		{ TRANSFORM2D, TRANSFORM3D },
		{ QUATERNION, TRANSFORM3D },
		{ BASIS, TRANSFORM3D },
		{ PROJECTION, TRANSFORM3D },
		{ TRANSFORM3D, PROJECTION },
		{ STRING, COLOR },
		{ INT, COLOR },
		{ OBJECT, RID },
	};
	for (const std::pair<Type, Type> &pair : ALLOWED) {
		if (pair.first == p_from && pair.second == p_to) {
			return true;
		}
	}
	// Rests on the order of the enum, where the packed arrays come after ARRAY. One packed type to
	// another is refused here, although the operators can do it.
	return (p_to == ARRAY && p_from > ARRAY) || (p_from == ARRAY && p_to > ARRAY);
}

} // namespace godot
