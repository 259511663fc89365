/*
 * Compares, converts and prints values whose type is known only at run time. same_value sorts a
 * pair into numbers, text, nothing, vectors and the rest, and compares each group by its own rule.
 * Floats become ints by way of to_whole, which whole_part and as_variable_takes both lean on for
 * values out of range.
 */
#include "values.hpp"

#include "lists.hpp"

#include <godot_cpp/core/object.hpp>
#include <godot_cpp/core/type_info.hpp>

#include <cmath>
#include <limits>

using namespace godot;

Object *godot::object_in(const Variant &value) {
	return value.get_type() == Variant::OBJECT ? value.get_validated_object() : nullptr;
}

bool godot::holds_nothing(const Variant &value) {
	return value.get_type() == Variant::NIL || (value.get_type() == Variant::OBJECT && !value.booleanize());
}

double godot::as_number(const Variant &value) {
	switch (value.get_type()) {
		case Variant::BOOL:
		case Variant::INT:
		case Variant::FLOAT:
			return value;
		case Variant::STRING:
		case Variant::STRING_NAME:
			return String(value).to_float();
		case Variant::VECTOR2:
		case Variant::VECTOR2I:
			return Vector2(value).length();
		case Variant::VECTOR3:
		case Variant::VECTOR3I:
			return Vector3(value).length();
		default:
			return 0.0;
	}
}

bool godot::as_truth(const Variant &value) {
	return value.booleanize();
}

// Without a float on either side the ints are compared directly, as a double can't tell big
// neighbours apart above 2^53. Two whole values must match exactly; the tolerance counts once
// either has a fraction, so 2.9999999 is the same as 3.
static bool same_number(const Variant &a, const Variant &b) {
	if (a.get_type() != Variant::FLOAT && b.get_type() != Variant::FLOAT) {
		return int64_t(a) == int64_t(b);
	}
	const double x = a;
	const double y = b;
	const bool whole = x == std::floor(x) && y == std::floor(y);
	return x == y || (!whole && std::abs(x - y) <= 0.000001);
}

// Equal size and address mean one shared buffer, so the items needn't be compared. Only the type
// of `a` is looked at before both are read as that type: `b` must have the same one.
template <typename... Packed>
static bool share_packed_items(const Variant &a, const Variant &b) {
	const auto share = [](const auto &one, const auto &other) {
		return one.size() == other.size() && one.ptr() == other.ptr();
	};
	return (... ||
			(a.get_type() == Variant::Type(GetTypeInfo<Packed>::VARIANT_TYPE) &&
					share(*VariantInternal::get_internal_value<Packed>(&a),
							*VariantInternal::get_internal_value<Packed>(&b))));
}

// Of two lists of one type. They may be long, and mostly nobody has written them since the last look.
static bool are_unwritten(const Variant &a, const Variant &b) {
	return a.get_type() == Variant::ARRAY
			? share_items(list_in(a), list_in(b))
			: share_packed_items<PackedByteArray, PackedInt32Array, PackedInt64Array, PackedFloat32Array,
					  PackedFloat64Array, PackedStringArray, PackedVector2Array, PackedVector3Array, PackedColorArray,
					  PackedVector4Array>(a, b);
}

// The order matters: true equals 1 because numbers come first, and nil equals an object that is
// gone because that is settled before types are compared.
bool godot::same_value(const Variant &a, const Variant &b) {
	if (is_number(a) && is_number(b)) {
		return same_number(a, b);
	}
	if (is_text(a) && is_text(b)) {
		return String(a) == String(b);
	}
	if (holds_nothing(a) || holds_nothing(b)) {
		return holds_nothing(a) && holds_nothing(b);
	}
	if (is_vector(a) && is_vector(b) && is_vector2(a) == is_vector2(b)) {
		return is_vector2(a) ? Vector2(a) == Vector2(b) : Vector3(a) == Vector3(b);
	}
	// A shared buffer answers at once; otherwise the items are compared one by one.
	return a.get_type() == b.get_type() && ((is_list(a) && are_unwritten(a, b)) || a == b);
}

int64_t godot::to_whole(double number) {
	const double rounded = std::round(number);
	if (std::isnan(rounded)) {
		return 0;
	}
	// The biggest int has no double of its own: the next one up is the first that doesn't fit.
	if (rounded >= 9223372036854775808.0) {
		return std::numeric_limits<int64_t>::max();
	}
	// The lowest int is a power of two and has an exact double, so it still fits and only what
	// lies below is cut off.
	if (rounded < -9223372036854775808.0) {
		return std::numeric_limits<int64_t>::min();
	}
	return int64_t(rounded);
}

int64_t godot::whole_part(const Variant &value) {
	if (value.get_type() != Variant::FLOAT) {
		return value;
	}
	const double number = value;
	const double nearest = std::round(number);
	// 2.7 becomes 2 and -2.7 becomes -2, but 2.999999 becomes 3. For infinity the difference is
	// NaN, the comparison fails, and to_whole brings it down to the biggest int.
	return to_whole(std::abs(number - nearest) < CMP_EPSILON ? nearest : std::trunc(number));
}

Variant godot::as_variable_takes(Variant::Type variable, const Variant &value) {
	switch (value.get_type()) {
		case Variant::INT:
			return variable == Variant::FLOAT ? Variant(double(value)) : value;
		case Variant::FLOAT:
			// Converted only if nothing is lost on the way there and back: 2.0 becomes 2, while
			// 2.5 and 1e300 stay floats.
			return variable == Variant::INT && double(to_whole(value)) == double(value) ? Variant(to_whole(value))
																						: value;
		case Variant::VECTOR2I:
			return variable == Variant::VECTOR2 ? Variant(Vector2(value)) : value;
		case Variant::VECTOR3I:
			return variable == Variant::VECTOR3 ? Variant(Vector3(value)) : value;
		default:
			// Any packed array, as the engine gives for most lists.
			return variable == Variant::ARRAY && value.get_type() > Variant::ARRAY ? Variant(Array(value)) : value;
	}
}

String godot::number_as_text(double number) {
	const double size = std::abs(number);
	if (size < 0.00001) {
		// Not -0: that is what is left of a number that was counted down to nothing.
		return "0";
	}
	// Small numbers get more decimals so that they don't read as 0: 0.0042 is rounded to 0.004,
	// where two decimals would leave nothing of it.
	const int decimals = size >= 0.01 ? 2 : size >= 0.001 ? 3 : size >= 0.0001 ? 4 : 5;
	const String text = String::num(number, decimals);
	// Zeros are cut only behind a point, or 100 would turn into 1.
	return text.contains(".") ? text.rstrip("0").trim_suffix(".") : text;
}
