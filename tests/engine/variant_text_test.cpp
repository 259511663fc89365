/*
 * Puts Variant texts, tagged files and JSON through the engine's readers and writers and compares
 * the outcome with literal text. Round trips run over tables of rows, so most new cases need only
 * a new row. Where reading must fail, the tables check both the null that comes back and the
 * report that test::Reports caught. VariantTextReader keeps its place between calls, so its checks
 * must follow the order of its text.
 */
#include "support/reports.hpp"
#include "support/test.hpp"

#include "engine/core/variant_text.hpp"

#include <godot_cpp/classes/json.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

TEST("what is written reads back the same, and is written the same again") {
	// Rows must be spelled exactly as var_to_str writes them, because the result is compared as
	// text. Some guard precision: 9007199254740993 is 2^53 + 1, which a double can't hold, so
	// integers must not pass through one, and 0.70710677 is a 32-bit float in its shortest form.
	static const char *TEXTS[] = {
		"null",
		"true",
		"-5",
		"9223372036854775807",
		"3.0",
		"0.1",
		"0.30000000000000004",
		"1e-05",
		"1e+20",
		"-2.5",
		"inf",
		"inf_neg",
		"\"two\nlines, \\\"quoted\\\" and a \\\\\"",
		"&\"name\"",
		"NodePath(\"../Player:position:x\")",
		"Vector2(0.1, -1.5)",
		"Vector2i(1, -2)",
		"Rect2(0, 0, 1, 1)",
		"Rect2i(0, 0, 1, 1)",
		"Vector3(0.70710677, 1e-05, 1.234567e+06)",
		"Transform2D(1, 0, 0, 1, 5, 6)",
		"Plane(0, 1, 0, 2)",
		"Quaternion(0, 0, 0, 1)",
		"AABB(0, 0, 0, 1, 1, 1)",
		"Basis(1, 2, 3, 4, 5, 6, 7, 8, 9)",
		"Transform3D(1, 0, 0, 0, 1, 0, 0, 0, 1, 7, 8, 9)",
		"Color(0.2, 0.4, 1, 1)",
		"RID()",
		"Callable()",
		"[]",
		"[1, \"a\", [null]]",
		"Array[int]([1, 2])",
		"Array[StringName]([&\"a\"])",
		"Array[Resource]([])",
		"{}",
		"{\n\"a\": 1,\n\"b\": {}\n}",
		"Dictionary[StringName, int]({\n&\"a\": 1\n})",
		"Dictionary[int, Variant]({})",
		"PackedByteArray(1, 255)",
		"PackedInt32Array(1, -2)",
		"PackedInt64Array(9007199254740993)",
		"PackedFloat32Array(0.1, 2)",
		"PackedFloat64Array(0.1)",
		"PackedStringArray(\"a\", \"b\")",
		"PackedVector2Array(1, 2, 3, 4)",
		"PackedVector3Array()",
		"PackedColorArray(1, 0, 0, 1)",
	};
	for (const char *text : TEXTS) {
		CHECK_EQ(UtilityFunctions::var_to_str(UtilityFunctions::str_to_var(text)), String(text));
	}
	// The round trip only shows that the type's name survives; this compares the element type
	// itself with the one C++ gives the array.
	CHECK(TypedArray<int64_t>().is_same_typed(Array(UtilityFunctions::str_to_var("Array[int]([])"))));

	// Forms that are read but no longer written.
	static const char *OTHERS[][2] = {
		{ "#ff0000", "Color(1, 0, 0, 1)" },
		{ "@\"old\"", "&\"old\"" },
		{ "-inf", "inf_neg" },
		{ " [ 1 , 2, ] ; and more", "[1, 2]" },
		{ "\"\\u00e4\\ud83d\\ude00\\t\"", "\"ä😀\t\"" },
		{ "PackedByteArray(\"AQL/\")", "PackedByteArray(1, 2, 255)" },
	};
	for (const auto &[given, wanted] : OTHERS) {
		CHECK_EQ(UtilityFunctions::var_to_str(UtilityFunctions::str_to_var(String::utf8(given))), String::utf8(wanted));
	}
}

