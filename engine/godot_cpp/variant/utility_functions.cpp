/*
 * Implements the built-in functions that can be called by name, and the dispatcher that finds and
 * runs them. Many are thin forwards to Math, while others pick their behaviour from the type a
 * Variant holds. Binder and any_count wrap the functions in Function records with uniform
 * signatures, UtilityTable keys those records by name, and callp looks one up, checks the argument
 * count and types, then runs it. The wrappers check nothing themselves, so a call by name depends
 * on callp doing its checks first. The table is built at the first lookup and is not changed
 * afterwards.
 */
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/utility_functions.hpp>
#include <godot_cpp/variant/variant_type_of.hpp>

#include <core/call_error.hpp>
#include <core/variant_text.hpp>
#include <core/whole_number.hpp>

#include <algorithm>
#include <cstdio>

namespace godot {

// Defines a method that hands its argument to the Math function of the same name, so
// FORWARD_1(sin) becomes UtilityFunctions::sin calling Math::sin. A name can go in this list only
// if both classes spell it alike; lerpf, which calls Math::lerp, has to be written out by hand.
#define FORWARD_1(m_name)                                                                                              \
	double UtilityFunctions::m_name(double p_x) {                                                                      \
		return Math::m_name(p_x);                                                                                      \
	}
FORWARD_1(sin)
FORWARD_1(cos)
FORWARD_1(tan)
FORWARD_1(sinh)
FORWARD_1(cosh)
FORWARD_1(tanh)
FORWARD_1(asin)
FORWARD_1(acos)
FORWARD_1(atan)
FORWARD_1(asinh)
FORWARD_1(acosh)
FORWARD_1(atanh)
FORWARD_1(sqrt)
FORWARD_1(log)
FORWARD_1(exp)
FORWARD_1(deg_to_rad)
FORWARD_1(rad_to_deg)
FORWARD_1(linear_to_db)
FORWARD_1(db_to_linear)
#undef FORWARD_1

#define FORWARD_2(m_name)                                                                                              \
	double UtilityFunctions::m_name(double p_x, double p_y) {                                                          \
		return Math::m_name(p_x, p_y);                                                                                 \
	}
FORWARD_2(atan2)
FORWARD_2(fmod)
FORWARD_2(fposmod)
FORWARD_2(pow)
FORWARD_2(ease)
FORWARD_2(angle_difference)
FORWARD_2(pingpong)
#undef FORWARD_2

#define FORWARD_3(m_name)                                                                                              \
	double UtilityFunctions::m_name(double p_1, double p_2, double p_3) {                                              \
		return Math::m_name(p_1, p_2, p_3);                                                                            \
	}
FORWARD_3(lerp_angle)
FORWARD_3(inverse_lerp)
FORWARD_3(smoothstep)
FORWARD_3(move_toward)
FORWARD_3(rotate_toward)
FORWARD_3(wrapf)
#undef FORWARD_3

#define FORWARD_5(m_name)                                                                                              \
	double UtilityFunctions::m_name(double p_1, double p_2, double p_3, double p_4, double p_5) {                      \
		return Math::m_name(p_1, p_2, p_3, p_4, p_5);                                                                  \
	}
FORWARD_5(remap)
FORWARD_5(cubic_interpolate)
FORWARD_5(cubic_interpolate_angle)
FORWARD_5(bezier_interpolate)
FORWARD_5(bezier_derivative)
#undef FORWARD_5

double UtilityFunctions::cubic_interpolate_in_time(double p_from, double p_to, double p_pre, double p_post,
		double p_weight, double p_to_t, double p_pre_t, double p_post_t) {
	return Math::cubic_interpolate_in_time(p_from, p_to, p_pre, p_post, p_weight, p_to_t, p_pre_t, p_post_t);
}
double UtilityFunctions::cubic_interpolate_angle_in_time(double p_from, double p_to, double p_pre, double p_post,
		double p_weight, double p_to_t, double p_pre_t, double p_post_t) {
	return Math::cubic_interpolate_angle_in_time(p_from, p_to, p_pre, p_post, p_weight, p_to_t, p_pre_t, p_post_t);
}
int64_t UtilityFunctions::posmod(int64_t p_x, int64_t p_y) {
	// Integer modulo by zero is undefined behaviour in C++, so a zero divisor is reported and
	// answered with 0 before Math sees it.
	ERR_FAIL_COND_V_MSG(p_y == 0, 0, "Division by zero in posmod is undefined. Returning 0 as fallback.");
	return Math::posmod(p_x, p_y);
}
bool UtilityFunctions::is_nan(double p_x) {
	return Math::is_nan(p_x);
}
bool UtilityFunctions::is_inf(double p_x) {
	return Math::is_inf(p_x);
}
bool UtilityFunctions::is_finite(double p_x) {
	return Math::is_finite(p_x);
}
bool UtilityFunctions::is_equal_approx(double p_a, double p_b) {
	return Math::is_equal_approx(p_a, p_b);
}
bool UtilityFunctions::is_zero_approx(double p_x) {
	return Math::is_zero_approx(p_x);
}
int64_t UtilityFunctions::step_decimals(double p_x) {
	return Math::step_decimals(p_x);
}
double UtilityFunctions::lerpf(double p_from, double p_to, double p_weight) {
	return Math::lerp(p_from, p_to, p_weight);
}
int64_t UtilityFunctions::wrapi(int64_t p_value, int64_t p_min, int64_t p_max) {
	return Math::wrapi(p_value, p_min, p_max);
}
// Doubles a power of two until it is no longer below the value: 5 goes through 1, 2, 4 and gives
// 8, while 8 stays 8. Only the low 32 bits of the argument count.
int64_t UtilityFunctions::nearest_po2(int64_t p_value) {
	uint32_t power = 1;
	// The test for zero ends the loop when the shift pushes the single bit out of 32 bits. For
	// 2147483649 the power goes from 2147483648 to 0, and 0 is returned; without the test the loop
	// would never end.
	while (power && power < uint32_t(p_value)) {
		power <<= 1;
	}
	// Zero needs its own case, because the loop would leave power at 1 for it.
	return uint32_t(p_value) == 0 ? 0 : power;
}

double UtilityFunctions::floorf(double p_x) {
	return Math::floor(p_x);
}
int64_t UtilityFunctions::floori(double p_x) {
	// Rounding down comes before the conversion because a plain cast drops the fraction toward
	// zero: -1.5 must become -2, not -1.
	return whole_number(Math::floor(p_x));
}
double UtilityFunctions::ceilf(double p_x) {
	return Math::ceil(p_x);
}
int64_t UtilityFunctions::ceili(double p_x) {
	return whole_number(Math::ceil(p_x));
}
double UtilityFunctions::roundf(double p_x) {
	return Math::round(p_x);
}
int64_t UtilityFunctions::roundi(double p_x) {
	return whole_number(Math::round(p_x));
}
double UtilityFunctions::absf(double p_x) {
	return Math::abs(p_x);
}
int64_t UtilityFunctions::absi(int64_t p_x) {
	// Negating in unsigned arithmetic avoids signed overflow for the lowest int64_t, which has no
	// positive counterpart and comes back as itself. For -5 the subtraction wraps around to 5.
	return p_x < 0 ? int64_t(0 - uint64_t(p_x)) : p_x;
}
double UtilityFunctions::signf(double p_x) {
	// The two comparisons give 1 - 0, 0 - 1 or 0 - 0. NaN fails both, so its sign is 0.
	return (p_x > 0) - (p_x < 0);
}
int64_t UtilityFunctions::signi(int64_t p_x) {
	return (p_x > 0) - (p_x < 0);
}
double UtilityFunctions::snappedf(double p_x, double p_step) {
	return Math::snapped(p_x, p_step);
}
int64_t UtilityFunctions::snappedi(double p_x, int64_t p_step) {
	return whole_number(Math::snapped(p_x, double(p_step)));
}
int64_t UtilityFunctions::maxi(int64_t p_a, int64_t p_b) {
	return MAX(p_a, p_b);
}
double UtilityFunctions::maxf(double p_a, double p_b) {
	return MAX(p_a, p_b);
}
int64_t UtilityFunctions::mini(int64_t p_a, int64_t p_b) {
	return MIN(p_a, p_b);
}
double UtilityFunctions::minf(double p_a, double p_b) {
	return MIN(p_a, p_b);
}
int64_t UtilityFunctions::clampi(int64_t p_value, int64_t p_min, int64_t p_max) {
	return CLAMP(p_value, p_min, p_max);
}
double UtilityFunctions::clampf(double p_value, double p_min, double p_max) {
	return CLAMP(p_value, p_min, p_max);
}

// The ones that take a number or a vector: the vector's own method of that name does it.
static Variant by_type(
		const Variant &p_x, const char *p_method, int64_t (*p_whole)(int64_t), double (*p_real)(double)) {
	// Numbers go through plain function pointers and keep their kind: an int yields an int and a
	// float yields a float.
	if (p_x.get_type() == Variant::INT) {
		return p_whole(p_x);
	}
	if (p_x.get_type() == Variant::FLOAT) {
		return p_real(p_x);
	}
	const bool is_vector = p_x.get_type() >= Variant::VECTOR2 && p_x.get_type() <= Variant::VECTOR4I;
	ERR_FAIL_COND_V_MSG(!is_vector || p_x.get_type() == Variant::TRANSFORM2D, Variant(),
			vformat("Argument \"x\" must be \"int\", \"float\", \"Vector2\", \"Vector2i\", \"Vector3\", \"Vector3i\", "
					"\"Vector4\", or \"Vector4i\", not \"%s\".",
					Variant::get_type_name(p_x.get_type())));
	// Integer vectors have abs and sign but no floor, ceil or round. A missing method therefore
	// means there is nothing to do, and the value is returned as it is. The call runs on a
	// temporary copy, so the argument stays untouched.
	return p_x.has_method(p_method) ? Variant(p_x).call(p_method) : p_x;
}
// Stands in for floor, ceil and round on integers, which are whole already. Thus floor(5) stays
// the int 5, while floor(5.7) gives the float 5.0.
static int64_t itself(int64_t p_x) {
	return p_x;
}
Variant UtilityFunctions::floor(const Variant &p_x) {
	return by_type(p_x, "floor", itself, floorf);
}
Variant UtilityFunctions::ceil(const Variant &p_x) {
	return by_type(p_x, "ceil", itself, ceilf);
}
Variant UtilityFunctions::round(const Variant &p_x) {
	return by_type(p_x, "round", itself, roundf);
}
Variant UtilityFunctions::abs(const Variant &p_x) {
	return by_type(p_x, "abs", absi, absf);
}
Variant UtilityFunctions::sign(const Variant &p_x) {
	return by_type(p_x, "sign", signi, signf);
}
Variant UtilityFunctions::snapped(const Variant &p_x, const Variant &p_step) {
	if (p_x.is_num() && p_step.is_num()) {
		// The type of the step alone decides the type of the result: snapped(7.3, 2) gives the int
		// 8, and snapped(7.3, 2.0) gives the float 8.0.
		return p_step.get_type() == Variant::INT ? Variant(snappedi(p_x, p_step)) : Variant(snappedf(p_x, p_step));
	}
	// A vector is snapped by a step of its own type. Mixing a vector with a number, or two vector
	// types, is reported and yields null.
	ERR_FAIL_COND_V_MSG(p_x.get_type() != p_step.get_type() || !p_x.has_method("snapped"), Variant(),
			"Arguments \"x\" and \"step\" must be numbers or vectors of one type.");
	return Variant(p_x).call("snapped", p_step);
}

Variant UtilityFunctions::lerp(const Variant &p_from, const Variant &p_to, const Variant &p_weight) {
	// Two numbers always blend as doubles, even when both are ints: lerp(2, 6, 0.25) gives 3.0. An
	// int and a float may be mixed here, though callp turns that mix down before it gets this far.
	if (p_from.is_num() && p_to.is_num()) {
		return lerpf(p_from, p_to, p_weight);
	}
	ERR_FAIL_COND_V_MSG(p_from.get_type() != p_to.get_type(), Variant(),
			vformat("Argument \"to\" must be \"%s\", not \"%s\".", Variant::get_type_name(p_from.get_type()),
					Variant::get_type_name(p_to.get_type())));
	switch (p_from.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR3:
		case Variant::VECTOR4:
		case Variant::COLOR:
			return Variant(p_from).call("lerp", p_to, p_weight);
		// Rotations are blended along the arc with slerp, since blending their components one by
		// one would not keep them pure rotations.
		case Variant::QUATERNION:
		case Variant::BASIS:
			return Variant(p_from).call("slerp", p_to, p_weight);
		case Variant::TRANSFORM2D:
		case Variant::TRANSFORM3D:
			return Variant(p_from).call("interpolate_with", p_to, p_weight);
		default:
			ERR_FAIL_V_MSG(Variant(),
					vformat("Argument \"from\" must be \"int\", \"float\", \"Vector2\", \"Vector3\", \"Vector4\", "
							"\"Color\", \"Quaternion\", \"Basis\", \"Transform2D\", or \"Transform3D\", not \"%s\".",
							Variant::get_type_name(p_from.get_type())));
	}
}
Variant UtilityFunctions::wrap(const Variant &p_value, const Variant &p_min, const Variant &p_max) {
	ERR_FAIL_COND_V_MSG(!p_value.is_num() || !p_min.is_num() || !p_max.is_num(), Variant(),
			"Arguments \"value\", \"min\" and \"max\" must be numbers.");
	// One float among the three is enough to make the whole computation and its result a float:
	// wrap(5, 0, 3) gives the int 2, wrap(5, 0, 3.0) the float 2.0.
	const bool whole =
			p_value.get_type() == Variant::INT && p_min.get_type() == Variant::INT && p_max.get_type() == Variant::INT;
	return whole ? Variant(wrapi(p_value, p_min, p_max)) : Variant(wrapf(p_value, p_min, p_max));
}

// The first of those that no other one beats.
static Variant best_of(const Variant **p_args, int p_argcount, Variant::Operator p_beats) {
	// Reads the first argument without looking at the count, so there must be at least one. The
	// table asks for two for max and min, and clamp passes exactly two.
	Variant best = *p_args[0];
	for (int i = 1; i < p_argcount; i++) {
		Variant beaten;
		bool valid = false;
		// The challenger is on the left and the current best on the right. Both operators passed
		// in are strict, so a tie keeps the earlier value: max(3, 7, 7.0) returns the int 7,
		// because 7.0 > 7 is false.
		Variant::evaluate(p_beats, *p_args[i], best, beaten, valid);
		ERR_FAIL_COND_V_MSG(!valid, Variant(),
				vformat("Cannot compare a value of type \"%s\" with one of type \"%s\".",
						Variant::get_type_name(p_args[i]->get_type()), Variant::get_type_name(best.get_type())));
		best = beaten.booleanize() ? *p_args[i] : best;
	}
	return best;
}
Variant UtilityFunctions::highest(const Variant **p_args, int p_argcount) {
	return best_of(p_args, p_argcount, Variant::OP_GREATER);
}
Variant UtilityFunctions::lowest(const Variant **p_args, int p_argcount) {
	return best_of(p_args, p_argcount, Variant::OP_LESS);
}
// Raises the value to the minimum first and then cuts it at the maximum. If the bounds are crossed
// the maximum wins: clamp(5, 7, 3) is raised to 7 and then cut to 3. The result keeps the type of
// whichever argument was picked.
Variant UtilityFunctions::clamp(const Variant &p_value, const Variant &p_min, const Variant &p_max) {
	const Variant *raised[] = { &p_value, &p_min };
	const Variant low = highest(raised, 2);
	const Variant *cut[] = { &low, &p_max };
	return lowest(cut, 2);
}

void UtilityFunctions::randomize() {
	Math::randomize();
}
int64_t UtilityFunctions::randi() {
	return Math::rand();
}
double UtilityFunctions::randf() {
	return Math::randf();
}
int64_t UtilityFunctions::randi_range(int64_t p_from, int64_t p_to) {
	// Both bounds are narrowed to 32 bits before the draw, so they have to fit in an int32_t.
	return Math::random(int32_t(p_from), int32_t(p_to));
}
double UtilityFunctions::randf_range(double p_from, double p_to) {
	return Math::random(p_from, p_to);
}
double UtilityFunctions::randfn(double p_mean, double p_deviation) {
	return Math::randfn(p_mean, p_deviation);
}
void UtilityFunctions::seed(int64_t p_base) {
	// The cast keeps the bit pattern, so a negative base is a valid seed too and stands for a
	// large unsigned one.
	Math::seed(uint64_t(p_base));
}
// Works on a local copy of the seed and returns two entries: the number drawn, then the seed as
// Math leaves it.
PackedInt64Array UtilityFunctions::rand_from_seed(int64_t p_seed) {
	uint64_t seed = uint64_t(p_seed);
	const uint32_t drawn = Math::rand_from_seed(&seed);
	// The draw is unsigned and 32 bits wide, so widening it to int64_t never makes it negative.
	return { int64_t(drawn), int64_t(seed) };
}

int64_t UtilityFunctions::type_of(const Variant &p_variable) {
	return p_variable.get_type();
}
// Settles the simple cases first: an index that is no type is reported and gives null, and a value
// already of the wanted type is returned unchanged. The rest are built from the Variant by the
// conversion of the target class.
Variant UtilityFunctions::type_convert(const Variant &p_variant, int64_t p_type) {
	ERR_FAIL_INDEX_V_MSG(p_type, Variant::VARIANT_MAX, Variant(),
			"Invalid type argument to type_convert(), use the TYPE_* constants.");
	const Variant::Type type = Variant::Type(p_type);
	if (p_variant.get_type() == type) {
		return p_variant;
	}
	// Text is made with stringify, the same way as in text_of, so converting to a string gives
	// what str() would give for that value.
	if (type == Variant::STRING) {
		return p_variant.stringify();
	}
	// Every value has a form in every type, if only the empty one.
	switch (type) {
// One case per target type: constructs the class from the Variant, then lets the return wrap it in
// a Variant again.
#define CONVERT(m_type, m_class)                                                                                       \
	case Variant::m_type:                                                                                              \
		return m_class(p_variant);
		CONVERT(BOOL, bool)
		CONVERT(INT, int64_t)
		CONVERT(FLOAT, double)
		CONVERT(VECTOR2, Vector2)
		CONVERT(VECTOR2I, Vector2i)
		CONVERT(RECT2, Rect2)
		CONVERT(RECT2I, Rect2i)
		CONVERT(VECTOR3, Vector3)
		CONVERT(VECTOR3I, Vector3i)
		CONVERT(TRANSFORM2D, Transform2D)
		CONVERT(VECTOR4, Vector4)
		CONVERT(VECTOR4I, Vector4i)
		CONVERT(PLANE, Plane)
		CONVERT(QUATERNION, Quaternion)
		CONVERT(AABB, AABB)
		CONVERT(BASIS, Basis)
		CONVERT(TRANSFORM3D, Transform3D)
		CONVERT(PROJECTION, Projection)
		CONVERT(COLOR, Color)
		CONVERT(STRING_NAME, StringName)
		CONVERT(NODE_PATH, NodePath)
		CONVERT(RID, RID)
		CONVERT(CALLABLE, Callable)
		CONVERT(SIGNAL, Signal)
		CONVERT(DICTIONARY, Dictionary)
		CONVERT(ARRAY, Array)
		CONVERT(PACKED_BYTE_ARRAY, PackedByteArray)
		CONVERT(PACKED_INT32_ARRAY, PackedInt32Array)
		CONVERT(PACKED_INT64_ARRAY, PackedInt64Array)
		CONVERT(PACKED_FLOAT32_ARRAY, PackedFloat32Array)
		CONVERT(PACKED_FLOAT64_ARRAY, PackedFloat64Array)
		CONVERT(PACKED_STRING_ARRAY, PackedStringArray)
		CONVERT(PACKED_VECTOR2_ARRAY, PackedVector2Array)
		CONVERT(PACKED_VECTOR3_ARRAY, PackedVector3Array)
		CONVERT(PACKED_COLOR_ARRAY, PackedColorArray)
		CONVERT(PACKED_VECTOR4_ARRAY, PackedVector4Array)
#undef CONVERT
		case Variant::OBJECT:
			// An object that was passed in has already been returned above, so only other types
			// get here. They become an object Variant holding null, not a plain null.
			return Variant((Object *)nullptr);
		// TYPE_NIL ends up here, and its only value is null.
		default:
			return Variant();
	}
}

// Joins the arguments with nothing between them, so "a" and 1 make "a1". Shared by str() and by
// the printing and reporting functions.
String UtilityFunctions::text_of(const Variant **p_args, int p_argcount) {
	String text;
	for (int i = 0; i < p_argcount; i++) {
		text += p_args[i]->stringify();
	}
	return text;
}
static void write(FILE *p_stream, const String &p_text, const char *p_end) {
	// The line end is joined to the text first so that the line goes out in a single fputs. The
	// UTF-8 buffer is a temporary that lives until the end of this statement, which is long enough
	// for the call.
	fputs((p_text + p_end).utf8().get_data(), p_stream);
	// Flushing at once keeps the line from being lost in the buffer if the process dies soon
	// after.
	fflush(p_stream);
}
void UtilityFunctions::print_line(const Variant **p_args, int p_argcount) {
	write(stdout, text_of(p_args, p_argcount), "\n");
}
void UtilityFunctions::print_error_line(const Variant **p_args, int p_argcount) {
	write(stderr, text_of(p_args, p_argcount), "\n");
}
void UtilityFunctions::tell_error(const Variant **p_args, int p_argcount) {
	// The last flag tells errors from warnings: false here, true in tell_warning. The reported
	// function name is the one callers use, push_error, not the name of this method.
	_err_print_error("push_error", __FILE__, __LINE__, text_of(p_args, p_argcount), "", true, false);
}
void UtilityFunctions::tell_warning(const Variant **p_args, int p_argcount) {
	_err_print_error("push_warning", __FILE__, __LINE__, text_of(p_args, p_argcount), "", true, true);
}

String UtilityFunctions::error_string(int64_t p_error) {
	// Indexed directly by the error code, so the order must follow the Error enum with no gaps:
	// code 7 gives "File not found". A new code needs its text at the same position, and the bound
	// below has to move with the last one.
	static const char *TEXTS[] = { "OK", "Failed", "Unavailable", "Unconfigured", "Unauthorized",
		"Parameter out of range", "Out of memory", "File not found", "File: Bad drive", "File: Bad path",
		"File: Permission denied", "File already in use", "Can't open file", "Can't write file", "Can't read file",
		"File unrecognized", "File corrupt", "Missing dependencies for file", "End of file", "Can't open",
		"Can't create", "Query failed", "Already in use", "Locked", "Timeout", "Can't connect", "Can't resolve",
		"Connection error", "Can't acquire resource", "Can't fork", "Invalid data", "Invalid parameter",
		"Already exists", "Does not exist", "Can't read database", "Can't write database", "Compilation failed",
		"Method not found", "Link failed", "Script failed", "Cyclic link detected", "Invalid declaration",
		"Duplicate symbol", "Parse error", "Busy", "Skip", "Help", "Bug", "Printer on fire" };
	return p_error >= 0 && p_error <= ERR_PRINTER_ON_FIRE ? TEXTS[p_error] : "(invalid error code)";
}
String UtilityFunctions::type_string(int64_t p_type) {
	ERR_FAIL_INDEX_V_MSG(p_type, Variant::VARIANT_MAX, "<invalid type>",
			"Invalid type argument to type_string(), use the TYPE_* constants.");
	return Variant::get_type_name(Variant::Type(p_type));
}
String UtilityFunctions::var_to_str(const Variant &p_variable) {
	return variant_to_text(p_variable);
}
Variant UtilityFunctions::str_to_var(const String &p_string) {
	VariantTextReader reader(p_string);
	Variant value;
	// On a parse error the line and reason are reported and null is returned; whatever was read so
	// far is dropped.
	ERR_FAIL_COND_V_MSG(reader.read_value(value) != OK, Variant(),
			"Parse error at line " + itos(reader.get_line()) + ": " + reader.get_error() + ".");
	return value;
}
int64_t UtilityFunctions::hash(const Variant &p_variable) {
	return p_variable.hash();
}
Object *UtilityFunctions::instance_from_id(int64_t p_instance_id) {
	return ObjectDB::get_instance(uint64_t(p_instance_id));
}
bool UtilityFunctions::is_instance_id_valid(int64_t p_id) {
	return instance_from_id(p_id) != nullptr;
}
bool UtilityFunctions::is_instance_valid(const Variant &p_instance) {
	// Gives null both for a Variant that holds no object and for one whose object has been freed,
	// so either counts as not valid.
	return p_instance.get_validated_object() != nullptr;
}
bool UtilityFunctions::is_same(const Variant &p_a, const Variant &p_b) {
	return p_a.identity_compare(p_b);
}

namespace {

// A callable entry in one of two shapes. With a fixed argument count, call and types are set. With
// an open count, call_with_any and least are set, call is null and types is empty. Code tells them
// apart by testing call_with_any.
struct Function {
	void (*call)(const Variant **p_args, Variant &r_ret);
	// One entry per parameter, in order. Its size is the exact argument count, and callp checks
	// each argument against the entry at its place.
	std::vector<Variant::Type> types;
	// Takes any count from `least` on.
	Variant (*call_with_any)(const Variant **p_args, int p_argcount) = nullptr;
	// Means something only when call_with_any is set.
	int least = 0;
};

// Turns a function pointer known at compile time into a Function. The specialisation below exists
// to take the return type and parameter types out of the pointer's own type.
template <auto F>
struct Binder;
// For pow, R is double and P is double, double, so types becomes two FLOAT entries and the call
// becomes F(double(*p_args[0]), double(*p_args[1])).
template <typename R, typename... P, R (*F)(P...)>
struct Binder<F> {
	template <size_t... I>
	static void call(const Variant **p_args, Variant &r_ret, std::index_sequence<I...>) {
		if constexpr (std::is_void_v<R>) {
			// The index pack pairs each parameter type with the argument at its place. decay_t
			// strips const and reference, so a const String & parameter gets a String built from
			// the Variant. Nothing is checked here: too few arguments would read past the array.
			F(std::decay_t<P>(*p_args[I])...);
			// A function without a result still sets r_ret, so the caller does not see an old
			// value in it.
			r_ret = Variant();
		} else {
			r_ret = F(std::decay_t<P>(*p_args[I])...);
		}
	}
	static Function function() {
		// The lambda captures nothing, which is what lets it turn into the plain function pointer
		// stored in Function.
		return { [](const Variant **p_args, Variant &r_ret) { call(p_args, r_ret, std::index_sequence_for<P...>()); },
			{ variant_type_of<P>()... } };
	}
};

// Wraps a function that takes the raw argument array and its length. Leaving call null and types
// empty marks the entry as open in count.
template <auto F>
Function any_count(int p_least) {
	return { nullptr, {},
		[](const Variant **p_args, int p_argcount) -> Variant {
			// decltype only inspects the type of the call and does not run it. The void case needs
			// its own branch because a void result cannot be returned as a Variant.
			if constexpr (std::is_void_v<decltype(F(p_args, p_argcount))>) {
				F(p_args, p_argcount);
				return Variant();
			} else {
				return F(p_args, p_argcount);
			}
		},
		p_least };
}

} // namespace

// Maps the names callers use to Function records. A function missing from this constructor cannot
// be reached through callp, and has_function denies it.
struct UtilityTable {
	HashMap<StringName, Function> functions;

