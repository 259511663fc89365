/*
 * Carries out the operators of Variant on values whose types are known only at run time.
 * Variant::evaluate sends comparisons to are_equal and is_less, membership to is_in, and
 * arithmetic to calculated, which picks a helper by the types of both operands. These helpers
 * return whether the operands suit the operator and put the answer in a reference. Some leave a
 * text there when they fail, and evaluate hands it on as the reason. Results are gathered in a
 * local value and stored at the end, since the target may also be an operand.
 */
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <core/variant_internal.hpp>

#include <cmath>

namespace godot {

namespace {

template <typename T, typename... Of>
constexpr bool is_one_of = (std::is_same_v<T, Of> || ...);

template <typename T>
constexpr bool is_real_vector = is_one_of<T, Vector2, Vector3, Vector4>;
template <typename T>
constexpr bool is_whole_vector = is_one_of<T, Vector2i, Vector3i, Vector4i>;

// A whole vector times a fraction is no longer whole.
template <typename T>
struct RealOf {
	using Type = T;
};
template <>
struct RealOf<Vector2i> {
	using Type = Vector2;
};
template <>
struct RealOf<Vector3i> {
	using Type = Vector3;
};
template <>
struct RealOf<Vector4i> {
	using Type = Vector4;
};

// Whole numbers wrap around.
int64_t wrapped(uint64_t p_number) {
	// Signed overflow is undefined in C++, so callers calculate with unsigned numbers and come
	// back through this cast: INT64_MAX + 1 gives INT64_MIN.
	return int64_t(p_number);
}

int64_t whole_power(int64_t p_base, int64_t p_exponent) {
	if (p_exponent < 0) {
		// The true result is a fraction for any base but 1, -1 and 0, and is cut to 0. For -1 the
		// parity decides: an exponent of -3 gives -1 and -2 gives 1. A base of 0 gives 0 as well.
		return p_base == 1 ? 1 : p_base == -1 ? (p_exponent % 2 ? -1 : 1) : 0;
	}
	uint64_t result = 1;
	uint64_t base = uint64_t(p_base);
	// Squares the base once for each bit of the exponent and multiplies in the squares whose bit
	// is set. For 3 to the 5th, bits 1 and 4 are set, so the result goes 1, 3, 3, 243 while the
	// base goes 3, 9, 81. An exponent of 0 skips the loop and gives 1.
	for (uint64_t left = uint64_t(p_exponent); left; left >>= 1, base *= base) {
		result *= left & 1 ? base : 1;
	}
	return wrapped(result);
}

bool whole_numbers(Variant::Operator p_op, int64_t p_a, int64_t p_b, Variant &r_ret) {
	const uint64_t a = uint64_t(p_a);
	const uint64_t b = uint64_t(p_b);
	switch (p_op) {
		case Variant::OP_ADD:
			r_ret = wrapped(a + b);
			return true;
		case Variant::OP_SUBTRACT:
			r_ret = wrapped(a - b);
			return true;
		case Variant::OP_MULTIPLY:
			r_ret = wrapped(a * b);
			return true;
		case Variant::OP_DIVIDE:
		case Variant::OP_MODULE:
			if (p_b == 0) {
				r_ret = p_op == Variant::OP_DIVIDE ? "Division by zero error" : "Modulo by zero error";
				return false;
			}
			// The quotient would be 2^63, one more than int64_t holds. C++ leaves both the
			// division and the remainder undefined here, so it stops with a message of its own.
			if (p_a == INT64_MIN && p_b == -1) {
				_crash("The most negative integer is divided by -1.");
			}
			// Division cuts towards zero and the remainder takes the sign of the left operand: -7
			// / 2 is -3 and -7 % 2 is -1.
			r_ret = p_op == Variant::OP_DIVIDE ? p_a / p_b : p_a % p_b;
			return true;
		case Variant::OP_POWER:
			r_ret = whole_power(p_a, p_b);
			return true;
		case Variant::OP_SHIFT_LEFT:
		case Variant::OP_SHIFT_RIGHT:
			// A shift by 64 or more is undefined in C++. Zero is allowed on either side. A left
			// shift may still reach the sign bit: 1 << 63 gives INT64_MIN.
			if (p_a < 0 || p_b < 0 || p_b > 63) {
				r_ret = "Invalid operands for bit shifting. Only positive operands are supported.";
				return false;
			}
			r_ret = p_op == Variant::OP_SHIFT_LEFT ? wrapped(a << b) : p_a >> p_b;
			return true;
		case Variant::OP_BIT_AND:
			r_ret = p_a & p_b;
			return true;
		case Variant::OP_BIT_OR:
			r_ret = p_a | p_b;
			return true;
		case Variant::OP_BIT_XOR:
			r_ret = p_a ^ p_b;
			return true;
		default:
			return false;
	}
}

// Used as soon as one of the two numbers is not an INT. Division has no test for zero, as floating
// point answers with infinity or NaN. Modulo, shifts and bit operators end in the default and are
// refused.
bool real_numbers(Variant::Operator p_op, double p_a, double p_b, Variant &r_ret) {
	switch (p_op) {
		case Variant::OP_ADD:
			r_ret = p_a + p_b;
			return true;
		case Variant::OP_SUBTRACT:
			r_ret = p_a - p_b;
			return true;
		case Variant::OP_MULTIPLY:
			r_ret = p_a * p_b;
			return true;
		case Variant::OP_DIVIDE:
			r_ret = p_a / p_b;
			return true;
		case Variant::OP_POWER:
			r_ret = std::pow(p_a, p_b);
			return true;
		default:
			return false;
	}
}

// Two values of one type that is no number.
template <typename T>
bool alike(Variant::Operator p_op, const T &p_a, const T &p_b, Variant &r_ret) {
	// True for the types that add, subtract, multiply and divide component by component. The
	// constexpr branches below keep the compiler from building operators that T doesn't have.
	constexpr bool counts = is_real_vector<T> || is_whole_vector<T> || std::is_same_v<T, Color>;
	if (p_op == Variant::OP_ADD) {
		if constexpr (counts || is_packed_array<T> || is_one_of<T, Quaternion, String, Array>) {
			r_ret = p_a + p_b;
			return true;
		} else if constexpr (std::is_same_v<T, StringName>) {
			r_ret = String(p_a) + String(p_b);
			return true;
		}
	} else if (p_op == Variant::OP_SUBTRACT) {
		if constexpr (counts || std::is_same_v<T, Quaternion>) {
			r_ret = p_a - p_b;
			return true;
		}
	} else if (p_op == Variant::OP_MULTIPLY) {
		if constexpr (counts || is_one_of<T, Quaternion, Basis, Transform2D, Transform3D, Projection>) {
			r_ret = p_a * p_b;
			return true;
		}
	} else if (p_op == Variant::OP_DIVIDE || p_op == Variant::OP_MODULE) {
		if constexpr (is_whole_vector<T>) {
			T result;
			// Each component goes through whole_numbers and so follows the same rules for zero and
			// INT64_MIN. Vector2i(7, 9) / Vector2i(2, 3) gives (3, 3), while a 0 in the divisor
			// fails the whole operation and passes on the reason from that component.
			for (int i = 0; i < T::AXIS_COUNT; i++) {
				Variant part;
				if (!whole_numbers(p_op, p_a[i], p_b[i], part)) {
					r_ret = part;
					return false;
				}
				result[i] = part;
			}
			r_ret = result;
			return true;
		} else if constexpr (counts) {
			if (p_op == Variant::OP_DIVIDE) {
				r_ret = p_a / p_b;
				return true;
			}
		}
	}
	return false;
}

// A value of several numbers, scaled by one.
template <typename T>
bool scaled(Variant::Operator p_op, const T &p_value, const Variant &p_by, Variant &r_ret) {
	if constexpr (is_whole_vector<T>) {
		// An INT is spread over all components, so that the arithmetic stays whole: Vector2i(7, 9)
		// % 4 becomes a modulo by (4, 4) and gives (3, 1).
		if (p_by.get_type() == Variant::INT) {
			T by;
			for (int i = 0; i < T::AXIS_COUNT; i++) {
				by[i] = p_by;
			}
			return alike(p_op, p_value, by, r_ret);
		}
	}
	if constexpr (is_real_vector<T> || is_whole_vector<T> ||
			is_one_of<T, Color, Quaternion, Basis, Transform2D, Transform3D>) {
		// A whole vector is made real before it is scaled, so Vector2i(3, 4) * 0.5 gives
		// Vector2(1.5, 2) with no fraction lost.
		const typename RealOf<T>::Type value = p_value;
		if (p_op == Variant::OP_MULTIPLY) {
			r_ret = value * real_t(double(p_by));
			return true;
		}
		if (p_op == Variant::OP_DIVIDE) {
			r_ret = value / real_t(double(p_by));
			return true;
		}
	}
	return false;
}

// A transform applied to what it moves, or undone when it stands on the right.
template <typename T, typename... Moved>
bool transformed(const T &p_transform, const Variant &p_moved, bool p_undo, Variant &r_ret) {
	const auto apply = [&](const auto &p_value) {
		using Value = std::decay_t<decltype(p_value)>;
		// The caller has already converted p_moved to Value, which works for related types too.
		// Comparing the type tags lets only an exact match through: a Vector2i is not moved as if
		// it were a Vector2. The fold below stops at the first type that matches.
		if (p_moved.get_type() == Variant(Value()).get_type()) {
			r_ret = p_undo ? p_transform.xform_inv(p_value) : p_transform.xform(p_value);
			return true;
		}
		return false;
	};
	return (apply(Moved(p_moved)) || ...);
}

// Returns false when p_transform is no transform, so calculated can try the operands in both
// orders.
bool moved(const Variant &p_transform, const Variant &p_moved, bool p_undo, Variant &r_ret) {
	switch (p_transform.get_type()) {
		case Variant::TRANSFORM2D:
			return transformed<Transform2D, Vector2, Rect2, PackedVector2Array>(
					p_transform.raw<Transform2D>(), p_moved, p_undo, r_ret);
		case Variant::TRANSFORM3D:
			return transformed<Transform3D, Vector3, AABB, Plane, PackedVector3Array>(
					p_transform.raw<Transform3D>(), p_moved, p_undo, r_ret);
		case Variant::BASIS:
			return transformed<Basis, Vector3>(p_transform.raw<Basis>(), p_moved, p_undo, r_ret);
		case Variant::QUATERNION:
			return transformed<Quaternion, Vector3>(p_transform.raw<Quaternion>(), p_moved, p_undo, r_ret);
		case Variant::PROJECTION:
			return transformed<Projection, Vector4>(p_transform.raw<Projection>(), p_moved, p_undo, r_ret);
		default:
			return false;
	}
}

bool calculated(Variant::Operator p_op, const Variant &p_a, const Variant &p_b, Variant &r_ret) {
	if (p_a.is_num() && p_b.is_num()) {
		return p_a.get_type() == Variant::INT && p_b.get_type() == Variant::INT ? whole_numbers(p_op, p_a, p_b, r_ret)
																				: real_numbers(p_op, p_a, p_b, r_ret);
	}
	// Modulo on text means formatting. It must come before the test for two strings, because alike
	// knows no modulo for String and would refuse "%s" % "a". The text is stored even when
	// formatting fails.
	if (p_a.is_string() && p_op == Variant::OP_MODULE) {
		String text;
		const bool fits = format_text(p_a, p_b, text);
		r_ret = text;
		return fits;
	}
	if (p_a.is_string() && p_b.is_string()) {
		return alike(p_op, String(p_a), String(p_b), r_ret);
	}
	// Equal type tags are what makes the raw read of p_b valid, as T is taken from p_a.
	if (p_a.get_type() == p_b.get_type()) {
		return visit_variant(p_a, [&](const auto &...p_value) {
			if constexpr (sizeof...(p_value) == 1) {
				return alike(p_op, p_value..., p_b.raw<std::decay_t<decltype((p_value, ...))>>(), r_ret);
			}
			return false;
		});
	}
	// A number may stand on the right for any operator, but on the left only for multiplication,
	// where the order doesn't matter: 2 * Vector2 is allowed and 2 / Vector2 is not.
	if (p_b.is_num() || (p_a.is_num() && p_op == Variant::OP_MULTIPLY)) {
		const Variant &value = p_b.is_num() ? p_a : p_b;
		const Variant &by = p_b.is_num() ? p_b : p_a;
		return visit_variant(value, [&](const auto &...p_value) {
			if constexpr (sizeof...(p_value) == 1) {
				return scaled(p_op, p_value..., by, r_ret);
			}
			return false;
		});
	}
	// With the transform on the left the value is moved by it; with the transform on the right the
	// inverse is applied.
	return p_op == Variant::OP_MULTIPLY && (moved(p_a, p_b, false, r_ret) || moved(p_b, p_a, true, r_ret));
}

// False when the two can't be compared at all.
bool are_equal(const Variant &p_a, const Variant &p_b, bool &r_equal) {
	if (p_a.get_type() == p_b.get_type()) {
		r_equal = p_a == p_b;
	} else if (p_a.is_num() && p_b.is_num()) {
		// An INT and a FLOAT meet as doubles, so 2^53 + 1 equals the float 2^53 after rounding.
		r_equal = double(p_a) == double(p_b);
	} else if (p_a.is_string() && p_b.is_string()) {
		r_equal = VariantComparator::compare(p_a, p_b);
	} else if (p_a.get_type() == Variant::NIL || p_b.get_type() == Variant::NIL) {
		r_equal = p_a.is_null() && p_b.is_null();
	} else {
		return false;
	}
	return true;
}

bool is_less(const Variant &p_a, const Variant &p_b, bool &r_less) {
	if (p_a.is_num() && p_b.is_num()) {
		// Two INTs are compared as they are, since as doubles large neighbours could look equal.
		r_less = p_a.get_type() == Variant::INT && p_b.get_type() == Variant::INT ? int64_t(p_a) < int64_t(p_b)
																				  : double(p_a) < double(p_b);
		return true;
	}
	if (p_a.get_type() == Variant::STRING_NAME && p_b.get_type() == Variant::STRING_NAME) {
		r_less = p_a.raw<StringName>() < p_b.raw<StringName>();
		return true;
	}
	if (p_a.is_string() && p_b.is_string()) {
		r_less = String(p_a) < String(p_b);
		return true;
	}
	// Only types with a useful order are let through; for others, such as Dictionary or Color, the
	// comparison is refused. The tags must be equal before p_b is read as T.
	return p_a.get_type() == p_b.get_type() && visit_variant(p_a, [&](const auto &...p_value) {
		if constexpr (sizeof...(p_value) == 1) {
			using T = std::decay_t<decltype((p_value, ...))>;
			if constexpr (is_real_vector<T> || is_whole_vector<T> || is_one_of<T, bool, RID, Array>) {
				r_less = ((p_value < p_b.raw<T>()), ...);
				return true;
			}
		}
		return false;
	});
}

bool is_in(const Variant &p_item, const Variant &p_container, bool &r_in) {
	switch (p_container.get_type()) {
		case Variant::STRING:
		case Variant::STRING_NAME:
			r_in = p_item.is_string() && String(p_container).contains(String(p_item));
			return p_item.is_string();
		case Variant::DICTIONARY:
			r_in = p_container.raw<Dictionary>().has(p_item);
			return true;
		case Variant::OBJECT: {
			const Object *object = p_container.get_validated_object();
			r_in = false;
			if (object && p_item.is_string()) {
				// Only the flag matters, which tells whether the object has such a property; the
				// value is dropped.
				object->get(p_item, &r_in);
			}
			return object && p_item.is_string();
		}
		default:
			if (!p_container.is_array()) {
				return false;
			}
			// A packed array is first converted to an Array, so each test costs a conversion of
			// the whole container.
			r_in = Array(p_container).has(p_item);
			return true;
	}
}

} // namespace

void Variant::evaluate(const Operator &p_op, const Variant &p_a, const Variant &p_b, Variant &r_ret, bool &r_valid) {
	bool answer = false;
	Variant result; // r_ret may be one of the two.
	switch (p_op) {
		case OP_EQUAL:
		case OP_NOT_EQUAL:
			r_valid = are_equal(p_a, p_b, answer);
			// For OP_NOT_EQUAL the right side is false, which turns the answer around.
			result = answer == (p_op == OP_EQUAL);
			break;
		case OP_LESS:
		case OP_GREATER:
			r_valid = p_op == OP_LESS ? is_less(p_a, p_b, answer) : is_less(p_b, p_a, answer);
			result = answer;
			break;
		case OP_LESS_EQUAL:
		case OP_GREATER_EQUAL: {
			bool equal = false;
			// Made of "less" or "equal" and not of a negated "greater", so that NaN <= 1 is false.
			// Both comparisons must be possible for the operands.
			r_valid = (p_op == OP_LESS_EQUAL ? is_less(p_a, p_b, answer) : is_less(p_b, p_a, answer)) &&
					are_equal(p_a, p_b, equal);
			result = answer || equal;
		} break;
		case OP_NEGATE:
			// Negation is a multiplication by the INT -1, so whole values stay whole and INT64_MIN
			// wraps to itself. Plane and Color use their own minus, and the || keeps them out of
			// calculated.
			r_valid = p_a.get_type() == PLANE || p_a.get_type() == COLOR ||
					calculated(OP_MULTIPLY, p_a, Variant(-1), result);
			if (p_a.get_type() == PLANE) {
				result = -p_a.raw<Plane>();
			} else if (p_a.get_type() == COLOR) {
				result = -p_a.raw<Color>();
			}
			break;
		case OP_POSITIVE:
			// The multiplication only finds out whether the type takes part in arithmetic; its
			// result is replaced by the operand itself.
			r_valid = calculated(OP_MULTIPLY, p_a, Variant(1), result);
			result = p_a;
			break;
		case OP_BIT_NEGATE:
			r_valid = p_a.get_type() == INT;
			result = r_valid ? Variant(~int64_t(p_a)) : Variant();
			break;
		case OP_AND:
		case OP_OR:
		case OP_XOR: {
			const bool a = p_a.booleanize();
			const bool b = p_b.booleanize();
			// Rests on the order of the enum, in which NIL, BOOL and INT come before FLOAT. Text,
			// vectors and arrays are refused here, while OP_NOT takes every type.
			const auto has_truth = [](const Variant &p_value) {
				return p_value.get_type() <= FLOAT || p_value.get_type() == OBJECT;
			};
			r_valid = has_truth(p_a) && has_truth(p_b);
			result = p_op == OP_AND ? a && b : p_op == OP_OR ? a || b : a != b;
		} break;
		case OP_NOT:
			r_valid = true;
			result = !p_a.booleanize();
			break;
		case OP_IN:
			r_valid = is_in(p_a, p_b, answer);
			result = answer;
			break;
		default:
			r_valid = calculated(p_op, p_a, p_b, result);
	}
	// What a failed division leaves is its reason.
	r_ret = r_valid || result.get_type() == STRING ? result : Variant();
}

// This value is the container and p_index the item looked for. False can mean absent or impossible
// to look up; r_valid, which may be null, tells the two apart.
bool Variant::in(const Variant &p_index, bool *r_valid) const {
	bool found = false;
	const bool valid = is_in(p_index, *this, found);
	if (r_valid) {
		*r_valid = valid;
	}
	return valid && found;
}

} // namespace godot