TEST("a text that is none is told with its line") {
	static const char *WRONG[][2] = {
		{ "", "line 1: Unexpected end of file" },
		{ "[1,\n2", "line 2: Unexpected end of file while parsing array" },
		{ "{\n\"a\"\n1}", "line 3: Expected ':'" },
		{ "\"open\n", "line 2: Unterminated string" },
		{ "Vector2(1)", "Expected 2 arguments for constructor" },
		{ "Vector2(1, \"a\")", "Expected float in constructor" },
		{ "Nonsense", "Unexpected identifier: 'Nonsense'" },
		{ "ExtResource(\"1\")", "Unexpected identifier: 'ExtResource'" },
		{ "\"\\u12x4\"", "Malformed hex constant in string" },
		{ "Object(Nothing)", "" },
		{ "Resource(\"res://none.tres\")", "Can't load resource at path: 'res://none.tres'" },
	};
	test::Reports reports;
	for (const auto &[text, told] : WRONG) {
		// Null alone proves nothing, since the text "null" gives it too; the report makes the
		// difference.
		CHECK(UtilityFunctions::str_to_var(text) == Variant());
		const String report = reports.take();
		// A row with an empty second text accepts whatever report comes, but there must be one.
		if (report.is_empty() || (told[0] && !report.contains(told))) {
			// All rows share this line, so the message has to name the text that failed.
			test::fail(__FILE__, __LINE__, vformat("%s tells \"%s\"", text, report));
		}
	}
	// Brackets without end don't use up the stack.
	CHECK(UtilityFunctions::str_to_var(String("[").repeat(100000)) == Variant());
	CHECK(JSON::parse_string(String("[").repeat(100000)) == Variant());
}

TEST("files of tags and assignments are read piece by piece") {
	const Ref<Resource> outside = memnew(Resource);
	VariantTextReferences references;
	// Value and error text are both filled in for any id, so the returned code alone decides which
	// of them counts.
	references.ext_resource = [&](const String &p_id, Variant &r_value, String &r_error) {
		r_value = outside;
		r_error = "No resource " + p_id;
		return p_id == "1_a" ? OK : ERR_DOES_NOT_EXIST;
	};
	VariantTextReader reader(
			"; a comment = none\n"
			"[node name=\"Player\" type=\"Node2D\" groups=[\"a\", \"b\"] instance=ExtResource(\"1_a\")]\n"
			"position = Vector2(1, 2)\n"
			"theme/\"odd name\" = 3\n"
			"values = {\n\"a\": 1\n}\n"
			"\n"
			"[gd_resource]\n"
			"bad = ExtResource(\"2\")\n",
			&references);
	VariantTextReader::Tag tag;
	String name;
	Variant value;
	CHECK_EQ(int(reader.read_next(tag, name, value)), int(OK));
	// An empty name is how a caller tells a tag from an assignment.
	CHECK(tag.name == "node" && name.is_empty() && tag.fields["name"] == Variant("Player"));
	CHECK(tag.fields["instance"] == Variant(outside) && Array(tag.fields["groups"]).size() == 2);
	reader.read_next(tag, name, value);
	CHECK(name == "position" && value == Variant(Vector2(1, 2)));
	reader.read_next(tag, name, value);
	// The quoted part replaces what was read before it, so "theme/" is lost from the name.
	CHECK(name == "odd name" && value == Variant(3));
	reader.read_next(tag, name, value);
	CHECK(name == "values" && Dictionary(value).size() == 1 && reader.get_line() == 7);
	reader.read_next(tag, name, value);
	// The same Tag is passed in again, so the fields of the node tag must have been cleared.
	CHECK(tag.name == "gd_resource" && tag.fields.is_empty());
	CHECK_EQ(int(reader.read_next(tag, name, value)), int(ERR_DOES_NOT_EXIST));
	CHECK(reader.get_error() == "No resource 2" && reader.get_line() == 10);
	CHECK_EQ(int(VariantTextReader(" \n;x\n").read_next(tag, name, value)), int(ERR_FILE_EOF));

	// With the last argument true, the whole text up to the first unescaped bracket is the name,
	// spaces and inner "[" included, and "\]" stands for "]".
	VariantTextReader sections("[My section [1\\]]\nkey=1");
	sections.read_next(tag, name, value, true);
	CHECK_EQ(tag.name, String("My section [1]"));

	CHECK_EQ(variant_to_text(Array::make(outside), [](Object *) { return String("SubResource(\"x\")"); }),
			String("[SubResource(\"x\")]"));
}

