// What the library shows to scripts, the editor and saved designs. Whoever drops or renames something there breaks
// games that exist, so catalogue.txt lists the core classes with all that is bound to them.

#include "test.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <core/class_record.hpp>

using namespace godot;

namespace {

// As scripts write it: "Array[TWMachineState]".
String type_of(const Dictionary &p_info) {
	// A typed container reports only its container type, so what it holds is read from the hint,
	// and the hint is looked at before anything else.
	const int64_t usage = p_info["usage"];
	const String class_name = p_info["class_name"];
	const String of = p_info["hint_string"];
	switch (int64_t(p_info["hint"])) {
		case PROPERTY_HINT_ARRAY_TYPE:
			return vformat("Array[%s]", of);
		case PROPERTY_HINT_DICTIONARY_TYPE:
			// Godot puts a semicolon between the kinds of key and value, so "StringName;int"
			// becomes "Dictionary[StringName, int]".
			return vformat("Dictionary[%s]", of.replace(";", ", "));
		case PROPERTY_HINT_TYPE_STRING:
			// Here the hint string is coded. One code is spelled out as StringName, and from the
			// others a known prefix is cut so that the class name is left. A code that fits
			// neither stays in the line as it is.
			return vformat("Array[%s]", of == "21:" ? String("StringName") : of.trim_prefix("24/17:"));
	}
	// A Variant has the type Nil and is told from nothing at all by this flag alone. Without this
	// step a method that returns a Variant would read like one that returns nothing, because
	// method_line leaves out "Nil".
	if (usage & PROPERTY_USAGE_NIL_IS_VARIANT) {
		return "Variant";
	}
	return class_name.is_empty() ? UtilityFunctions::type_string(p_info["type"]) : class_name;
}

String method_line(const Dictionary &p_method) {
	const Array arguments = p_method["args"];
	const Array defaults = p_method["default_args"];
	PackedStringArray told;
	for (int64_t i = 0; i < arguments.size(); i++) {
		const Dictionary argument = arguments[i];
		// Defaults belong to the last arguments. With three arguments and one default, given runs
		// -2, -1, 0, so only the third gets a value.
		const int64_t given = i - arguments.size() + defaults.size();
		told.push_back(vformat("%s: %s%s", argument["name"], type_of(argument),
				given < 0 ? String() : " = " + UtilityFunctions::var_to_str(defaults[given])));
	}
	const int64_t flags = p_method["flags"];
	const String returns = type_of(p_method["return"]);
	return vformat("%s%s(%s)%s",
			flags & METHOD_FLAG_STATIC			  ? "static "
					: flags & METHOD_FLAG_VIRTUAL ? "virtual "
												  : "",
			p_method["name"], String(", ").join(told), returns == "Nil" ? String() : " -> " + returns);
}

String property_line(const StringName &p_class, const Dictionary &p_info) {
	ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	const String name = p_info["name"];
	const int64_t usage = p_info["usage"];
	String line = name + ": " + type_of(p_info);

	const Variant value = classes->class_get_property_default_value(p_class, name);
	// A default is told only where it differs from the empty value of its own type, so 0, false
	// and "" leave no mark in the line.
	if (!value.is_null() && value != UtilityFunctions::type_convert(Variant(), value.get_type())) {
		line += " = " + UtilityFunctions::var_to_str(value);
	}
	// Limits and choices are part of the line, so a changed range is noticed just as a changed
	// type is.
	switch (int64_t(p_info["hint"])) {
		case PROPERTY_HINT_RANGE:
		case PROPERTY_HINT_ENUM:
			line += vformat(", %s", p_info["hint_string"]);
			break;
		case PROPERTY_HINT_MULTILINE_TEXT:
			line += ", long";
	}
	// A property without the editor flag is either stored unseen or not stored at all. One that is
	// shown but not stored gets no remark here.
	if (!(usage & PROPERTY_USAGE_EDITOR)) {
		line += usage & PROPERTY_USAGE_STORAGE ? ", not shown" : ", not saved";
	}
	return line;
}

// All that a class declares, a line each. Accessors that are named like everybody's are told by their property alone.
PackedStringArray described(const StringName &p_class) {
	ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	PackedStringArray lines = { "extends " + String(classes->get_parent_class(p_class)) };
	PackedStringArray usual;
	// The true leaves out what is inherited, here and in the lists below. Inherited members are
	// told by the class that declares them.
	const Array properties = classes->class_get_property_list(p_class, true);
	for (int64_t i = 0; i < properties.size(); i++) {
		const Dictionary info = properties[i];
		const String name = info["name"];
		const String setter = classes->class_get_property_setter(p_class, name);
		const String getter = classes->class_get_property_getter(p_class, name);
		String line = property_line(p_class, info);
		if (getter != "get_" + name || setter != "set_" + name) {
			line += ", by " + (setter + " " + getter).strip_edges();
		}
		lines.push_back(line);
		// These are compared as whole lines with what method_line makes. An accessor whose
		// argument has another name, or which has a default, doesn't match and is listed on its
		// own.
		usual.push_back(vformat("set_%s(%s: %s)", name, name, type_of(info)));
		usual.push_back(vformat("get_%s() -> %s", name, type_of(info)));
	}
	const Array methods = classes->class_get_method_list(p_class, true);
	for (int64_t i = 0; i < methods.size(); i++) {
		const String line = method_line(methods[i]);
		if (!usual.has(line)) {
			lines.push_back(line);
		}
	}
	const Array signals = classes->class_get_signal_list(p_class, true);
	for (int64_t i = 0; i < signals.size(); i++) {
		lines.push_back("signal " + method_line(signals[i]));
	}
	for (const String &constant : classes->class_get_integer_constant_list(p_class, true)) {
		lines.push_back(vformat("%s = %d", constant, classes->class_get_integer_constant(p_class, constant)));
	}
	return lines;
}

} // namespace