	UtilityTable() {
// Uses the one name both as the key and as the method, so it fits only where the two are equal and
// the method has a fixed parameter list.
#define FUNCTION(m_name) functions.insert(#m_name, Binder<&UtilityFunctions::m_name>::function());
		FUNCTION(sin)
		FUNCTION(cos)
		FUNCTION(tan)
		FUNCTION(sinh)
		FUNCTION(cosh)
		FUNCTION(tanh)
		FUNCTION(asin)
		FUNCTION(acos)
		FUNCTION(atan)
		FUNCTION(atan2)
		FUNCTION(asinh)
		FUNCTION(acosh)
		FUNCTION(atanh)
		FUNCTION(sqrt)
		FUNCTION(fmod)
		FUNCTION(fposmod)
		FUNCTION(posmod)
		FUNCTION(floor)
		FUNCTION(floorf)
		FUNCTION(floori)
		FUNCTION(ceil)
		FUNCTION(ceilf)
		FUNCTION(ceili)
		FUNCTION(round)
		FUNCTION(roundf)
		FUNCTION(roundi)
		FUNCTION(abs)
		FUNCTION(absf)
		FUNCTION(absi)
		FUNCTION(sign)
		FUNCTION(signf)
		FUNCTION(signi)
		FUNCTION(snapped)
		FUNCTION(snappedf)
		FUNCTION(snappedi)
		FUNCTION(pow)
		FUNCTION(log)
		FUNCTION(exp)
		FUNCTION(is_nan)
		FUNCTION(is_inf)
		FUNCTION(is_equal_approx)
		FUNCTION(is_zero_approx)
		FUNCTION(is_finite)
		FUNCTION(ease)
		FUNCTION(step_decimals)
		FUNCTION(lerp)
		FUNCTION(lerpf)
		FUNCTION(cubic_interpolate)
		FUNCTION(cubic_interpolate_angle)
		FUNCTION(cubic_interpolate_in_time)
		FUNCTION(cubic_interpolate_angle_in_time)
		FUNCTION(bezier_interpolate)
		FUNCTION(bezier_derivative)
		FUNCTION(angle_difference)
		FUNCTION(lerp_angle)
		FUNCTION(inverse_lerp)
		FUNCTION(remap)
		FUNCTION(smoothstep)
		FUNCTION(move_toward)
		FUNCTION(rotate_toward)
		FUNCTION(deg_to_rad)
		FUNCTION(rad_to_deg)
		FUNCTION(linear_to_db)
		FUNCTION(db_to_linear)
		FUNCTION(wrap)
		FUNCTION(wrapi)
		FUNCTION(wrapf)
		FUNCTION(maxi)
		FUNCTION(maxf)
		FUNCTION(mini)
		FUNCTION(minf)
		FUNCTION(clamp)
		FUNCTION(clampi)
		FUNCTION(clampf)
		FUNCTION(nearest_po2)
		FUNCTION(pingpong)
		FUNCTION(randomize)
		FUNCTION(randi)
		FUNCTION(randf)
		FUNCTION(randi_range)
		FUNCTION(randf_range)
		FUNCTION(randfn)
		FUNCTION(seed)
		FUNCTION(rand_from_seed)
		FUNCTION(type_convert)
		FUNCTION(error_string)
		FUNCTION(type_string)
		FUNCTION(var_to_str)
		FUNCTION(str_to_var)
		FUNCTION(hash)
		FUNCTION(instance_from_id)
		FUNCTION(is_instance_id_valid)
		FUNCTION(is_instance_valid)
		FUNCTION(is_same)
#undef FUNCTION
		functions.insert("typeof", Binder<&UtilityFunctions::type_of>::function());
		// These keys differ from their method names: max runs highest and str runs text_of. The
		// number is the least count callp accepts, and two here also guarantees best_of its first
		// argument.
		functions.insert("max", any_count<&UtilityFunctions::highest>(2));
		functions.insert("min", any_count<&UtilityFunctions::lowest>(2));
		functions.insert("str", any_count<&UtilityFunctions::text_of>(1));
		functions.insert("print", any_count<&UtilityFunctions::print_line>(1));
		functions.insert("printerr", any_count<&UtilityFunctions::print_error_line>(1));
		functions.insert("push_error", any_count<&UtilityFunctions::tell_error>(1));
		functions.insert("push_warning", any_count<&UtilityFunctions::tell_warning>(1));
	}

