/*
 * Reads and writes the parts of a Variant, be it a member, an entry or a property of an object.
 * get and set look at the type and then at the key to choose between get_keyed, get_named and
 * get_indexed or their setters. Named members come from tables of small functions built once,
 * numbered entries go through with_entries, and arrays, dictionaries, texts and bases are dealt
 * with on their own. Failure is told through r_valid, with r_oob for an index outside.
 */
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <core/containers.hpp>
#include <core/variant_internal.hpp>

// Members by name, entries by index and key, and loops over them.

namespace godot {

namespace {

// Both functions take the value to be of the type whose table they came from and don't check it.
// set converts what it is given as well, so set_named has to test that first.
struct Member {
	Variant (*get)(const Variant &p_self);
	void (*set)(Variant &r_self, const Variant &p_value);
};

typedef HashMap<StringName, Member> Members;

// Made at the first call and not changed afterwards, so pointers into it stay good. A type without
// members has an empty table, and p_type has to be below VARIANT_MAX.
const Members &members_of(Variant::Type p_type) {
	static const std::vector<Members> tables = [] {
		std::vector<Members> made(Variant::VARIANT_MAX);
// m_get and m_set are pieces of code that use the names self and value, which the two lambdas
// provide. The lambdas capture nothing, or they couldn't become the plain function pointers of
// Member.
#define MEMBER(m_type, m_class, m_name, m_kind, m_get, m_set)                                                          \
	made[Variant::m_type].insert(m_name,                                                                               \
			{ [](const Variant &p_self) -> Variant {                                                                   \
				 const m_class &self = p_self.raw<m_class>();                                                          \
				 return m_get;                                                                                         \
			 },                                                                                                        \
					[](Variant &r_self, const Variant &p_value) {                                                      \
						m_class &self = r_self.raw<m_class>();                                                         \
						const m_kind value = p_value;                                                                  \
						m_set;                                                                                         \
					} });
#define FIELD(m_type, m_class, m_name, m_kind)                                                                         \
	MEMBER(m_type, m_class, #m_name, m_kind, self.m_name, self.m_name = value)
// For members reached by functions rather than as fields: THROUGH with h reads by get_h() and
// writes by set_h(value).
#define THROUGH(m_type, m_class, m_name, m_kind)                                                                       \
	MEMBER(m_type, m_class, #m_name, m_kind, self.get_##m_name(), self.set_##m_name(value))
		FIELD(VECTOR2, Vector2, x, real_t)
		FIELD(VECTOR2, Vector2, y, real_t)
		FIELD(VECTOR2I, Vector2i, x, int32_t)
		FIELD(VECTOR2I, Vector2i, y, int32_t)
		FIELD(VECTOR3, Vector3, x, real_t)
		FIELD(VECTOR3, Vector3, y, real_t)
		FIELD(VECTOR3, Vector3, z, real_t)
		FIELD(VECTOR3I, Vector3i, x, int32_t)
		FIELD(VECTOR3I, Vector3i, y, int32_t)
		FIELD(VECTOR3I, Vector3i, z, int32_t)
		FIELD(VECTOR4, Vector4, x, real_t)
		FIELD(VECTOR4, Vector4, y, real_t)
		FIELD(VECTOR4, Vector4, z, real_t)
		FIELD(VECTOR4, Vector4, w, real_t)
		FIELD(VECTOR4I, Vector4i, x, int32_t)
		FIELD(VECTOR4I, Vector4i, y, int32_t)
		FIELD(VECTOR4I, Vector4i, z, int32_t)
		FIELD(VECTOR4I, Vector4i, w, int32_t)
		FIELD(QUATERNION, Quaternion, x, real_t)
		FIELD(QUATERNION, Quaternion, y, real_t)
		FIELD(QUATERNION, Quaternion, z, real_t)
		FIELD(QUATERNION, Quaternion, w, real_t)
		FIELD(RECT2, Rect2, position, Vector2)
		FIELD(RECT2, Rect2, size, Vector2)
		THROUGH(RECT2, Rect2, end, Vector2)
		FIELD(RECT2I, Rect2i, position, Vector2i)
		FIELD(RECT2I, Rect2i, size, Vector2i)
		THROUGH(RECT2I, Rect2i, end, Vector2i)
		FIELD(AABB, ::godot::AABB, position, Vector3)
		FIELD(AABB, ::godot::AABB, size, Vector3)
		THROUGH(AABB, ::godot::AABB, end, Vector3)
		MEMBER(TRANSFORM2D, Transform2D, "x", Vector2, self[0], self[0] = value)
		MEMBER(TRANSFORM2D, Transform2D, "y", Vector2, self[1], self[1] = value)
		MEMBER(TRANSFORM2D, Transform2D, "origin", Vector2, self[2], self[2] = value)
		FIELD(PLANE, Plane, normal, Vector3)
		FIELD(PLANE, Plane, d, real_t)
		MEMBER(PLANE, Plane, "x", real_t, self.normal.x, self.normal.x = value)
		MEMBER(PLANE, Plane, "y", real_t, self.normal.y, self.normal.y = value)
		MEMBER(PLANE, Plane, "z", real_t, self.normal.z, self.normal.z = value)
		MEMBER(BASIS, Basis, "x", Vector3, self.get_column(0), self.set_column(0, value))
		MEMBER(BASIS, Basis, "y", Vector3, self.get_column(1), self.set_column(1, value))
		MEMBER(BASIS, Basis, "z", Vector3, self.get_column(2), self.set_column(2, value))
		FIELD(TRANSFORM3D, Transform3D, basis, Basis)
		FIELD(TRANSFORM3D, Transform3D, origin, Vector3)
		MEMBER(PROJECTION, Projection, "x", Vector4, self[0], self[0] = value)
		MEMBER(PROJECTION, Projection, "y", Vector4, self[1], self[1] = value)
		MEMBER(PROJECTION, Projection, "z", Vector4, self[2], self[2] = value)
		MEMBER(PROJECTION, Projection, "w", Vector4, self[3], self[3] = value)
		FIELD(COLOR, Color, r, float)
		FIELD(COLOR, Color, g, float)
		FIELD(COLOR, Color, b, float)
		FIELD(COLOR, Color, a, float)
		THROUGH(COLOR, Color, h, float)
		THROUGH(COLOR, Color, s, float)
		THROUGH(COLOR, Color, v, float)
		THROUGH(COLOR, Color, r8, int32_t)
		THROUGH(COLOR, Color, g8, int32_t)
		THROUGH(COLOR, Color, b8, int32_t)
		THROUGH(COLOR, Color, a8, int32_t)
#undef THROUGH
#undef FIELD
#undef MEMBER
		return made;
	}();
	return tables[p_type];
}

const Member *find_member(Variant::Type p_type, const StringName &p_name) {
	return members_of(p_type).getptr(p_name);
}

// A place counted from either end; false when there is none.
bool place(int64_t p_index, int64_t p_size, int64_t &r_at) {
	// With a size of 3, -1 becomes 2 and is a place, while -4 becomes -1 and 3 stays 3, which are
	// none. r_at is written even then.
	r_at = p_index < 0 ? p_index + p_size : p_index;
	return r_at >= 0 && r_at < p_size;
}

// Calls p_use with the value and how many numbered entries it has. False for types without any.
template <typename V, typename F>
bool with_entries(V &p_self, F p_use) {
	// V is a const or a plain Variant, so the same switch serves reading and writing. True says
	// only that the type has entries; whether the index fits is for p_use to find out.
	switch (p_self.get_type()) {
#define ENTRIES(m_type, m_class, m_count)                                                                              \
	case Variant::m_type:                                                                                              \
		p_use(p_self.template raw<m_class>(), m_count);                                                                \
		return true;
		ENTRIES(VECTOR2, Vector2, 2)
		ENTRIES(VECTOR2I, Vector2i, 2)
		ENTRIES(VECTOR3, Vector3, 3)
		ENTRIES(VECTOR3I, Vector3i, 3)
		ENTRIES(VECTOR4, Vector4, 4)
		ENTRIES(VECTOR4I, Vector4i, 4)
		ENTRIES(QUATERNION, Quaternion, 4)
		ENTRIES(COLOR, Color, 4)
		ENTRIES(TRANSFORM2D, Transform2D, 3)
		ENTRIES(PROJECTION, Projection, 4)
#undef ENTRIES
#define PACKED_ENTRIES(m_type, m_class)                                                                                \
	case Variant::m_type:                                                                                              \
		p_use(p_self.template raw<m_class>(), p_self.template raw<m_class>().size());                                  \
		return true;
		EACH_PACKED_TYPE(PACKED_ENTRIES)
#undef PACKED_ENTRIES
		default:
			return false;
	}
}

} // namespace

Variant Variant::get_named(const StringName &p_name, bool &r_valid) const {
	// The tables are asked first, and they have nothing for objects and dictionaries, so those go
	// on below.
	if (const Member *member = find_member(type, p_name)) {
		r_valid = true;
		return member->get(*this);
	}
	r_valid = false;
	if (type == OBJECT) {
		const Object *object = get_validated_object();
		return object ? object->get(p_name, &r_valid) : Variant();
	}
	if (type == DICTIONARY) {
		const Variant *value = raw<Dictionary>().getptr(p_name);
		r_valid = value != nullptr;
		return value ? *value : Variant();
	}
	return Variant();
}

void Variant::set_named(const StringName &p_name, const Variant &p_value, bool &r_valid) {
	if (const Member *member = find_member(type, p_name)) {
		// The type of the present value shows what the member takes, so the table needn't hold it.
		// A value that doesn't strictly convert to that type is refused and nothing changes.
		r_valid = can_convert_strict(p_value.get_type(), member->get(*this).get_type());
		if (r_valid) {
			member->set(*this, p_value);
		}
		return;
	}
	r_valid = false;
	if (type == OBJECT) {
		if (Object *object = get_validated_object()) {
			object->set(p_name, p_value, &r_valid);
		}
	} else if (type == DICTIONARY) {
		r_valid = raw<Dictionary>().set(p_name, p_value);
	}
}

// r_valid false with r_oob true means that the index is outside. Both false means that the type
// has no entries, or that a dictionary lacks the key.
Variant Variant::get_indexed(int64_t p_index, bool &r_valid, bool &r_oob) const {
	int64_t at = 0;
	Variant value;
	r_oob = false;
	if (type == ARRAY) {
		const Array &array = raw<Array>();
		r_oob = !place(p_index, array.size(), at);
		value = r_oob ? Variant() : array[at];
	} else if (type == DICTIONARY) {
		// For a dictionary the number is a key and not a place, so -1 isn't the last entry.
		return get_keyed(p_index, r_valid);
	} else if (type == STRING) {
		const String &text = raw<String>();
		r_oob = !place(p_index, text.length(), at);
		value = r_oob ? Variant() : Variant(text.substr(at, 1));
	} else if (type == BASIS) {
		// Columns are asked for by function because [] on a Basis gives rows. Negative numbers
		// don't count from the end here.
		r_oob = p_index < 0 || p_index > 2;
		value = r_oob ? Variant() : Variant(raw<Basis>().get_column(int(p_index)));
	} else if (!with_entries(*this, [&](const auto &p_self, int64_t p_size) {
				   r_oob = !place(p_index, p_size, at);
				   value = r_oob ? Variant() : Variant(p_self[int(at)]);
			   })) {
		r_valid = false;
		return Variant();
	}
	r_valid = !r_oob;
	return value;
}

void Variant::set_indexed(int64_t p_index, const Variant &p_value, bool &r_valid, bool &r_oob) {
	int64_t at = 0;
	r_oob = false;
	r_valid = true;
	if (type == ARRAY) {
		Array &array = raw<Array>();
		r_oob = !place(p_index, array.size(), at);
		if (!r_oob) {
			// A read-only array makes the call invalid while r_oob stays false, as the place does
			// exist.
			r_valid = !array.is_read_only();
			array.set(at, p_value);
		}
	} else if (type == DICTIONARY) {
		r_valid = raw<Dictionary>().set(p_index, p_value);
	} else if (type == STRING) {
		String &text = raw<String>();
		r_oob = !place(p_index, text.length(), at);
		if (!r_oob) {
			// A number stands for a character code and anything else for its text. In "cat", place
			// 1 with 111 gives "cot", and with "oo" gives "coot", so the length can change.
			text = text.left(at) + (p_value.is_num() ? String::chr(p_value) : String(p_value)) + text.substr(at + 1);
		}
	} else if (type == BASIS) {
		r_oob = p_index < 0 || p_index > 2;
		if (!r_oob) {
			raw<Basis>().set_column(int(p_index), p_value);
		}
	} else if (!with_entries(*this, [&](auto &p_self, int64_t p_size) {
				   r_oob = !place(p_index, p_size, at);
				   if (!r_oob) {
					   using Item = std::decay_t<decltype(p_self[0])>;
					   // An Item made by default tells which type p_value must convert to; for a
					   // PackedByteArray that is INT.
					   r_valid = can_convert_strict(p_value.get_type(), Variant(Item()).get_type());
					   if (r_valid) {
						   p_self[int(at)] = Item(p_value);
					   }
				   }
			   })) {
		r_valid = false;
	}
	r_valid = r_valid && !r_oob;
}

Variant Variant::get_keyed(const Variant &p_key, bool &r_valid) const {
	if (type == DICTIONARY) {
		// A missing key and one that holds nil both give nil; only r_valid tells them apart.
		const Variant *value = raw<Dictionary>().getptr(p_key);
		r_valid = value != nullptr;
		return value ? *value : Variant();
	}
	r_valid = false;
	if (type == OBJECT) {
		const Object *object = get_validated_object();
		// Properties go by name, so a key that is no text is refused before the object is asked.
		return object && p_key.is_string() ? object->get(p_key, &r_valid) : Variant();
	}
	return Variant();
}
void Variant::set_keyed(const Variant &p_key, const Variant &p_value, bool &r_valid) {
	r_valid = false;
	if (type == DICTIONARY) {
		r_valid = raw<Dictionary>().set(p_key, p_value);
	} else if (type == OBJECT && p_key.is_string()) {
		// set_named leaves r_valid false if the object is null or gone, so that isn't tested here.
		set_named(p_key, p_value, r_valid);
	}
}

Variant Variant::get(const Variant &p_key, bool *r_valid) const {
	bool valid = false;
	bool outside = false;
	Variant value;
	// Asked first, since in a dictionary a key is just a key: 0 or "x" must not be taken for a
	// place or a member.
	if (type == DICTIONARY || type == OBJECT) {
		value = get_keyed(p_key, valid);
	} else if (p_key.is_string()) {
		value = get_named(p_key, valid);
	} else if (p_key.is_num()) {
		// A float counts as a number too and is turned into a whole index. That the index was
		// outside is not passed on, only that the read failed.
		value = get_indexed(p_key, valid, outside);
	}
	if (r_valid) {
		*r_valid = valid;
	}
	return value;
}
void Variant::set(const Variant &p_key, const Variant &p_value, bool *r_valid) {
	bool valid = false;
	bool outside = false;
	// The choice has to match that in get, or a part would be written under one meaning of the key
	// and read under another. A key that is neither text nor number leaves a vector or an array as
	// it is, with valid false.
	if (type == DICTIONARY || type == OBJECT) {
		set_keyed(p_key, p_value, valid);
	} else if (p_key.is_string()) {
		set_named(p_key, p_value, valid);
	} else if (p_key.is_num()) {
		set_indexed(p_key, p_value, valid, outside);
	}
	if (r_valid) {
		*r_valid = valid;
	}
}

} // namespace godot