TEST("The core classes have the members that designs, scripts and the editor name") {
	PackedStringArray wanted;
	PackedStringArray there;
	String owner;
	// A line without a tab names a class, the lines with a tab after it are its members, and those
	// that begin with # are skipped. Only classes named in the catalogue are described, so one
	// that isn't named there is not noticed here.
	for (const String &line :
			FileAccess::get_file_as_string(TARNWICK_SOURCE "/tests/catalogue.txt").split("\n", false)) {
		if (line.begins_with("\t")) {
			wanted.push_back(owner + line);
		} else if (!line.begins_with("#")) {
			owner = line;
			for (const String &member : described(owner)) {
				there.push_back(owner + "\t" + member);
			}
		}
	}
	// Both directions are told line by line. A member whose default changed shows up twice, as the
	// old line that is gone and as the new one.
	for (const String &line : wanted) {
		if (!there.has(line)) {
			test::fail("tests/catalogue.txt", 0, "gone: " + line);
		}
	}
	for (const String &line : there) {
		if (!wanted.has(line)) {
			test::fail("tests/catalogue.txt", 0, "new: " + line);
		}
	}
	// The order, which the editor's lists show.
	CHECK(there == wanted);
	// A catalogue that can't be read gives empty text, and two empty lists would agree.
	CHECK(wanted.size() > 300);
}

TEST("Classes are made known as what they are, kinds in the order of their names") {
	const PackedStringArray bases = { "TWFastLane", "TWMachineCore", "TWMachineBase", "TWTerrainWork" };
	const PackedStringArray inner = { "TWDebugDrawings2D", "TWDebugDrawings3D", "TWRunWhenUnfocusedWatcher" };
	// These stand behind the kind that they are like.
	const PackedStringArray moved = { "TWMoveToBinAction", "TWInWaterCondition", "TWGetWaterDepthAction" };
	PackedStringArray kinds;
	for (const ClassRecord *record : ClassDB::get_classes()) {
		if (record->api != ClassDB::API_EXTENSION) {
			continue;
		}
		const String name = record->name;
		CHECK(record->create && !record->is_runtime);
		// The name stands on both sides so that a failed check tells which class it was.
		CHECK_EQ(name + (record->is_virtual ? " is virtual" : ""), name + (bases.has(name) ? " is virtual" : ""));
		CHECK_EQ(name + (record->exposed ? "" : " is internal"), name + (inner.has(name) ? " is internal" : ""));
		const bool is_kind = ClassDB::is_parent_class(name, "TWMachineAction") ||
				ClassDB::is_parent_class(name, "TWMachineCondition");
		if (is_kind && !name.begins_with("TWMachine") && !moved.has(name)) {
			kinds.push_back(name);
		}
	}
	// The first and the last kind are looked up by their place and the rest is cut out between
	// them, which needs three at least.
	REQUIRE(kinds.size() > 2);
	CHECK_EQ(kinds[0], "TWWaitAction");
	CHECK_EQ(kinds[kinds.size() - 1], "TWAssertAction");
	// The two ends have fixed places, checked above, and would upset the order of names, so only
	// what lies between them is compared with its sorted copy.
	const PackedStringArray by_name = kinds.slice(1, -1);
	PackedStringArray sorted = by_name;
	sorted.sort();
	CHECK(by_name == sorted);
}