	static const Function *find(const StringName &p_name) {
		// Built on the first call, and C++ guarantees that this happens once even with several
		// threads. As the table is const and lives until the program ends, the returned pointers
		// stay good; an unknown name gives null.
		static const UtilityTable table;
		return table.functions.getptr(p_name);
	}
};

bool UtilityFunctions::has_function(const StringName &p_name) {
	return UtilityTable::find(p_name) != nullptr;
}

// Gives -1 both for an unknown name and for a function with an open count, such as max;
// has_function tells the two apart. A function without parameters, such as randi, gives 0.
int argument_count_of_utility(const StringName &p_name) {
	const Function *function = UtilityTable::find(p_name);
	return function && !function->call_with_any ? int(function->types.size()) : -1;
}

// Functions that are declared to take anything still refuse some of it. The place of the first such, or -1.
static int refused_argument(const String &p_name, const Variant **p_args, int p_argcount, Variant::Type &r_wanted) {
	// The lambdas index p_args without a bounds check, so callp must have verified the count
	// before calling this function.
	const auto is_one_of = [&](int p_place, std::initializer_list<Variant::Type> p_types) {
		return std::find(p_types.begin(), p_types.end(), p_args[p_place]->get_type()) != p_types.end();
	};
	const auto is_number = [&](int p_place) { return is_one_of(p_place, { Variant::INT, Variant::FLOAT }); };
	const auto is_real_vector = [&] { return is_one_of(0, { Variant::VECTOR2, Variant::VECTOR3, Variant::VECTOR4 }); };
	// NIL means that no single type can be named as the expected one, as when several would do.
	r_wanted = Variant::NIL;
	if (p_name == "floor" || p_name == "ceil" || p_name == "round" || p_name == "abs" || p_name == "sign") {
		return is_number(0) || is_real_vector() ||
						is_one_of(0, { Variant::VECTOR2I, Variant::VECTOR3I, Variant::VECTOR4I })
				? -1
				: 0;
	}
	if (p_name == "lerp") {
		if (!is_number(0) && !is_real_vector() &&
				!is_one_of(0,
						{ Variant::COLOR, Variant::QUATERNION, Variant::BASIS, Variant::TRANSFORM2D,
								Variant::TRANSFORM3D })) {
			return 0;
		}
		r_wanted = p_args[0]->get_type();
		// Both ends must have exactly the same type here. For lerp(1, 2.0, 0.5) this returns place
		// 1 with INT as the wanted type.
		return p_args[1]->get_type() == r_wanted ? -1 : 1;
	}
	for (int i = 0; i < p_argcount; i++) {
		if ((p_name == "min" || p_name == "max") && !is_number(i)) {
			r_wanted = Variant::FLOAT;
			return i;
		}
		// Place 0 is the value itself. Each bound is tried against it with a real comparison, and
		// if the two types have no such operator, the bound is refused and the value's type is
		// named as wanted.
		if (p_name == "clamp" && i > 0) {
			Variant is_less;
			bool compares = false;
			Variant::evaluate(Variant::OP_LESS, *p_args[0], *p_args[i], is_less, compares);
			if (!compares) {
				r_wanted = p_args[0]->get_type();
				return i;
			}
		}
	}
	return -1;
}

// Checks run from cheap to specific: name, count, refused arguments, declared types. On any
// failure r_error says why, r_ret is left as it was and the function is not run.
void UtilityFunctions::callp(const StringName &p_name, const Variant **p_args, int p_argcount, Variant &r_ret,
		GDExtensionCallError &r_error) {
	r_error = { GDEXTENSION_CALL_OK, 0, 0 };
	const Function *function = UtilityTable::find(p_name);
	if (!function) {
		r_error.error = GDEXTENSION_CALL_ERROR_INVALID_METHOD;
		return;
	}
	const int count = int(function->types.size());
	// An open count can only be too low, while a fixed one must match exactly. Calling pow with
	// one argument gives too few with 2 expected; with three it gives too many, again with 2
	// expected.
	if (function->call_with_any ? p_argcount < function->least : p_argcount != count) {
		const bool few = function->call_with_any || p_argcount < count;
		r_error.error = few ? GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS : GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS;
		r_error.expected = function->call_with_any ? function->least : count;
		return;
	}
	Variant::Type instead = Variant::NIL;
	// Has to come before the open-count call below, since that path returns without reaching the
	// check of declared types. It is what keeps a string out of max, for example.
	if (const int refused = refused_argument(p_name, p_args, p_argcount, instead); refused >= 0) {
		r_error = { GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, refused, int32_t(instead) };
		return;
	}
	if (function->call_with_any) {
		r_ret = function->call_with_any(p_args, p_argcount);
		return;
	}
	for (int i = 0; i < count; i++) {
		const Variant::Type wanted = function->types[size_t(i)];
		// Strict conversion still lets an int stand in for a float, so sin(1) passes. A string
		// does not, and sin("1") fails with argument 0 and FLOAT expected.
		if (!Variant::can_convert_strict(p_args[i]->get_type(), wanted)) {
			r_error = { GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, i, int32_t(wanted) };
			return;
		}
	}
	// Count and types are settled by now, which is what Binder's unchecked conversions rely on.
	function->call(p_args, r_ret);
}

} // namespace godot
