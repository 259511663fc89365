/*
 * Turns values of the variant types into text. A variant is dispatched on its type: plain values
 * are written directly, maths types go through their own String operators, which share one helper
 * for bracketed numbers, and lists hand their entries back to the same dispatch one level deeper.
 * That level is passed along as an argument and is what ends the walk when a list contains itself.
 */
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <core/containers.hpp>
#include <core/number_text.hpp>
#include <core/variant_internal.hpp>

namespace godot {

// Levels 0 to 100 are written out, and level 101 becomes a placeholder. Without this limit an
// array that holds itself would recurse until the stack ran out.
static constexpr int DEEPEST = 100;

// The two overloads let listed() serve whole and fractional vectors alike, as the component type
// picks the right one.
static String text_of(int32_t p_number) {
	return itos(p_number);
}
static String text_of(float p_number) {
	return shown_text(p_number);
}

template <typename V>
static String listed(const V &p_vector) {
	String text = "(";
	for (int i = 0; i < V::AXIS_COUNT; i++) {
		text += i > 0 ? ", " : "";
		text += text_of(p_vector[i]);
	}
	return text + ")";
}

#define VECTOR_TEXT(m_class)                                                                                           \
	m_class::operator String() const {                                                                                 \
		return listed(*this);                                                                                          \
	}
VECTOR_TEXT(Vector2)
VECTOR_TEXT(Vector2i)
VECTOR_TEXT(Vector3)
VECTOR_TEXT(Vector3i)
VECTOR_TEXT(Vector4)
VECTOR_TEXT(Vector4i)
#undef VECTOR_TEXT

Rect2::operator String() const {
	return "[P: " + listed(position) + ", S: " + listed(size) + "]";
}
Rect2i::operator String() const {
	return "[P: " + listed(position) + ", S: " + listed(size) + "]";
}
AABB::operator String() const {
	return "[P: " + listed(position) + ", S: " + listed(size) + "]";
}
Plane::operator String() const {
	return "[N: " + listed(normal) + ", D: " + text_of(d) + "]";
}
Quaternion::operator String() const {
	// Borrowed as a Vector4 for the sake of listed(), in the order x, y, z, w.
	return listed(Vector4(x, y, z, w));
}
Transform2D::operator String() const {
	return "[X: " + listed(columns[0]) + ", Y: " + listed(columns[1]) + ", O: " + listed(columns[2]) + "]";
}
Basis::operator String() const {
	return "[X: " + listed(get_column(0)) + ", Y: " + listed(get_column(1)) + ", Z: " + listed(get_column(2)) + "]";
}
Transform3D::operator String() const {
	// The basis text already ends in a bracket, which has to go so that the origin lands inside
	// the same pair.
	return basis.operator String().trim_suffix("]") + ", O: " + listed(origin) + "]";
}
Projection::operator String() const {
	return "[X: " + listed(columns[0]) + ", Y: " + listed(columns[1]) + ", Z: " + listed(columns[2]) +
			", W: " + listed(columns[3]) + "]";
}
Color::operator String() const {
	return "(" + String::num(r, 4) + ", " + String::num(g, 4) + ", " + String::num(b, 4) + ", " + String::num(a, 4) +
			")";
}

// Inside of lists texts stand in quotes, so that one can tell where they end.
static String entry_text(const Variant &p_value, int p_depth) {
	// The caller has already added one to the depth, so it goes on unchanged. Only a text inside a
	// list comes through here, which is why a lone string is written without quotes.
	const String text = p_value.stringify(p_depth);
	switch (p_value.get_type()) {
		case Variant::STRING:
			return "\"" + text.c_escape() + "\"";
		case Variant::STRING_NAME:
			return "&\"" + text.c_escape() + "\"";
		case Variant::NODE_PATH:
			return "^\"" + text.c_escape() + "\"";
		default:
			return text;
	}
}

String Variant::stringify() const {
	return stringify(0);
}
String Variant::stringify(int p_recursion) const {
	// Objects are dealt with before the visit, because a variant can outlive its object. The flag
	// tells an object that is gone from one that was null all along.
	if (type == OBJECT) {
		bool freed = false;
		Object *object = get_validated_object_with_check(freed);
		return object ? object->to_string() : freed ? "<Freed Object>" : "<Object#null>";
	}
	return visit_variant(*this, [p_recursion](const auto &...p_value) -> String {
		// A nil variant visits with no argument at all; otherwise the fold below unpacks the
		// single one.
		if constexpr (sizeof...(p_value) == 0) {
			return "<null>";
		} else {
			const auto &value = (p_value, ...);
			using T = std::decay_t<decltype(value)>;
			if constexpr (std::is_same_v<T, bool>) {
				return value ? "true" : "false";
			} else if constexpr (std::is_same_v<T, int64_t>) {
				return itos(value);
			} else if constexpr (std::is_same_v<T, double>) {
				return shown_text(value);
			} else if constexpr (std::is_same_v<T, ::godot::RID>) {
				return "RID(" + itos(value.get_id()) + ")";
			} else if constexpr (std::is_same_v<T, Dictionary>) {
				ERR_FAIL_COND_V_MSG(p_recursion > DEEPEST, "{ ... }", "Maximum dictionary recursion reached!");
				String text = "{ ";
				for (const KeyValue<Variant, Variant> &entry : value.entries()) {
					// The opening is two characters long, so anything longer means that an entry
					// came before and a comma is due. An empty dictionary gives both halves, with
					// two spaces between the braces.
					text += text.length() > 2 ? ", " : "";
					text += entry_text(entry.key, p_recursion + 1) + ": " + entry_text(entry.value, p_recursion + 1);
				}
				return text + " }";
			} else if constexpr (std::is_same_v<T, Array> || is_packed_array<T>) {
				ERR_FAIL_COND_V_MSG(p_recursion > DEEPEST, "[...]", "Maximum array recursion reached!");
				String text = "[";
				for (const auto &item : value) {
					text += text.length() > 1 ? ", " : "";
					// Wrapping the item in a Variant gives elements of packed arrays a type to
					// switch on, so strings in them are quoted as well.
					text += entry_text(Variant(item), p_recursion + 1);
				}
				return text + "]";
			} else {
				// What is left, such as vectors and transforms, has a String operator of its own.
				return String(value);
			}
		}
	});
}

} // namespace godot