TEST("JSON is written and read as the engine does it") {
	Dictionary data;
	data["b"] = Array::make(1, 2.5, 1.0, "x\n\"", Variant(), true);
	data["a"] = Dictionary();
	data[3] = Vector2(1, 2);
	// Keys are sorted by default and become strings, as does the Vector2, for which JSON has no
	// form.
	CHECK_EQ(JSON::stringify(data), String("{\"3\":\"(1.0, 2.0)\",\"a\":{},\"b\":[1,2.5,1.0,\"x\\n\\\"\",null,true]}"));
	data.erase("b");
	data["c"] = Array::make(0.1);
	// Unsorted, the keys keep the order of insertion: a, 3, c.
	CHECK_EQ(JSON::stringify(data, "\t", false),
			String("{\n\t\"a\": {},\n\t\"3\": \"(1.0, 2.0)\",\n\t\"c\": [\n\t\t0.1\n\t]\n}"));

	const Dictionary parsed = JSON::parse_string(" {\"z\": 1, \"a\": [-1.5e2, \"\\u00e4\\/\"], \"m\": null} ");
	CHECK_EQ(String(Variant(parsed)), String::utf8("{ \"z\": 1.0, \"a\": [-150.0, \"ä/\"], \"m\": <null> }"));

	test::Reports reports;
	for (const char *wrong : { "", "{", "[1 2]", "{\"a\" 1}", "tru", "\"a", "[1] x", "01a", "\"\\ud800\"" }) {
		CHECK(JSON::parse_string(wrong) == Variant());
		CHECK(reports.take().contains("Parse JSON failed. Error at line 0: "));
	}

	// Prefixes such as "i:" and "f:" keep apart types that JSON would merge. A Basis is written by
	// rows in the text but by columns in JSON, hence 1, 4, 7 first. Dictionary args alternate key
	// and value.
	static const char *NATIVE[][2] = {
		{ "3", "\"i:3\"" },
		{ "3.0", "\"f:3.0\"" },
		{ "\"a:b\"", "\"s:a:b\"" },
		{ "&\"a\"", "\"sn:a\"" },
		{ "NodePath(\"a:b\")", "\"np:a:b\"" },
		{ "inf", "\"f:inf\"" },
		{ "Vector2(inf, 0)", "{\"args\":[1e99999,0.0],\"type\":\"Vector2\"}" },
		{ "RID()", "{\"type\":\"RID\"}" },
		{ "true", "true" },
		{ "null", "null" },
		{ "[1]", "[\"i:1\"]" },
		{ "Vector2i(1, 2)", "{\"args\":[1,2],\"type\":\"Vector2i\"}" },
		{ "Transform2D(1, 2, 3, 4, 5, 6)", "{\"args\":[1.0,2.0,3.0,4.0,5.0,6.0],\"type\":\"Transform2D\"}" },
		{ "Basis(1, 2, 3, 4, 5, 6, 7, 8, 9)", "{\"args\":[1.0,4.0,7.0,2.0,5.0,8.0,3.0,6.0,9.0],\"type\":\"Basis\"}" },
		{ "{\n1: \"a\"\n}", "{\"args\":[\"i:1\",\"s:a\"],\"type\":\"Dictionary\"}" },
		{ "Array[int]([1])", "{\"args\":[\"i:1\"],\"elem_type\":\"int\",\"type\":\"Array\"}" },
		{ "PackedVector2Array(1, 2, 3, 4)", "{\"args\":[1.0,2.0,3.0,4.0],\"type\":\"PackedVector2Array\"}" },
		{ "PackedStringArray(\"a\")", "{\"args\":[\"a\"],\"type\":\"PackedStringArray\"}" },
	};
	for (const auto &[text, json] : NATIVE) {
		const String written = JSON::stringify(JSON::from_native(UtilityFunctions::str_to_var(text)));
		CHECK_EQ(written, String(json));
		// Parsing turns JSON numbers into floats, so to_native has to make integers of the
		// Vector2i's 1.0 and 2.0 again.
		CHECK_EQ(UtilityFunctions::var_to_str(JSON::to_native(JSON::parse_string(written))), String(text));
	}
}
