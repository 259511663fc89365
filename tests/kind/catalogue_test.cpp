// What the library shows to scripts, the editor and saved designs. Whoever drops or renames something there breaks
// games that exist, so catalogue.txt lists the core classes with all that is bound to them, and kinds.txt the kinds.

#include "compiled_helpers.hpp"
#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/jobs.hpp"
#include "support/reports.hpp"
#include "support/scripts.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/classes/reg_ex_match.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <vector>

using namespace godot;
namespace fs = std::filesystem;

namespace {

// As scripts write it: "Array[TWMachineState]".
String type_of(const Dictionary &p_info) {
	// Turns an engine record of a property, an argument or a return value into one type name. The
	// hint is looked at first, since the elements of a typed array or dictionary are named only in
	// the hint text.
	const int64_t usage = p_info["usage"];
	const String class_name = p_info["class_name"];
	const String of = p_info["hint_string"];
	switch (int64_t(p_info["hint"])) {
		case PROPERTY_HINT_ARRAY_TYPE:
			return vformat("Array[%s]", of);
		case PROPERTY_HINT_DICTIONARY_TYPE:
			return vformat("Dictionary[%s]", of.replace(";", ", "));
		case PROPERTY_HINT_TYPE_STRING:
			// The element's type stands as a number before the colon here. "21:" alone is told as
			// StringName, "24/17:TWMachineState" loses its front and becomes
			// "Array[TWMachineState]", and any other number stays in the line as it is.
			return vformat("Array[%s]", of == "21:" ? String("StringName") : of.trim_prefix("24/17:"));
	}
	// A value of any type and no value at all both have the type Nil, and this flag tells them
	// apart. Without it the return below gives "Nil", which method_line takes as returning
	// nothing.
	if (usage & PROPERTY_USAGE_NIL_IS_VARIANT) {
		return "Variant";
	}
	return class_name.is_empty() ? UtilityFunctions::type_string(p_info["type"]) : class_name;
}

// Tells a method or a signal in the form "static name(a: int, b: int = 2) -> bool". The accessor
// lines that described writes by itself are compared with these letter by letter, so both must
// keep the same form.
String method_line(const Dictionary &p_method) {
	const Array arguments = p_method["args"];
	const Array defaults = p_method["default_args"];
	PackedStringArray told;
	for (int64_t i = 0; i < arguments.size(); i++) {
		const Dictionary argument = arguments[i];
		// Defaults belong to the last arguments. With three arguments and one default this gives
		// -2, -1 and 0, so only the third is told with a value.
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
	String line = vformat("%s: %s", name, type_of(p_info));

	const Variant value = classes->class_get_property_default_value(p_class, name);
	// A default is told only when it differs from what its type starts as, such as 0, false or an
	// empty text. Nil is ruled out first, as there is no default to tell then.
	if (value.get_type() != Variant::NIL && value != UtilityFunctions::type_convert(Variant(), value.get_type())) {
		line += " = " + UtilityFunctions::var_to_str(value);
	}
	switch (int64_t(p_info["hint"])) {
		case PROPERTY_HINT_RANGE:
		case PROPERTY_HINT_ENUM:
			line += vformat(", %s", p_info["hint_string"]);
			break;
		case PROPERTY_HINT_MULTILINE_TEXT:
			line += ", long";
	}
	// A setting without the editor flag is hidden. With the storage flag it is still written to
	// files, else it is neither shown nor saved.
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
	// True leaves out what is inherited, here and in the lists below, so that a member is told by
	// the class that declares it and not again by its heirs.
	const Array properties = classes->class_get_property_list(p_class, true);
	for (int64_t i = 0; i < properties.size(); i++) {
		const Dictionary info = properties[i];
		const String name = info["name"];
		const String setter = classes->class_get_property_setter(p_class, name);
		const String getter = classes->class_get_property_getter(p_class, name);
		String line = property_line(p_class, info);
		if (getter != "get_" + name || setter != "set_" + name) {
			// A property without a setter gives " get_x" here, and strip_edges takes the space
			// away.
			line += ", by " + vformat("%s %s", setter, getter).strip_edges();
		}
		lines.push_back(line);
		// Written just as method_line writes the plain accessors. One with a default, another
		// argument name or another type doesn't match, and so keeps a line of its own.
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

template <typename... Args>
Variant ask(const char *p_function, const Args &...p_arguments) {
	return ClassDBSingleton::get_singleton()->class_call_static("TWMachineAction", p_function, p_arguments...);
}

struct KnownKind {
	String name;
	String front_script;
	// Empty for a condition.
	String key;
	String settings;
};

// A line "A b.gd c" starts a kind with the name A, the script b.gd in the add-on's folder and the
// key c. A line that begins with a tab belongs to the kind before it, so the file may not start
// with one.
std::vector<KnownKind> known_kinds() {
	std::vector<KnownKind> kinds;
	for (const String &line :
			FileAccess::get_file_as_string(TARNWICK_SOURCE "/tests/kind/kinds.txt").split("\n", false)) {
		if (line.begins_with("\t")) {
			kinds.back().settings = line.strip_edges();
		} else if (!line.begins_with("#")) {
			const PackedStringArray words = line.split(" ");
			kinds.push_back({ words[0], "res://addons/tarnwick/" + words[1], words.size() > 2 ? words[2] : "", "" });
		}
	}
	return kinds;
}

// As kinds.txt has it.
String setting_line(const Ref<Resource> &p_kind, const String &p_setting) {
	// The side stays set between calls, so it is set anew before each question. The answer is read
	// from the same record, since a Dictionary is shared and not copied when it is passed on.
	const auto usage_on = [&](int side) {
		ask("set_shown_on_2d", side);
		Dictionary record;
		record["name"] = p_setting;
		p_kind->call("validate_setting", record);
		return int64_t(record["usage"]);
	};
	String line = p_setting;
	line += usage_on(-1) & PROPERTY_USAGE_NIL_IS_VARIANT ? ":any" : "";
	// What lacks the editor flag at side 0 is marked as 2D only, and at side 1 as 3D only. A
	// setting shown at both gets no mark.
	line += usage_on(0) & PROPERTY_USAGE_EDITOR ? "" : ":2D";
	line += usage_on(1) & PROPERTY_USAGE_EDITOR ? "" : ":3D";
	const Variant in_2d = Dictionary(ask("starts_in_2d")).get(p_kind->get_class() + ":" + p_setting, Variant());
	if (in_2d.get_type() != Variant::NIL) {
		// The settings of a kind stand on one line with spaces between them, so a value may have
		// none of its own: "Vector2(0, 1)" becomes "Vector2(0,1)".
		line += "=" + UtilityFunctions::var_to_str(in_2d).replace(" ", "").replace("\"", "");
	}
	return String(ask("doc_of", p_kind->get_class(), p_setting)).is_empty() ? line + "(no help)" : line;
}

// Names what only one of them has, else the first that stands elsewhere. The order is that of the editor's lists.
void expect_listed(const char *p_list, const PackedStringArray &p_there, const PackedStringArray &p_wanted) {
	// Lines that are missing are looked for both ways, and the order is compared only when none
	// are. With b, c there and c, b wanted, the first place already differs: c is listed before
	// its turn, and b stands here.
	PackedStringArray differences;
	for (const String &line : p_wanted) {
		if (!p_there.has(line)) {
			differences.push_back("gone: " + line);
		}
	}
	for (const String &line : p_there) {
		if (!p_wanted.has(line)) {
			differences.push_back("not listed: " + line);
		}
	}
	for (int64_t i = 0; differences.is_empty() && i < p_there.size(); i++) {
		if (p_there[i] != p_wanted[i]) {
			differences.push_back(vformat("listed before its turn: %s. Here stands: %s", p_wanted[i], p_there[i]));
		}
	}
	for (const String &difference : differences) {
		test::fail(p_list, 0, difference);
	}
}

} // namespace

TEST("The core classes have the members that designs, scripts and the editor name") {
	PackedStringArray wanted;
	PackedStringArray there;
	String owner;
	for (const String &line :
			FileAccess::get_file_as_string(TARNWICK_SOURCE "/tests/kind/catalogue.txt").split("\n", false)) {
		if (line.begins_with("\t")) {
			wanted.push_back(owner + line);
		} else if (!line.begins_with("#")) {
			owner = line;
			// Only classes that the list names are asked about. Another core class shows in the
			// count of the next test.
			for (const String &member : described(owner)) {
				there.push_back(owner + "\t" + member);
			}
		}
	}
	expect_listed("tests/kind/catalogue.txt", there, wanted);
	// A list that can't be read would leave both sides empty, and they would agree.
	CHECK(wanted.size() > 300);
}

TEST("Classes are made known as an extension's, and kinds in their order") {
	ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	PackedStringArray kinds;
	PackedStringArray others;
	for (const String &name : classes->get_inheriters_from_class("Object")) {
		if (!name.begins_with("TW")) {
			continue;
		}
		CHECK_EQ(classes->class_get_api_type(name), ClassDBSingleton::API_EXTENSION);
		// The direct parent decides. A class right below one that ends in Action or Condition is a
		// kind, whatever its own name ends in.
		const String parent = classes->get_parent_class(name);
		(parent.ends_with("Action") || parent.ends_with("Condition") ? kinds : others).push_back(name);
	}
	PackedStringArray wanted;
	for (const KnownKind &kind : known_kinds()) {
		wanted.push_back(kind.name);
	}
	expect_listed("tests/kind/kinds.txt", kinds, wanted);
	// The core classes, and three that only the library makes.
	CHECK_EQ(others.size(), 17);
}

TEST("Each kind has the settings that designs name, with their help, their side and their values in 2D") {
	// Outside the editor the test begins again with --editor. The condition is false then, and the
	// test goes on from here.
	if (!Engine::get_singleton()->is_editor_hint()) {
		test::begin_anew({ "--editor" });
	}
	int64_t with_value_in_2d = 0;
	for (const KnownKind &kind : known_kinds()) {
		with_value_in_2d += kind.settings.count("=");
		if (String(ask("doc_of", kind.name, "")).is_empty()) {
			test::fail("tests/kind/kinds.txt", 0, vformat("%s has no help", kind.name));
		}
		const Array properties = ClassDBSingleton::get_singleton()->class_get_property_list(kind.name, true);
		PackedStringArray settings;
		for (int64_t i = 0; i < properties.size(); i++) {
			settings.push_back(Dictionary(properties[i])["name"]);
		}
		// Sorted before the marks are put on, so the list has to have the bare names in order.
		settings.sort();
		for (String &setting : settings) {
			setting = setting_line(test::resource(kind.name.utf8().get_data()), setting);
		}
		CHECK_EQ(vformat("%s: %s", kind.name, String(" ").join(settings)), vformat("%s: %s", kind.name, kind.settings));
	}
	// A 2D value for a setting that no kind has is never looked up above, and shows only in this
	// count.
	CHECK_EQ(Dictionary(ask("starts_in_2d")).size(), with_value_in_2d);
}

TEST("Each kind is found by its front script and by its key") {
	// Most have something to say about settings that are left empty.
	test::Reports reports;
	int times_read = 0;
	// This script is of no kind, so only the key can lead to work that reads run_mode from it.
	const test::Script spy("res://test/spy.gd", R"(
		extends Resource
		var run_mode: int:
			get:
				count.call()
				return 0
	)",
			{ { "count", [&](const Array &) { return Variant(++times_read); } } });
	for (const KnownKind &kind : known_kinds()) {
		// That would be the end of this test, too.
		if (kind.key == "quit_game") {
			continue;
		}
		// The library does the work of a script that it knows, so its hooks are not asked.
		bool was_asked = false;
		// The hook does nothing but tell that it was called. It stays silent if the library knows
		// the script by its path.
		const String text = vformat("extends %s\nfunc %s(_m, _index):\n\treturn asked.call()", kind.name,
				kind.key.is_empty() ? "_check" : "_enter");
		const test::Script front(kind.front_script.utf8().get_data(), text.utf8().get_data(),
				{ { "asked", [&](const Array &) { return Variant(was_asked = true); } } });
		const Ref<Resource> made = test::resource(kind.name.utf8().get_data());
		made->set_script(ResourceLoader::get_singleton()->load(kind.front_script));
		// A condition isn't put among a state's actions by itself, so TWCheckAction carries it.
		const Ref<Resource> action =
				kind.key.is_empty() ? test::resource("TWCheckAction", { { "condition", made } }) : made;
		// Some kinds remove or switch off the node they work on, which must not be the machine's parent.
		const Ref<Resource> design =
				test::design(Array::make(test::state("Only", {}, { { "actions", Array::make(action) } })));
		Node *machine = test::machine(design);
		// Target goes into the tree first, as get_path needs a node there, and the path is set
		// before the machine starts.
		machine->set("target_path", test::in_tree(test::node("Node", "Target"))->get_path());
		test::in_tree(machine);
		test::play();
		if (was_asked) {
			test::fail("tests/kind/kinds.txt", 0, vformat("%s isn't found by %s", kind.name, kind.front_script));
		}

		// Work that is found by its key reads the settings of whatever it is given.
		const Ref<Resource> other = test::resource("Resource");
		other->set_script(ResourceLoader::get_singleton()->load("res://test/spy.gd"));
		// Counted from here, so that reads while the script was attached don't pass for the key's
		// work. One read in either stage is enough.
		times_read = 0;
		for (const int stage : { 0, 1 }) {
			ClassDBSingleton::get_singleton()->class_call_static(
					"TWMachineBase", "native_action", kind.key, stage, other, machine, 0);
		}
		if (!kind.key.is_empty() && times_read == 0) {
			test::fail("tests/kind/kinds.txt", 0, vformat("%s isn't found by %s", kind.name, kind.key));
		}
		memdelete(machine);
	}
}

TEST("Each kind can be asked anything without a machine, and no marker is left in its caption") {
	test::Reports reports;
	for (const KnownKind &kind : known_kinds()) {
		const Array settings = ask("can_be_read_from_a_variable_of", test::resource(kind.name.utf8().get_data()));
		for (int64_t i = 0; i < settings.size(); i++) {
			// A new one for each setting, or the variable of the setting before would still be
			// set.
			const Ref<Resource> made = test::resource(kind.name.utf8().get_data());
			const Variant typed_in = made->get(settings[i]);
			made->set(vformat("%s_variable", settings[i]), "it");
			const String line = made->call("shown_summary");
			if (line.is_empty() || line.contains("9900") || line.contains("marked") || line.contains(U"¤")) {
				test::fail(__FILE__, __LINE__, vformat("%s with %s says \"%s\"", kind.name, settings[i], line));
			}
			// There is no machine to read the variable from. The setting must keep its typed-in
			// value through the reading and the work.
			made->call("read_variables", Variant());
			made->call(kind.key.is_empty() ? "check" : "enter", Variant(), 0);
			CHECK_EQ(made->get(settings[i]), typed_in);
		}
	}
}

// Each of these kinds of value may be what another setting depends on.
static Array values_to_pick(const Dictionary &property) {
	switch (int64_t(property["type"])) {
		case Variant::BOOL:
			return { false, true };
		case Variant::INT:
			return { 0, 1, 2, 3 };
		case Variant::FLOAT:
			return { 0.0, 1.0 };
		case Variant::STRING:
		case Variant::STRING_NAME:
		case Variant::NODE_PATH:
			// An empty setting is first filled in and then only changed. What is shown may depend
			// on the one and not on the other.
			return { "x", "xy" };
		default:
			return Array();
	}
}

TEST("The inspector is built anew when a setting changes what it shows, and only then") {
	for (const KnownKind &kind : known_kinds()) {
		const Array properties = ClassDBSingleton::get_singleton()->class_get_property_list(kind.name, true);
		for (const Dictionary property : properties) {
			const StringName name = property["name"];
			// It fills in other numbers, which are shown at once.
			if (name == StringName("feel")) {
				continue;
			}
			const Ref<Resource> made = test::resource(kind.name.utf8().get_data());
			int times_told = 0;
			made->connect("property_list_changed", test::callable([&](const Array &) { return ++times_told; }));
			for (const Variant &value : values_to_pick(property)) {
				const Array before = made->get_property_list();
				times_told = 0;
				made->set(name, value);
				// The signal must come once if the list differs, and not at all if it is the same.
				// Two signals for one change fail as well, as 2 is not 1. The values follow each
				// other on one resource, so each is measured against the one before.
				if (times_told != int(before != made->get_property_list())) {
					test::fail(__FILE__, __LINE__, vformat("%s.%s tells %d times", kind.name, name, times_told));
				}
			}
		}
	}
}

TEST("Each compiled helper is found by its name") {
	test::Reports reports;
	const PackedStringArray helpers = test::compiled_helpers();
	CHECK_EQ(helpers.size(), 63);
	for (const String &name : helpers) {
		// Without arguments a helper may complain as it likes. Only the report that its name is
		// unknown counts.
		ClassDBSingleton::get_singleton()->class_call_static("TWMachineBase", "native_helper", name, Array());
		CHECK_EQ(vformat("%s: %s", name, reports.take().contains("no compiled helper")), vformat("%s: false", name));
	}
}

// A script that extends a kind may word its warnings anew, and calls ours for the rest.
TEST("Each method in which a kind is given its machine is bound, as by TW_WARNING") {
	const Ref<RegEx> declared = RegEx::create_from_string(R"(\b(_\w+)\(TWMachineBase \*m\b)");
	// Takes the name after any of four ways to bind a method. Another macro for it has to be added
	// here, or what it binds is told as unbound.
	const Ref<RegEx> bound =
			RegEx::create_from_string(R"((?:TW_WARNING\(|TW_BOUND\([^,]+,|TW_METHOD\(|method<&self_type::)\s*(\w+))");
	int found = 0;
	for (const fs::directory_entry &entry : fs::recursive_directory_iterator(TARNWICK_SOURCE "/src")) {
		if (entry.path().extension() != ".cpp") {
			continue;
		}
		const fs::path header = fs::path(entry.path()).replace_extension(".hpp");
		// Read as one text, since a method may be declared in the header and bound in the source.
		const std::string text = test::text_of(entry.path()) + test::text_of(header);
		PackedStringArray names;
		for (const Ref<RegExMatch> match : bound->search_all(String::utf8(text.c_str()))) {
			names.push_back(match->get_string(1));
		}
		for (const Ref<RegExMatch> match : declared->search_all(String::utf8(text.c_str()))) {
			found++;
			if (!names.has(match->get_string(1))) {
				test::fail(entry.path().c_str(), 0, "bind " + match->get_string(1) + " by TW_WARNING or TW_BOUND");
			}
		}
	}
	// If the pattern fitted nothing, the loop would have nothing to complain of.
	CHECK(found > 0);
}
