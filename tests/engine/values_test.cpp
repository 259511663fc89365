/*
 * Holds Variant and the types it carries to the engine's answers, mostly through tables whose
 * cells are text in the engine's own notation. A cell is parsed into a value, run through a call,
 * an operator or a conversion, and the result is written back as text, so that type and value are
 * compared in one string. What can't be put in a table, such as sharing, lifetimes, threads and
 * seeds, is written out step by step. Where a refusal should be reported, a test::Reports is set
 * up before the operation runs, and its text is searched afterwards.
 */
#include "support/callables.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include "engine/core/whole_number.hpp"

#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <thread>
#include <vector>

using namespace godot;

// Read as UTF-8 because some cells hold letters beyond ASCII, such as the Greek and the umlaut in
// the to_lower row.
static Variant value(const char *p_text) {
	return UtilityFunctions::str_to_var(String::utf8(p_text));
}
// This notation keeps types apart: 3 and 3.0, or "a" and &"a", are different text, though == on
// the values calls both pairs equal.
static String text(const Variant &p_value) {
	return UtilityFunctions::var_to_str(p_value);
}

// Many rows sit on an edge. A negative count in left() leaves that many off the end, so "hello"
// gives "hel". slice(2, -4, -1) walks backwards from index 2, and -4 lies just before index 0, so
// that 3 is still included. Text filled in by format() isn't searched for placeholders again,
// hence "1 {a}". merged() keeps the value already there, and has_point() leaves out the right
// edge.
TEST("values answer to their methods by name") {
	// The value, the method, its arguments and the answer, all as the engine writes them.
	static const char *CALLS[][4] = {
		{ R"("play_sound")", "capitalize", "[]", R"("Play Sound")" },
		{ R"("PlaySound2D")", "capitalize", "[]", R"("Play Sound 2d")" },
		{ R"("LINEAR_DAMP")", "capitalize", "[]", R"("Linear Damp")" },
		{ R"("LowPassFilter")", "to_snake_case", "[]", R"("low_pass_filter")" },
		{ R"("open_door")", "to_pascal_case", "[]", R"("OpenDoor")" },
		{ R"("a,b,,c")", "split", R"([","])", R"(PackedStringArray("a", "b", "", "c"))" },
		{ R"("a,b,,c")", "split", R"([",", false, 1])", R"(PackedStringArray("a", "b,,c"))" },
		{ R"("abc")", "split", "[]", R"(PackedStringArray("a", "b", "c"))" },
		{ R"("")", "split", R"([","])", R"(PackedStringArray(""))" },
		{ R"("a,b,c")", "rsplit", R"([",", true, 1])", R"(PackedStringArray("a,b", "c"))" },
		{ R"(", ")", "join", R"([["a", "b"]])", R"("a, b")" },
		{ R"("a/b/c")", "get_slice", R"(["/", 1])", R"("b")" },
		{ R"("abc")", "get_slice", R"(["/", 1])", R"("abc")" },
		{ R"("hello")", "left", "[-2]", R"("hel")" },
		{ R"("hello")", "right", "[-2]", R"("llo")" },
		{ R"("hello")", "substr", "[1, 3]", R"("ell")" },
		{ R"("hello")", "substr", "[-9223372036854775807, 3]", R"("")" },
		{ R"("hello")", "erase", "[1, 9223372036854775807]", R"("h")" },
		{ R"("hello")", "find", R"(["l", 3])", "3" },
		{ R"("hello")", "rfind", R"(["l"])", "3" },
		{ R"("hello")", "find", R"([""])", "-1" },
		{ R"("hello")", "begins_with", R"([""])", "true" },
		{ R"("ÄRGER ΩΣ")", "to_lower", "[]", R"("ärger ωσ")" },
		{ R"("aXbxc")", "replacen", R"(["x", "-"])", R"("a-b-c")" },
		{ R"("  a	")", "strip_edges", "[]", R"("a")" },
		{ R"("-12abc3.7")", "to_int", "[]", "-123" },
		{ R"("3.5e1x")", "to_float", "[]", "35.0" },
		{ R"("x3")", "to_float", "[]", "0.0" },
		{ R"("1e3")", "is_valid_float", "[]", "true" },
		{ R"(" 1")", "is_valid_float", "[]", "false" },
		{ R"("+3")", "is_valid_int", "[]", "true" },
		{ R"("")", "is_valid_int", "[]", "false" },
		{ R"("3.14159")", "pad_decimals", "[2]", R"("3.14")" },
		{ R"("-3")", "pad_zeros", "[3]", R"("-003")" },
		{ R"("7")", "lpad", R"([3, "0"])", R"("007")" },
		{ R"("res://a/b.tar.gz")", "get_extension", "[]", R"("gz")" },
		{ R"("res://a/b.c/d")", "get_extension", "[]", R"("")" },
		{ R"("res://a.tscn")", "get_base_dir", "[]", R"("res://")" },
		{ R"("a/b/../c/./d")", "simplify_path", "[]", R"("a/c/d")" },
		{ R"("res://a//b/..")", "simplify_path", "[]", R"("res://a")" },
		{ R"("a/b:c")", "validate_filename", "[]", R"("a_b_c")" },
		{ R"("file10")", "naturalnocasecmp_to", R"(["File9"])", "1" },
		{ R"("Player.tscn")", "match", R"(["*.t?cn"])", "true" },
		{ R"("{a} {b}")", "format", R"([{"a": 1, "b": "{a}"}])", R"("1 {a}")" },
		{ R"("{0}-{1}")", "format", "[[1.5, true]]", R"("1.5-true")" },
		{ R"(&"jump")", "length", "[]", "4" },
		{ "Vector2(3, 4)", "normalized", "[]", "Vector2(0.6, 0.8)" },
		{ "Vector2(0, 0)", "normalized", "[]", "Vector2(0, 0)" },
		{ "Vector2(3, 4)", "limit_length", "[]", "Vector2(0.6, 0.8)" },
		{ "Vector2(1, 1)", "lerp", "[Vector2(3, 5), 0.5]", "Vector2(2, 3)" },
		{ "Vector2(0, 0)", "move_toward", "[Vector2(0, 3), 5]", "Vector2(0, 3)" },
		{ "Vector2i(-7, 7)", "snapped", "[Vector2i(4, 4)]", "Vector2i(-8, 8)" },
		{ "Vector3(1, 2, 3)", "slide", "[Vector3(0, 1, 0)]", "Vector3(1, 0, 3)" },
		{ "Vector3(1, 0, 0)", "cross", "[Vector3(0, 1, 0)]", "Vector3(0, 0, 1)" },
		{ "Rect2(0, 0, 10, 10)", "has_point", "[Vector2(10, 5)]", "false" },
		{ "Rect2(0, 0, 4, 4)", "merge", "[Rect2(6, 2, 1, 1)]", "Rect2(0, 0, 7, 4)" },
		{ "Plane(0, 1, 0, 2)", "distance_to", "[Vector3(0, 5, 0)]", "3.0" },
		{ "Plane(0, 1, 0, 2)", "intersects_ray", "[Vector3(0, 5, 0), Vector3(0, 1, 0)]", "null" },
		{ "Plane(0, 1, 0, 2)", "intersects_ray", "[Vector3(1, 5, 0), Vector3(0, -1, 0)]", "Vector3(1, 2, 0)" },
		{ "Color(1, 0.5, 0, 0.25)", "to_html", "[]", R"("ff800040")" },
		{ R"(NodePath("a/b:c:d"))", "get_concatenated_subnames", "[]", R"(&"c:d")" },
		{ R"(NodePath("a/b:c"))", "get_as_property_path", "[]", R"(NodePath(":a/b:c"))" },
		{ "[3, 1, 2]", "slice", "[0, 2]", "[3, 1]" },
		{ "[3, 1, 2]", "slice", "[2, -4, -1]", "[2, 1, 3]" },
		{ "[3, 1, 2]", "max", "[]", "3" },
		{ R"([3, "a", 2])", "max", "[]", "null" },
		{ R"(["a", &"b"])", "has", R"(["b"])", "true" },
		{ "[1, 2, 1]", "count", "[1]", "2" },
		{ R"({"a": 1})", "get", R"([&"a"])", "1" },
		{ R"({"a": 1})", "get", R"(["b"])", "null" },
		{ R"({"a": 1})", "merged", R"([{"a": 2, "b": 3}])", "{\n\"a\": 1,\n\"b\": 3\n}" },
		{ "PackedInt32Array(1, 2)", "has", "[2]", "true" },
	};
	for (const auto &[self, method, arguments, answer] : CALLS) {
		Variant called = value(self);
		const Array given = value(arguments);
		// callp() takes pointers to the arguments. These point at the elements of given, which
		// therefore has to stay alive and unchanged until the call is over.
		std::vector<const Variant *> pointers;
		for (const Variant &argument : given) {
			pointers.push_back(&argument);
		}
		Variant result;
		// Starts anew for each row, so that a failed call can't colour the next one.
		GDExtensionCallError error = {};
		called.callp(method, pointers.data(), int(pointers.size()), result, error);
		if (error.error != GDEXTENSION_CALL_OK || text(result) != String::utf8(answer)) {
			test::fail(__FILE__, __LINE__,
					vformat("%s.%s(%s) is %s, not %s", String::utf8(self), method, arguments, text(result),
							String::utf8(answer)));
		}
	}

	GDExtensionCallError error = {};
	Variant result;
	const Variant word = "x";
	// Four pointers to the same word serve all the calls below, which differ only in how many they
	// say they pass.
	const Variant *arguments[] = { &word, &word, &word, &word };
	Variant("abc").callp("nothing", arguments, 0, result, error);
	CHECK_EQ(int(error.error), int(GDEXTENSION_CALL_ERROR_INVALID_METHOD));
	// find() needs the text and may take a start, so expected is 1 when too few are given and 2
	// when too many.
	Variant("abc").callp("find", arguments, 0, result, error);
	CHECK(error.error == GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS && error.expected == 1);
	Variant("abc").callp("find", arguments, 4, result, error);
	CHECK(error.error == GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS && error.expected == 2);
	// For an argument of the wrong type, expected holds the type that was wanted and not a count.
	Variant("abc").callp("left", arguments, 1, result, error);
	CHECK(error.error == GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT && error.expected == Variant::INT);
}

// Whole numbers stay whole, so 7 / 2 is 3 while 7 / 2.0 is 3.5, and a sum past the largest one
// wraps to the smallest. Operators with one operand get null as the second. A vector times a
// transform undoes it: the transform takes (1, 0) to (0, 1) + (5, 0) = (5, 1), and (5, 1) on the
// left gives (1, 0) back.
TEST("operators work on every pair of types that the engine pairs") {
	static const struct {
		const char *a;
		Variant::Operator op;
		const char *b;
		const char *result; // Null where the two don't go together.
	} SUMS[] = {
		{ "7", Variant::OP_DIVIDE, "2", "3" },
		{ "7", Variant::OP_DIVIDE, "2.0", "3.5" },
		{ "7", Variant::OP_DIVIDE, "0", nullptr },
		{ "-9223372036854775807", Variant::OP_DIVIDE, "-1", "9223372036854775807" },
		{ "-9223372036854775807", Variant::OP_MODULE, "-1", "0" },
		{ "9223372036854775807", Variant::OP_ADD, "1", "-9223372036854775808" },
		{ "2", Variant::OP_POWER, "10", "1024" },
		{ "1", Variant::OP_SHIFT_LEFT, "64", nullptr },
		{ "1", Variant::OP_EQUAL, "1.0", "true" },
		{ "\"a\"", Variant::OP_EQUAL, "&\"a\"", "true" },
		{ "\"a\"", Variant::OP_EQUAL, "1", nullptr },
		{ "\"a\"", Variant::OP_NOT_EQUAL, "null", "true" },
		{ "\"a\"", Variant::OP_ADD, "&\"b\"", "\"ab\"" },
		{ "\"%d %s\"", Variant::OP_MODULE, "[3, \"x\"]", "\"3 x\"" },
		{ "\"%d\"", Variant::OP_MODULE, "\"x\"", nullptr },
		{ "\"a\"", Variant::OP_IN, "\"cab\"", "true" },
		{ "&\"a\"", Variant::OP_IN, "{\"a\": 1}", "true" },
		{ "3", Variant::OP_IN, "PackedInt32Array(1, 3)", "true" },
		{ "[1]", Variant::OP_ADD, "[2]", "[1, 2]" },
		{ "[1, 2]", Variant::OP_LESS, "[1, 3]", "true" },
		{ "Vector2i(6, 4)", Variant::OP_MULTIPLY, "0.5", "Vector2(3, 2)" },
		{ "2", Variant::OP_MULTIPLY, "Vector2i(6, 4)", "Vector2i(12, 8)" },
		{ "Vector2i(6, 4)", Variant::OP_DIVIDE, "Vector2i(2, 0)", nullptr },
		{ "Vector2(6, 4)", Variant::OP_SUBTRACT, "Vector3(1, 1, 1)", nullptr },
		{ "Transform2D(0, 1, -1, 0, 5, 0)", Variant::OP_MULTIPLY, "Vector2(1, 0)", "Vector2(5, 1)" },
		{ "Vector2(5, 1)", Variant::OP_MULTIPLY, "Transform2D(0, 1, -1, 0, 5, 0)", "Vector2(1, 0)" },
		{ "Color(0.5, 0, 0, 1)", Variant::OP_ADD, "Color(0.25, 1, 0, 0)", "Color(0.75, 1, 0, 1)" },
		{ "Vector3(1, -2, 0)", Variant::OP_NEGATE, "null", "Vector3(-1, 2, 0)" },
		{ "[]", Variant::OP_NOT, "null", "true" },
		{ "0.5", Variant::OP_AND, "0", "false" },
		{ "0.5", Variant::OP_AND, "\"\"", nullptr },
		{ "true", Variant::OP_ADD, "true", nullptr },
	};
	for (const auto &sum : SUMS) {
		Variant result;
		bool valid = false;
		Variant::evaluate(sum.op, value(sum.a), value(sum.b), result, valid);
		// The result counts only if valid was set. A refused pair becomes the word "invalid",
		// which also replaces the null of the table, so one comparison covers both outcomes.
		const String is = valid ? text(result) : String("invalid");
		if (is != (sum.result ? sum.result : "invalid")) {
			test::fail(__FILE__, __LINE__, vformat("%s [%d] %s is %s", sum.a, int(sum.op), sum.b, is));
		}
	}
}

// In the rows that go wrong, the third column is the error itself: % returns the message as its
// text and reports nothing. A width counts the sign too, so -7 in %05d is -0007, and * takes its
// width from the list before the number, so [4, 7] gives three spaces and a 7.
TEST("placeholders take what they are made for, and say so when they don't get it") {
	static const char *FORMATS[][3] = {
		{ "%s and %d%%", "[\"x\", 3.7]", "x and 3%" },
		{ "%02d|%5d|%-5d|%+d", "[7, 7, 7, 7]", "07|    7|7    |+7" },
		{ "%05d|%x|%X|%o", "[-7, 255, 255, 8]", "-0007|ff|FF|10" },
		{ "%.2f|%8.3f|%f", "[3.14159, -2.5, 1]", "3.14|  -2.500|1.000000" },
		{ "%5s|%-5s|%c", "[\"ab\", \"ab\", 65]", "   ab|ab   |A" },
		{ "%v|%.1v", "[Vector2(1, -2), Vector2i(3, 4)]", "(1.000000, -2.000000)|(3.0, 4.0)" },
		{ "%*d", "[4, 7]", "   7" },
		{ "%06.1f|%06f", "[-2.5, inf_neg]", "-002.5|  -inf" },
		{ "no more", "[]", "no more" },
		{ "%d", "[\"x\"]", "a number is required" },
		{ "%d", "[]", "not enough arguments for format string" },
		{ "%d", "[1, 2]", "not all arguments converted during string formatting" },
		{ "%q", "[1]", "unsupported format character" },
		{ "50%", "[]", "incomplete format" },
	};
	test::Reports reports;
	for (const auto &[format, values, filled] : FORMATS) {
		const String is = String(format) % Array(value(values));
		// Taken right after the formatting, so that a report is shown together with the format
		// that caused it.
		const String told = reports.take();
		if (is != filled || !told.is_empty()) {
			test::fail(__FILE__, __LINE__, vformat("\"%s\" gives \"%s\" and tells \"%s\"", format, is, told));
		}
	}
	// A value that isn't a list counts as the only argument.
	CHECK_EQ(String("%s!") % Variant("one"), String("one!"));
}

// Shown text is for reading and differs from what var_to_str writes: 1e-05 becomes 0.00001, and
// text gets quotes only inside a container. Conversions to whole numbers cut off, 3.9 to 3, and
// parts of a Vector2i stop at the limit, 1e+20 at 2147483647. Where no conversion exists, the
// type's default comes back: 3 as a Vector2 is (0, 0), and 5 as an array is empty.
TEST("values are shown and converted as the engine does it") {
	static const char *SHOWN[][2] = {
		{ "null", "<null>" },
		{ "3.0", "3.0" },
		{ "0.1", "0.1" },
		{ "123456.789", "123456.789" },
		{ "1e-05", "0.00001" },
		{ "inf", "inf" },
		{ "Vector2(1, 0.5)", "(1.0, 0.5)" },
		{ "Vector2i(1, 0)", "(1, 0)" },
		{ "Vector3(0.1, 0.2, 0.3)", "(0.1, 0.2, 0.3)" },
		{ "Rect2(1, 2, 3, 4)", "[P: (1.0, 2.0), S: (3.0, 4.0)]" },
		{ "Color(1, 0.25, 0, 1)", "(1.0, 0.25, 0.0, 1.0)" },
		{ "[1, \"a\", &\"b\", null]", "[1, \"a\", &\"b\", <null>]" },
		{ "{\"a\": 1.0}", "{ \"a\": 1.0 }" },
		{ "PackedStringArray(\"a\")", "[\"a\"]" },
		{ "NodePath(\"../a:b\")", "../a:b" },
	};
	for (const auto &[from, shown] : SHOWN) {
		CHECK_EQ(value(from).stringify(), String(shown));
	}

	static const struct {
		const char *from;
		Variant::Type type;
		const char *to;
	} CONVERTED[] = {
		{ "3.9", Variant::INT, "3" },
		{ "\"12\"", Variant::INT, "12" },
		{ "inf", Variant::INT, "-9223372036854775808" },
		{ "nan", Variant::INT, "-9223372036854775808" },
		{ "true", Variant::FLOAT, "1.0" },
		{ "Vector2i(3, 4)", Variant::VECTOR2, "Vector2(3, 4)" },
		{ "Vector2(1.9, 1e+20)", Variant::VECTOR2I, "Vector2i(1, 2147483647)" },
		{ "Vector2(3, 4)", Variant::VECTOR3, "Vector3(3, 4, 0)" },
		{ "3", Variant::VECTOR2, "Vector2(0, 0)" },
		{ "\"red\"", Variant::COLOR, "Color(1, 0, 0, 1)" },
		{ "\"#ff000080\"", Variant::COLOR, "Color(1, 0, 0, 0.5019608)" },
		{ "[1, 2.5]", Variant::PACKED_INT32_ARRAY, "PackedInt32Array(1, 2)" },
		{ "PackedVector2Array(1, 2)", Variant::ARRAY, "[Vector2(1, 2)]" },
		{ "PackedInt32Array(7)", Variant::PACKED_STRING_ARRAY, "PackedStringArray(\"7\")" },
		{ "&\"a/b\"", Variant::NODE_PATH, "NodePath(\"a/b\")" },
		{ "5", Variant::ARRAY, "[]" },
	};
	for (const auto &[from, type, to] : CONVERTED) {
		// Compared as text, so a result of the wrong type fails even if its value would compare
		// equal.
		CHECK_EQ(text(UtilityFunctions::type_convert(value(from), type)), String(to));
	}

	for (const char *empty :
			{ "0", "0.0", "\"\"", "&\"\"", "[]", "{}", "null", "Vector2(0, 0)", "PackedByteArray()" }) {
		CHECK(!value(empty).booleanize());
	}
	// A plain C++ cast is undefined for a number this far out of range, so the helper has to
	// settle on the lowest value itself.
	CHECK_EQ(whole_number(-1e300), INT64_MIN);
	CHECK_EQ(String::num(2.0 / 3.0, 2), String("0.67"));
	// Two decimals are an upper limit: 2 / 3 uses both, but 3 is written 3.0. Zero decimals drop
	// the point as well.
	CHECK_EQ(String::num(3, 2), String("3.0"));
	CHECK_EQ(String::num(3, 0), String("3"));
	// Hue goes round in a circle, so a tenth below 0 is the same as 0.9.
	CHECK(Color::from_hsv(-0.1f, 1, 1).is_equal_approx(Color::from_hsv(0.9f, 1, 1)));
	test::Reports misspelt;
	// The left side of && runs first, so the colour has been looked up, and the complaint made, by
	// the time the reports are taken.
	CHECK(Color("rred") == Color() && misspelt.take().contains("Invalid color name: rred."));
	// The shift binds before the or, which gives 2 to the 63rd plus 10. As a signed number it
	// would be negative, so this catches a detour through int64_t.
	CHECK_EQ(String::num_uint64(uint64_t(1) << 63 | 10, 16), String("800000000000000a"));
}

TEST("members are read and written by name, by place and by key") {
	Variant place = Vector3(1, 2, 3);
	bool valid = false;
	// The whole number 5 is turned into the float that the member holds. Text isn't converted, and
	// an unknown member such as w also clears valid.
	place.set_named("y", 5, valid);
	CHECK(valid && place.get(1) == Variant(5.0));
	place.set_named("y", "five", valid);
	CHECK(!valid);
	place.get_named("w", valid);
	CHECK(!valid);
	Variant shape = Rect2(0, 0, 2, 2);
	// end isn't stored but worked out from position and size, so setting it to (5, 6) with the
	// position at (0, 0) makes the size (5, 6).
	shape.set("end", Vector2(5, 6), &valid);
	CHECK(valid && shape == Variant(Rect2(0, 0, 5, 6)));

	// A copy of a transform is its own, one of a packed array isn't.
	const Variant first = Transform3D();
	Variant second = first;
	second.set("origin", Vector3(1, 0, 0));
	CHECK(first == Variant(Transform3D()) && second != first);
	Array holder = Array::make(PackedInt32Array{ 1 });
	Variant held = holder[0];
	// The call goes through held, yet the element in holder grows to two entries, since both refer
	// to the same array.
	held.call("push_back", 2);
	CHECK_EQ(PackedInt32Array(holder[0]).size(), 2);

	Variant list = Array::make(1, 2, 3);
	// Negative places count from the end. Past the end, a Variant answers null and clears valid,
	// while an Array, used below, answers null and reports it.
	CHECK(list.get(-1) == Variant(3));
	CHECK(list.get(3, &valid) == Variant() && !valid);
	test::Reports reports;
	Array array = list;
	array.set(7, 1);
	CHECK(array.get(7) == Variant());
	CHECK_EQ(array.size(), 3);
	CHECK(reports.take().contains("out of bounds"));
}

// Bases are compared, not angles, because different angles can describe the same turn. The turns
// of 1.5707964, a right angle, bring two of the axes into line in some orders, and there the
// angles are no longer unique. The margin of 0.001 leaves room for float rounding.
TEST("turns come back from each order of angles, and transforms undo each other") {
	const Vector3 turns[] = { Vector3(0.3f, -0.7f, 1.2f), Vector3(-1.1f, 2.5f, -0.2f), Vector3(1.5707964f, 0.4f, 0),
		Vector3(0, 1.5707964f, 0), Vector3(0, 0, -1.5707964f), Vector3() };
	for (int order = 0; order < 6; order++) {
		for (const Vector3 &turn : turns) {
			const Basis basis = Basis::from_euler(turn, EulerOrder(order));
			const Basis again = Basis::from_euler(basis.get_euler(EulerOrder(order)), EulerOrder(order));
			const Basis by_quaternion = Basis(basis.get_quaternion());
			for (int i = 0; i < 3; i++) {
				CHECK((basis[i] - again[i]).length() < 0.001f);
				CHECK((basis[i] - by_quaternion[i]).length() < 0.001f);
			}
		}
	}
	// People see the angle they set, also beyond a right angle.
	CHECK(Basis::from_euler(Vector3(2, 0, 0)).get_euler().is_equal_approx(Vector3(2, 0, 0)));
	// A quarter turn around y takes x to -z, which fixes the direction of turning as right-handed.
	CHECK(Vector3(1, 0, 0).rotated(Vector3(0, 1, 0), Math::PI / 2).is_equal_approx(Vector3(0, 0, -1)));

	// The scale differs on each axis, so transposing the basis wouldn't undo it; the full inverse
	// is needed. orthonormalized() has to remove that scale before is_rotation() can hold.
	const Transform3D space(Basis(Vector3(0, 1, 0), 0.7f).scaled(Vector3(1, 2, 3)), Vector3(4, 5, 6));
	CHECK((space * space.affine_inverse()).is_equal_approx(Transform3D()));
	CHECK(space.basis.orthonormalized().is_rotation());
	const Transform2D flat(0.5f, Vector2(2, -3), 0.1f, Vector2(7, 8));
	CHECK((flat * flat.affine_inverse()).is_equal_approx(Transform2D()));
	// The y scale is negative, which mirrors the plane. It has to come back with its sign, and the
	// skew of 0.1 must not leak into it.
	CHECK(flat.get_scale().is_equal_approx(Vector2(2, -3)));
	// Forward is -z, so looking that way is no turn at all.
	CHECK(Basis::looking_at(Vector3(0, 0, -1)).is_equal_approx(Basis()));
	const Quaternion half = Quaternion().slerp(Quaternion(Vector3(0, 1, 0), 1), 0.5f);
	CHECK(half.is_equal_approx(Quaternion(Vector3(0, 1, 0), 0.5f)));
	// Two opposite directions have a cross product of zero and so give no axis. Many half turns
	// would do, so only where the vector ends up is checked.
	CHECK(Quaternion(Vector3(0, 0, 1), Vector3(0, 0, -1)).xform(Vector3(0, 0, 1)).is_equal_approx(Vector3(0, 0, -1)));
}

TEST("lists are shared, typed and locked as the engine's") {
	Array first = Array::make(3, 1, 2);
	Array second = first;
	// Copying an Array shares its contents, so sorting the copy is seen through the first.
	second.sort();
	CHECK_EQ(text(first), String("[1, 2, 3]"));
	// The argument refers to an element of the list that is growing, so its value has to survive
	// the elements being moved.
	first.push_back(first[0]);
	CHECK_EQ(first.size(), 4);
	// == compares the contents, is_same_instance() whether the two share them. A duplicate equals
	// its source without being it.
	CHECK(first.duplicate() == first && !first.duplicate().is_same_instance(first));

	test::Reports reports;
	TypedArray<StringName> names;
	names.push_back("a");
	// The text "a" was converted on the way in, as a String can become a StringName. The 3 below
	// can't, so it is reported and left out.
	CHECK_EQ(names[0].get_type(), Variant::STRING_NAME);
	names.push_back(3);
	CHECK(reports.take().contains("Attempted to push_back a variable of type 'int' into a TypedArray of type"));
	CHECK_EQ(names.size(), 1);
	// Wrapping a list that already has the right type shares it. An untyped one is converted entry
	// by entry, so 1.5 and true both become 1.
	CHECK(TypedArray<StringName>(names).is_same_instance(names));
	CHECK_EQ(text(TypedArray<int64_t>(Array::make(1.5, true))), String("Array[int]([1, 1])"));
	TypedArray<Resource> resources;
	resources.push_back(Ref<RefCounted>(memnew(RefCounted)));
	CHECK(reports.take().contains("which does not inherit from 'Resource'"));
	// Null is accepted in a list of objects, and since the RefCounted was refused, it is the only
	// entry.
	resources.push_back(Variant());
	CHECK_EQ(resources.size(), 1);

	first.make_read_only();
	first.push_back(1);
	// Writing through the index does nothing either: the list is [1, 2, 3, 1] at this point and
	// still starts with 1.
	first[0] = 9;
	CHECK(first.size() == 4 && first[0] == Variant(1));
	CHECK(reports.take().contains("Array is in read-only state."));

	// An order that contradicts itself still leaves every value there.
	Array mixed = Array::make(5, 3, 8, 1, 9, 2);
	mixed.sort_custom(test::callable([&](const Array &) { return Variant(true); }));
	// Sorting properly afterwards gives all six values in a known order, so one lost or doubled by
	// the contradictory order would show.
	mixed.sort();
	CHECK_EQ(text(mixed), String("[1, 2, 3, 5, 8, 9]"));
	// The comparison gets both values in one array and answers true if the first belongs before
	// the second, so > sorts downwards.
	mixed.sort_custom(test::callable([&](const Array &pair) { return Variant(int64_t(pair[0]) > int64_t(pair[1])); }));
	CHECK_EQ(text(mixed), String("[9, 8, 5, 3, 2, 1]"));
	const Array doubled = mixed.map(test::callable([](const Array &one) { return Variant(int64_t(one[0]) * 2); }));
	CHECK_EQ(text(doubled), String("[18, 16, 10, 6, 4, 2]"));

	Array inner = Array::make(1);
	Array outer = Array::make(inner, Dictionary());
	const Array deep = outer.duplicate(true);
	// The deep copy has an inner list of its own, so it keeps one entry when the original grows to
	// two.
	inner.push_back(2);
	CHECK_EQ(Array(deep[0]).size(), 1);
	// One that holds itself ends somewhere.
	outer.push_back(outer);
	CHECK(outer.duplicate(true).size() == 3);
	CHECK(String(Variant(outer)).contains("[...]"));
	reports.take();
	// The list holds a reference to itself, so its count would never reach zero. Emptying it
	// breaks the circle and lets it be freed.
	outer.clear();
}

TEST("dictionaries keep the order of their keys, and both kinds of text are one key") {
	Dictionary book;
	book["b"] = 1;
	book[StringName("a")] = 2;
	book[-1] = 3;
	book[false] = 4;
	CHECK_EQ(String(Variant(book.keys())), String("[\"b\", &\"a\", -1, false]"));
	CHECK(book.has("a") && book[StringName("b")] == Variant(1));
	// Keys of different types stay apart: false is in the book, but 0 isn't.
	CHECK(!book.has(1) && !book.has(0));
	// A reference outlives the entries that come after it.
	Variant &kept = book["b"];
	// A thousand entries force the storage to grow while kept refers into it. The keys start at 10
	// to stay clear of the four already there.
	for (int i = 0; i < 1000; i++) {
		book[i + 10] = i;
	}
	kept = "still";
	CHECK(book["b"] == Variant("still"));
	for (int i = 0; i < 1000; i++) {
		CHECK(book.erase(i + 10));
	}
	CHECK(!book.erase("none") && book.size() == 4);
	// The right side gives a reference into the book before the left side adds an entry, so that
	// reference has to survive the insertion.
	book["new"] = book["b"];
	CHECK(book["new"] == Variant("still"));

	Dictionary not_a_number;
	// As a key, NaN has to find itself again although NaN never equals NaN; otherwise the entry
	// couldn't be looked up or erased.
	not_a_number[Math::NaN] = 1;
	CHECK(not_a_number.has(Math::NaN) && Variant(Math::NaN) != Variant(Math::NaN));
	Dictionary places;
	places[Vector2i(1, 2)] = "here";
	CHECK(places.has(Vector2i(1, 2)) && !places.has(Vector2i(2, 1)));

	test::Reports reports;
	TypedDictionary<StringName, int64_t> counts;
	counts["a"] = 1;
	counts.set("b", "x");
	CHECK(reports.take().contains("into a TypedDictionary.Value of type 'int'"));
	// From here on both the new entry and the erasing are refused, so the one entry from before is
	// what remains.
	counts.make_read_only();
	counts["c"] = 3;
	counts.erase("a");
	CHECK_EQ(counts.size(), 1);
	CHECK(reports.take().contains("Dictionary is in read-only state."));
}

TEST("a value knows its object while it lives, and its number afterwards") {
	Object *object = memnew(Object);
	// Read before the object is deleted, since the checks further down compare it with the number
	// that the variant kept.
	const uint64_t id = object->get_instance_id();
	const Variant held = object;
	const Variant copy = held;
	CHECK(held.get_validated_object() == object && held.booleanize());
	memdelete(object);
	CHECK(copy.get_type() == Variant::OBJECT && copy.get_validated_object() == nullptr);
	CHECK(!copy.booleanize() && copy.is_null() && uint64_t(ObjectID(copy)) == id);
	CHECK_EQ(copy.stringify(), String("<Freed Object>"));
	// A freed object compares equal to a null one, though its type is still OBJECT and its number
	// is still known.
	CHECK(copy == Variant((Object *)nullptr));

	// Both variants count as holders, so clearing the first leaves the object alive. The second
	// goes when the lambda returns, and only the number gets out, to show that the object went
	// with it.
	const uint64_t counted = [] {
		Variant only = memnew(RefCounted);
		Variant other = only;
		only = Variant();
		CHECK(other.get_validated_object() != nullptr);
		return uint64_t(ObjectID(other));
	}();
	CHECK(ObjectDB::get_instance(counted) == nullptr);
	// What goes with a value may look at the place it was in.
	Array list = Array::make(memnew(RefCounted));
	// If the old value were let go before the new one was held, this would free the object, as the
	// list is its only holder.
	list[0] = list[0];
	CHECK(list[0].get_validated_object() != nullptr);
}

// A static, because callable_mp_static takes a plain function, which can't capture a local.
static int64_t noted = 0;
static void note(int64_t p_number) {
	noted = p_number;
}

TEST("callables bind, drop and compare their arguments the engine's way") {
	String heard;
	const Callable listener = test::callable([&](const Array &arguments) {
		heard = String(Variant(arguments));
		return Variant(arguments.size());
	});
	// Later bindings stand before earlier ones: after bind(3) and bind(2), a call with 1 arrives
	// as 1, 2, 3. The answer 3 is the number of arguments.
	CHECK(listener.bind(3).bind(2).call(1) == Variant(3));
	CHECK_EQ(heard, String("[1, 2, 3]"));
	// unbind(1) drops the last argument of the call, so only "a" arrives.
	listener.unbind(1).call("a", "b");
	CHECK_EQ(heard, String("[\"a\"]"));
	CHECK_EQ(String(Variant(listener.bind(3).bind(2).get_bound_arguments())), String("[2, 3]"));
	CHECK(listener.bind(1) == listener.bind(1) && listener.bind(1) != listener.bind(2) && listener.bind(1) != listener);
	// Callables with different bound values aren't equal, but what lies beneath the binding is,
	// and this comparison looks only at that.
	CHECK(*listener.bind(1).get_base_comparator() == *listener.bind(2).get_base_comparator());

	Object *object = memnew(Object);
	const Callable by_name(object, "get_instance_id");
	CHECK(by_name.is_valid() && by_name.call() == Variant(int64_t(object->get_instance_id())));
	CHECK(by_name == Callable(object, "get_instance_id") &&
			by_name.hash() == Callable(object, "get_instance_id").hash());
	// Two callables made apart are equal if object and method are the same.
	const Callable by_pointer = callable_mp(object, &Object::set_block_signals);
	CHECK(by_pointer == callable_mp(object, &Object::set_block_signals));
	by_pointer.call(true);
	CHECK(object->is_blocking_signals());
	const Variant stored = by_pointer;
	memdelete(object);
	// Comparing has to work without touching the object, which is gone by now; the copy kept in a
	// variant still equals the original.
	CHECK(!by_name.is_valid() && !by_pointer.is_valid() && Callable(stored) == by_pointer);
	test::Reports reports;
	by_pointer.call(false);
	by_name.call();
	CHECK(reports.take().contains("Instance is null"));

	const Callable plain = callable_mp_static(note);
	plain.call(7);
	CHECK(noted == 7 && plain == callable_mp_static(note) && plain.is_valid());
	// The count is checked before the function is entered, so noted stays 7, as the check after
	// the deferred call also relies on.
	plain.call();
	CHECK(reports.take().contains("Method expected 1 argument(s), but called with 0"));
	// Deferred calls wait for the engine to get to them, so nothing changes until a frame has been
	// played.
	plain.call_deferred(8);
	CHECK_EQ(noted, 7);
	test::play();
	CHECK_EQ(noted, 8);
	CHECK(!Callable().is_valid() && Callable().is_null());
}

TEST("the same seed gives the same draws, shuffles and picks") {
	// Seeds first and then draws in a fixed order, so any difference in how many draws a function
	// takes would shift all that follow it.
	const auto draws = [] {
		UtilityFunctions::seed(42);
		Array list = Array::make(1, 2, 3, 4, 5, 6, 7, 8);
		list.shuffle();
		list.push_back(list.pick_random());
		list.push_back(UtilityFunctions::randi());
		list.push_back(UtilityFunctions::randf());
		list.push_back(UtilityFunctions::randf_range(-5, 5));
		list.push_back(UtilityFunctions::randfn(0, 1));
		return text(list);
	};
	CHECK_EQ(draws(), draws());

	// Both generators start from the same seed and have to stay in step through all 3000 rounds,
	// so each round must use up equally many draws on both sides.
	Ref<RandomNumberGenerator> own = memnew(RandomNumberGenerator);
	own->set_seed(7);
	UtilityFunctions::seed(7);
	int counts[3] = {};
	for (int i = 0; i < 3000; i++) {
		const int64_t drawn = UtilityFunctions::randi_range(-1, 1);
		CHECK_EQ(drawn, int64_t(own->randi_range(-1, 1)));
		// -1, 0 and 1 go to places 0, 1 and 2. About 1000 of each are expected, so 900 leaves room
		// for chance.
		counts[drawn + 1]++;
		const double fraction = own->randf();
		CHECK(fraction >= 0 && fraction <= 1);
		// That took two draws, where the game's own generator takes one.
		UtilityFunctions::randf();
		UtilityFunctions::randf();
	}
	CHECK(counts[0] > 900 && counts[1] > 900 && counts[2] > 900);
	CHECK_EQ(UtilityFunctions::randi_range(5, 5), 5);
	// The range holds 2 to the 32nd numbers, one more than 32 bits can count. The result is free
	// to be anything in it, so only getting through the call matters.
	UtilityFunctions::randi_range(INT32_MIN, INT32_MAX);
}

TEST("names are one, whoever makes them and on which thread") {
	std::vector<std::thread> threads;
	// Sized before the threads start, so it never moves under them. Each thread writes only to its
	// own place, for which t is captured by value.
	std::vector<const void *> kept(8);
	// Held for the whole test, so this name stays in use while the threads make and drop theirs,
	// and all of them have to arrive at its pointer.
	const StringName here("shared 1");
	for (size_t t = 0; t < kept.size(); t++) {
		threads.emplace_back([&kept, t] {
			for (int i = 0; i < 20000; i++) {
				const StringName name("shared " + itos(i % 7));
				const StringName copy = name;
				// Of the seven names in turn only "shared 1" is remembered; the other six are
				// there to be made and dropped by eight threads at once.
				kept[t] = i % 7 == 1 ? copy.data_unique_pointer() : kept[t];
			}
		});
	}
	for (std::thread &thread : threads) {
		thread.join();
	}
	for (const void *pointer : kept) {
		CHECK(pointer == here.data_unique_pointer());
	}
	CHECK(here == String("shared 1") && here == "shared 1" && here.hash() == String("shared 1").hash());
	// A String and a StringName with the same text need the same hash, or they couldn't serve as
	// one key in a dictionary.
	CHECK(StringName("") == StringName() && Variant(StringName()).hash() == Variant("").hash());
}

// clamp and max hand back one of their arguments with its own type, so clamp(5, 0, 3.0) is 3.0.
// Halves are rounded away from zero, and wrapf leaves out its upper end, so 360 becomes 0. fmod
// takes the sign of the first number, fposmod that of the second. The margin of is_equal_approx
// grows with the numbers: 1 at 100000, but only 0.00001 near 0.
TEST("the global functions take what the engine's take") {
	static const char *CALLS[][3] = {
		{ "lerp", "[Vector2(0, 0), Vector2(2, 4), 1.5]", "Vector2(3, 6)" },
		{ "lerp", "[1, 3, 0.5]", "2.0" },
		{ "clamp", "[5, 0, 3.0]", "3.0" },
		{ "max", "[1, 7, 3]", "7" },
		{ "min", "[1.5, 7]", "1.5" },
		{ "abs", "[-3]", "3" },
		{ "abs", "[Vector2(-1, 2)]", "Vector2(1, 2)" },
		{ "round", "[-2.5]", "-3.0" },
		{ "roundi", "[1e+30]", "9223372036854775807" },
		{ "floor", "[-2.5]", "-3.0" },
		{ "snapped", "[0.37, 0.25]", "0.25" },
		{ "wrapf", "[370, 0, 360]", "10.0" },
		{ "wrapf", "[360, 0, 360]", "0.0" },
		{ "wrap", "[-1, 0, 3]", "2" },
		{ "fmod", "[-7, 3]", "-1.0" },
		{ "fposmod", "[-7, 3]", "2.0" },
		{ "posmod", "[-7, 3]", "2" },
		{ "ease", "[0.5, 2]", "0.25" },
		{ "ease", "[0.25, -2]", "0.125" },
		{ "move_toward", "[1, 5, 10]", "5.0" },
		{ "remap", "[5, 0, 10, 0, 100]", "50.0" },
		{ "step_decimals", "[0.01]", "2" },
		{ "typeof", "[\"\"]", "4" },
		{ "str", "[1, \"a\", 2.0]", "\"1a2.0\"" },
		{ "type_string", "[29]", "\"PackedByteArray\"" },
		{ "error_string", "[7]", "\"File not found\"" },
		{ "is_equal_approx", "[100000, 100000.5]", "true" },
		{ "is_equal_approx", "[0, 0.00002]", "false" },
	};
	for (const auto &[name, arguments, answer] : CALLS) {
		const Array given = value(arguments);
		std::vector<const Variant *> pointers;
		for (const Variant &argument : given) {
			pointers.push_back(&argument);
		}
		Variant result;
		GDExtensionCallError error = {};
		UtilityFunctions::callp(name, pointers.data(), int(pointers.size()), result, error);
		CHECK_EQ(int(error.error), int(GDEXTENSION_CALL_OK));
		// Name and arguments stand on both sides, so a failure shows which call it was.
		CHECK_EQ(vformat("%s%s = %s", name, arguments, text(result)), vformat("%s%s = %s", name, arguments, answer));
	}
	// 6.2 is about 0.083 short of a full turn, so the short way from 0.1 leads down through 0.
	// Half of it ends near 0.008, where plain blending would give 3.15.
	CHECK(Math::lerp_angle(0.1, 6.2, 0.5) < 0.1);
	const Dictionary one;
	// A copy shares its contents and so is the same dictionary, while two empty ones made apart
	// are merely equal.
	CHECK(UtilityFunctions::is_same(one, Dictionary(one)) && !UtilityFunctions::is_same(one, Dictionary()));
}
