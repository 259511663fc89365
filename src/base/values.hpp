#pragma once

#include <godot_cpp/variant/variant.hpp>
#include <godot_cpp/variant/variant_internal.hpp>

#include <cmath>
#include <optional>

namespace godot {

// What a value counts as, whatever kind it is of. Settings, variables and properties all come as any kind.

// Nil, or an object that is gone.
bool holds_nothing(const Variant &value);
Object *object_in(const Variant &value);

// Text is read as a number, a vector counts by its length, anything else is 0.
double as_number(const Variant &value);
bool as_truth(const Variant &value);
// Numbers of any kind compare as numbers, text of either kind as text, and so do vectors of one size.
bool same_value(const Variant &a, const Variant &b);

// The number in a value that is known to be a FLOAT.
inline double &fraction_in(Variant &r_value) {
	return *VariantInternal::get_internal_value<double>(&r_value);
}

// Each asks for the type once: that is a call into the engine.
inline bool is_number(const Variant &value) {
	const Variant::Type type = value.get_type();
	return type == Variant::BOOL || type == Variant::INT || type == Variant::FLOAT;
}
// Where true and false are no numbers.
inline bool is_int_or_float(const Variant &value) {
	const Variant::Type type = value.get_type();
	return type == Variant::INT || type == Variant::FLOAT;
}
inline bool is_text(const Variant &value) {
	const Variant::Type type = value.get_type();
	return type == Variant::STRING || type == Variant::STRING_NAME;
}
// A place, a direction, a size: in 2D or 3D, of fractions or whole numbers.
inline bool is_vector(const Variant &value) {
	const Variant::Type type = value.get_type();
	return type == Variant::VECTOR2 || type == Variant::VECTOR2I || type == Variant::VECTOR3 ||
			type == Variant::VECTOR3I;
}
inline bool is_vector2(const Variant &value) {
	const Variant::Type type = value.get_type();
	return type == Variant::VECTOR2 || type == Variant::VECTOR2I;
}
// An Array or any of the packed ones.
inline bool is_list(const Variant &value) {
	return value.get_type() >= Variant::ARRAY;
}

// A list or a dictionary of its own, with the same objects in it. An object is itself: duplicate() would copy a
// resource.
inline Variant own_copy(const Variant &value) {
	return value.get_type() >= Variant::DICTIONARY ? value.duplicate(true) : value;
}

// The engine reads back what is no deeper than this, though a dictionary takes two levels in the file.
constexpr int deepest_list = 200;

// Asks of the value, or of all that lie in a list or a table, also of the objects that are keys there. The answer is
// yes for what goes too deep.
template <typename F>
bool holds_one(const Variant &value, F is_meant, int depth = 0) {
	if (value.get_type() != Variant::ARRAY && value.get_type() != Variant::DICTIONARY) {
		return is_meant(value);
	}
	const Dictionary table = value.get_type() == Variant::DICTIONARY ? Dictionary(value) : Dictionary();
	for (const Variant &key : table.keys()) {
		if (key.get_type() == Variant::OBJECT && is_meant(key)) {
			return true;
		}
	}
	const Array items = value.get_type() == Variant::ARRAY ? Array(value) : table.values();
	for (int64_t i = 0; i < items.size(); i++) {
		if (depth == deepest_list || holds_one(items[i], is_meant, depth + 1)) {
			return true;
		}
	}
	return false;
}

// Keeps an answer. True for the first one, and for one that isn't what it was.
template <typename V, typename A>
bool is_news(std::optional<V> &r_last, const A &p_answer) {
	const bool differs = !r_last || *r_last != p_answer;
	if (differs) {
		r_last = p_answer;
	}
	return differs;
}

// `table = unmoved(made());`: where the engine's binding layer can move a Dictionary, what the variable held leaks.
inline const Dictionary &unmoved(const Dictionary &value) {
	return value;
}

// The nearest whole number, halves away from zero. Nothing is undefined: NaN is 0, and what is too big for an int
// is the biggest there is.
int64_t to_whole(double number);
// In place of int64_t(value), which gives the most negative number for a float that doesn't fit. Cuts the fraction off,
// but 0.29 * 100 is 29: a float that is whole but for its last digits counts as that.
int64_t whole_part(const Variant &value);

// What a variable of this type makes of what it is given. A whole number is a float in a float variable, or the next
// division would drop its fraction; a float that is whole is an int in a whole one; a cell is a vector like any other.
// Everything else stays what it is.
Variant as_variable_takes(Variant::Type variable, const Variant &value);

// A variable may hold a broken number, and a node that is given one is nowhere from then on.
inline double finite_or_zero(double number) {
	return std::isfinite(real_t(number)) ? number : 0.0;
}
inline Vector2 finite_or_zero(const Vector2 &vector) {
	return vector.is_finite() ? vector : Vector2();
}
inline Vector3 finite_or_zero(const Vector3 &vector) {
	return vector.is_finite() ? vector : Vector3();
}

// With as few decimals as it needs: 2.5, 3, 0.005.
String number_as_text(double number);

} // namespace godot
