/*
 * Runs the data actions on small machines and checks what they leave in their variables and which
 * events they send. The tables mostly work through `Heard`, which builds a machine with one state
 * and one action, listens to it and then puts it into the tree, so results can be read straight
 * after it is constructed. Actions that repeat or take time are stepped on with `test::play`.
 * Values are compared in their written form, which keeps 1 apart from 1.0 and a typed array apart
 * from a plain one. Two closing tables hold warnings and captions.
 */
#include "support/callables.hpp"
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;
using test::Properties;

namespace {

// Values are written as a scene file has them, which tells an int from a float.
Variant value(const char *p_text) {
	// str_to_var also understands typed arrays such as Array[int]([1, 2]) and StringNames such as
	// &"most", which the tables below rely on.
	return UtilityFunctions::str_to_var(p_text);
}

// var_to_str puts the entries of a dictionary on lines of their own. Taking the breaks out leaves
// no space after the commas, which is why the expected dictionaries are written as {"a": 2,"b":
// "x"}.
String written(const Variant &p_value) {
	return UtilityFunctions::var_to_str(p_value).replace("\n", "");
}

String held_in(Object *p_machine, const char *p_variable) {
	return written(test::value_in(p_machine, p_variable));
}

// Its events are noted from its start.
struct Heard {
	// Owned by this object and freed in its destructor, so a Heard must not be copied: two of them
	// would free the same machine.
	Node *machine;
	// Names are joined without a separator, in the order they were sent. "FINISHED" is left out.
	String events;

	// Variables that are not listed here do not exist on the machine at its start, which some rows
	// use to test the action's handling of an unset one.
	Heard(const char *p_kind, const Properties &p_settings, const Properties &p_variables = {}) {
		Array variables;
		for (const auto &[name, held] : p_variables) {
			variables.push_back(test::variable(name, held));
		}
		const Array actions = Array::make(test::resource(p_kind, p_settings));
		machine = test::machine(test::design(
				Array::make(test::state("Only", {}, { { "actions", actions } })), { { "variables", variables } }));
		// The listener is connected before the machine enters the tree, because the action runs on
		// entry and its events would otherwise be missed. It captures `this`, so the object has to
		// stay where it was constructed.
		machine->connect("event_sent", test::callable([this](const Array &p_sent) {
			events += p_sent[0] == Variant("FINISHED") ? String() : String(p_sent[0]);
			return Variant();
		}));
		test::in_tree(machine);
	}
	~Heard() { memdelete(machine); }
};

// Reaches a native helper by class and method name through ClassDB, so the tests need no header of
// the extension and can also pass the wrong number of arguments.
Variant helper(const char *p_name, const Array &p_arguments) {
	return ClassDBSingleton::get_singleton()->class_call_static("TWMachineBase", "native_helper", p_name, p_arguments);
}

// As the script declares the properties, it has to be attached before they are set.
Ref<Resource> scripted(const char *p_script, const Properties &p_properties) {
	const Ref<Resource> made = test::resource("Resource");
	made->set_script(ResourceLoader::get_singleton()->load(vformat("res://addons/tarnwick/runtime/%s.gd", p_script)));
	test::with(made.ptr(), p_properties);
	return made;
}

// Builds a table with awkward spots on purpose: place 1 is empty, Axe and Bow tie in both fields,
// and Club and Pin set no Rarity of their own, so they fall back on the definition's "Common".
Ref<Resource> weapons() {
	const Ref<Resource> definition = scripted("data_definition",
			{ { "fields", value(R"([{"name": "Damage", "value": 0}, {"name": "Rarity", "value": "Common"}])") } });
	// The rows share one definition with each other and with the table.
	const auto row = [&](const char *p_name, const char *p_values) {
		return scripted(
				"data", { { "resource_name", p_name }, { "definition", definition }, { "values", value(p_values) } });
	};
	return scripted("data_table",
			{ { "definition", definition },
					{ "rows",
							Array::make(row("Club", R"({"Damage": 5})"), Variant(),
									row("Axe", R"({"Damage": 9, "Rarity": "Rare"})"),
									row("Bow", R"({"Damage": 9, "Rarity": "Rare"})"),
									row("Pin", R"({"Damage": 2})")) } });
}

} // namespace

TEST("Array does each of its operations on a list of its own") {
	// Negative places count from the end. Insert (7) takes places out of range and holds them to
	// the ends: 99 and -1 put the item last, INT64_MIN puts it first. Reading, removing and moving
	// (2, 9, 15) refuse such places, leave the list alone and send the empty event. Items are
	// compared by value, so 1.0 finds and removes the int 1.
	const struct {
		int operation;
		int64_t index;
		const char *list;
		const char *answer;
		const char *events;
	} cases[] = {
		{ 0, 0, "[3, 1, 2, 1.0]", "null", "" },
		{ 1, 0, "[3, 2]", "null", "" },
		{ 2, -1, "[3, 1, 2]", "2", "" },
		{ 2, 3, "[3, 1, 2]", "null", "empty" },
		{ 2, -4, "[3, 1, 2]", "null", "empty" },
		{ 3, 0, "[3, 1, 2]", "3", "" },
		{ 5, 0, "[]", "null", "" },
		{ 6, 0, "[3, 1, 2]", "true", "" },
		{ 7, -1, "[3, 1, 2, 1.0]", "null", "" },
		{ 7, 99, "[3, 1, 2, 1.0]", "null", "" },
		{ 7, INT64_MIN, "[1.0, 3, 1, 2]", "null", "" },
		{ 8, -3, "[1.0, 1, 2]", "null", "" },
		{ 9, 1, "[3, 2]", "null", "" },
		{ 9, 3, "[3, 1, 2]", "null", "empty" },
		{ 10, 0, "[3, 1, 2]", "1", "" },
		{ 11, 0, "[1, 2, 3]", "null", "" },
		{ 12, 0, "[3, 2, 1]", "null", "" },
		{ 14, 0, "[3, 1, 2, 7]", "null", "" },
		{ 15, 0, "[1, 2]", "[3]", "" },
		{ 15, 5, "[3, 1, 2]", "null", "empty" },
		{ 16, 0, "[3, 1, 2, null]", "null", "" },
		{ 17, 0, "[2, 1, 3]", "null", "" },
		{ 18, 0, "[3, 1, 2]", "null", "" },
	};
	for (const auto &row : cases) {
		// The same settings go to each operation, so a row also shows that the ones it has no use
		// for do no harm. "answer" stays null unless the operation writes to it; for a move it
		// receives the item in a new list.
		const Heard run("TWArrayAction",
				{ { "operation", row.operation }, { "index", row.index }, { "item", 1.0 }, { "store_in", "answer" },
						{ "store_moved_item_in", "answer" }, { "other_array_variable", "other" }, { "new_size", 4 },
						{ "empty_event", "empty" } },
				{ { "list", value("[3, 1, 2]") }, { "other", value("[7]") } });
		// The operation's number is put into both texts so that a failure names its row.
		CHECK_EQ(vformat("%d: %s %s %s", row.operation, held_in(run.machine, "list"), held_in(run.machine, "answer"),
						 run.events),
				vformat("%d: %s %s %s", row.operation, row.list, row.answer, row.events));
	}
	// Sorting mixed kinds puts numbers first by value, then texts, then the rest. Texts ignore
	// case and read digits as numbers, so "a9" comes before "A10".
	const Heard mixed(
			"TWArrayAction", { { "operation", 11 } }, { { "list", value(R"([3, "b", 1.5, "A10", true, "a9"])") } });
	CHECK_EQ(held_in(mixed.machine, "list"), R"([1.5, 3, "a9", "A10", "b", true])");
	const Variant deck = value("[1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]");
	const Heard shuffled("TWArrayAction", { { "operation", 13 } }, { { "list", deck } });
	Array cards = test::value_in(shuffled.machine, "list");
	// The order could only stay the same by a chance of 1 in 12!, about 479 million. The check
	// would also fail if the action had shuffled the array it was given, since both names would
	// then show one array.
	CHECK(written(cards) != written(deck));
	// Sorted again, the cards must equal the deck, so none was lost or doubled.
	cards.sort();
	CHECK_EQ(written(cards), written(deck));
	Array many;
	many.resize(1000);
	const Heard longer("TWArrayAction", { { "item", 1 } }, { { "list", many } });
	CHECK_EQ(Array(test::value_in(longer.machine, "list")).size(), 1001);
	// The list passed in must keep its length, since the action works on a copy.
	CHECK_EQ(many.size(), 1000);
	const Heard picked("TWArrayAction", { { "operation", 4 }, { "store_in", "card" } }, { { "list", deck } });
	CHECK(cards.has(test::value_in(picked.machine, "card")));
	// Without a variable called list, the action makes an empty one and still tells that there was
	// nothing to pick.
	const Heard none("TWArrayAction", { { "operation", 4 }, { "empty_event", "empty" } });
	CHECK_EQ(held_in(none.machine, "list") + none.events, "[]empty");
	// The item is moved into the list it came from: 1 leaves the front before it is put on the
	// end, which gives [2, 1].
	const Heard round("TWArrayAction", { { "operation", 15 }, { "store_moved_item_in", "list" } },
			{ { "list", value("[1, 2]") } });
	CHECK_EQ(held_in(round.machine, "list"), "[2, 1]");
}

TEST("A list that was made for one kind of value loses no item of another") {
	// The list starts as Array[int]. An item that converts without loss keeps the type, as 4.0
	// does by becoming 4; "x", 0.5 or null turn the list into a plain array instead of being
	// dropped or altered. In the last row the int 1 moves into an Array[String], so the receiving
	// list loses its type and the source keeps its own.
	const struct {
		int operation;
		Variant item;
		const char *list;
		const char *answer;
	} cases[] = {
		{ 0, 4.0, "Array[int]([1, 2, 4])", R"(Array[String](["a"]))" },
		{ 0, "x", R"([1, 2, "x"])", R"(Array[String](["a"]))" },
		{ 7, 0.5, "[0.5, 1, 2]", R"(Array[String](["a"]))" },
		{ 8, Variant(), "[null, 2]", R"(Array[String](["a"]))" },
		{ 14, Variant(), R"([1, 2, "a"])", R"(Array[String](["a"]))" },
		{ 15, Variant(), "Array[int]([2])", R"(["a", 1])" },
	};
	for (const auto &row : cases) {
		const Heard run("TWArrayAction",
				{ { "operation", row.operation }, { "item", row.item }, { "store_moved_item_in", "other" },
						{ "other_array_variable", "other" } },
				{ { "list", value("Array[int]([1, 2])") }, { "other", value(R"(Array[String](["a"]))") } });
		CHECK_EQ(held_in(run.machine, "list"), row.list);
		CHECK_EQ(held_in(run.machine, "other"), row.answer);
	}
}

TEST("Dictionary does each of its operations") {
	// The entries mix an int, a text and a float, and c and d are equal as numbers though not in
	// kind.
	const char *start = R"({"a": 2,"b": "x","c": 1,"d": 1.0})";
	// Adding (7) keeps the kind where it can: a new entry of 1.0 is stored as 1, 1 + 0.5 becomes
	// 1.5, and the float 1.0 + 1 stays a float, 2.0. Adding -2 to a reaches 0, so the entry is
	// taken out and 0 is still given as the answer. Keys by value keep ties in their old order and
	// put the text last both ascending (8) and descending (9).
	const struct {
		int operation;
		const char *entry;
		Variant value;
		const char *table;
		const char *answer;
		const char *events = "";
	} cases[] = {
		{ 0, "b", 5, R"({"a": 2,"b": 5,"c": 1,"d": 1.0})", "null" },
		{ 1, "b", {}, start, R"("x")" },
		{ 1, "z", {}, start, "null", "missing" },
		{ 2, "z", {}, start, "false", "missing" },
		{ 3, "b", {}, R"({"a": 2,"c": 1,"d": 1.0})", "null" },
		{ 3, "z", {}, start, "null", "missing" },
		{ 4, "", {}, start, "4" },
		{ 5, "", {}, start, R"(["a", "b", "c", "d"])" },
		{ 6, "", {}, "{}", "null" },
		{ 7, "e", 1.0, R"({"a": 2,"b": "x","c": 1,"d": 1.0,"e": 1})", "1" },
		{ 7, "c", 0.5, R"({"a": 2,"b": "x","c": 1.5,"d": 1.0})", "1.5" },
		{ 7, "d", 1, R"({"a": 2,"b": "x","c": 1,"d": 2.0})", "2.0" },
		{ 7, "a", -2, R"({"b": "x","c": 1,"d": 1.0})", "0" },
		{ 8, "", {}, start, R"(["c", "d", "a", "b"])" },
		{ 9, "", {}, start, R"(["a", "c", "d", "b"])" },
	};
	for (const auto &row : cases) {
		// remove_at_nothing is on for all these rows, yet only an addition that reaches zero takes
		// an entry out because of it.
		const Heard run("TWDictionaryAction",
				{ { "operation", row.operation }, { "entry", row.entry }, { "value", row.value },
						{ "store_in", "answer" }, { "missing_event", "missing" }, { "remove_at_nothing", true } },
				{ { "table", value(start) } });
		CHECK_EQ(vformat("%s %s %s", held_in(run.machine, "table"), held_in(run.machine, "answer"), run.events),
				vformat("%s %s %s", row.table, row.answer, row.events));
	}
	// Large numbers that lie close together are told apart, and keep their fractions.
	const Variant scores = value(R"({ "x": 1000003, "y": 1000000, "z": 1000001.5 })");
	// The engine's approximate comparison has a tolerance that grows with the numbers, to about 10
	// at a million. It would take these three for equals and leave them as x, y, z.
	const std::pair<int, const char *> large[] = { { 8, R"(["y", "z", "x"])" }, { 7, "1000003.25" } };
	for (const auto &[operation, answer] : large) {
		const Heard run("TWDictionaryAction",
				{ { "operation", operation }, { "entry", "x" }, { "value", 0.25 }, { "store_in", "answer" } },
				{ { "table", scores } });
		CHECK_EQ(held_in(run.machine, "answer"), answer);
	}
}

TEST("What the state after an empty list or a missing entry puts into the variable stays") {
	// Both actions look into a variable that does not exist yet, so both send "none" at once.
	for (const Ref<Resource> &looks :
			{ test::resource(
					  "TWArrayAction", { { "list_variable", "it" }, { "operation", 2 }, { "empty_event", "none" } }),
					test::resource("TWDictionaryAction",
							{ { "table_variable", "it" }, { "operation", 1 }, { "missing_event", "none" } }) }) {
		const Ref<Resource> refill =
				test::resource("TWSetVariableAction", { { "variable_name", "it" }, { "value", "refilled" } });
		// The event moves the machine on while the looking action is still running, and Refill
		// writes the variable during that call. An action that wrote its own result after sending
		// the event would overwrite "refilled".
		Node *machine = test::in_tree(test::machine(test::design(
				Array::make(test::state("Look", { { "none", "Refill" } }, { { "actions", Array::make(looks) } }),
						test::state("Refill", {}, { { "actions", Array::make(refill) } })))));
		CHECK_EQ(held_in(machine, "it"), R"("refilled")");
	}
}

TEST("String does each of its operations, and String To Number finds the first number") {
	// The text has 9 characters, with its only space at the front. A length of -2 leaves out the
	// last two, and -1 in a substring runs to the end. Splitting keeps the empty piece between the
	// commas. Searching starts at 1, so "BOW" is found at 6 with case ignored, while the space at
	// 0 is passed over and gives -1 and the event.
	const struct {
		int operation;
		int64_t length;
		const char *what;
		const char *answer;
	} cases[] = {
		{ 0, 0, "", "9" },
		{ 1, -2, "", R"(" Axe,,b")" },
		{ 1, INT64_MAX, "", R"(" Axe,,bow")" },
		{ 2, 3, "", R"("bow")" },
		{ 3, -1, "", R"("Axe,,bow")" },
		{ 4, 0, "AXE", R"(" pin,,bow")" },
		{ 5, 0, "", R"([" Axe", "", "bow"])" },
		{ 6, 0, "", R"("1,2.5,true")" },
		{ 7, 0, "", R"(" AXE,,BOW")" },
		{ 8, 0, "", R"(" axe,,bow")" },
		{ 9, 0, "", R"("Axe,,bow")" },
		{ 10, 0, "BOW", "6" },
		{ 10, 0, " ", "-1lost" },
	};
	for (const auto &row : cases) {
		const Heard run("TWStringAction",
				{ { "string", " Axe,,bow" }, { "operation", row.operation }, { "length", row.length }, { "from", 1 },
						{ "what", row.what }, { "for_what", "pin" }, { "ignore_case", true },
						{ "array_variable", "list" }, { "store_in", "answer" }, { "not_found_event", "lost" } },
				{ { "list", value("[1, 2.5, true]") } });
		CHECK_EQ(held_in(run.machine, "answer") + run.events, row.answer);
	}
	// An int variable takes the number cut towards zero, so -3.7 gives -3, and 1e30 is held to the
	// largest int. An unset variable gets a float.
	const struct {
		const char *text;
		Variant held;
		const char *after;
	} numbers[] = { { "12 coins", 0, "12" }, { " -3.7 ", 0, "-3" }, { "x=1e3", 0.0, "1000.0" }, { ".5 m", {}, "0.5" },
		{ "abc-2def", 0.0, "-2.0" }, { "1e30", 0, "9223372036854775807" }, { "plenty", 7, "7none" } };
	for (const auto &row : numbers) {
		const Heard run("TWStringToNumberAction",
				{ { "text", row.text }, { "not_a_number_event", "none" }, { "run_mode", 1 } },
				{ { "number", row.held } });
		// The action works again in these frames, yet "plenty" must send its event a single time
		// and leave 7 alone.
		test::play(2);
		CHECK_EQ(held_in(run.machine, "number") + run.events, row.after);
	}
}

TEST("Vector does each of its operations, in 2D when either value is") {
	// a has length 5 and b points along Y, so the answers can be worked out by hand.
	const Vector3 a(3, 4, 0), b(0, 2, 0);
	// Mixing Vector2i(1, 2) with a Vector3 drops the z and answers with a Vector2. Results that
	// have no direction fall back on something usable: an infinite vector normalizes to zero, and
	// bouncing (18) off a zero normal gives the first value back. The angle of 6 has no sign,
	// while 21 has one and in 3D leaves out the height, so (1, 5, 0) to (0, -3, -1) is 90.
	const struct {
		int operation;
		Variant first, second, answer;
	} cases[] = {
		{ 0, a, b, Vector3(3, 6, 0) },
		{ 0, Vector2i(1, 2), Vector3(4, 5, 6), Vector2(5, 7) },
		{ 1, a, b, Vector3(3, 2, 0) },
		{ 2, a, b, Vector3(6, 8, 0) },
		{ 3, a, b, Vector3(0.6, 0.8, 0) },
		{ 3, Vector2(INFINITY, 1), b, Vector2() },
		{ 4, a, b, 5.0 },
		{ 5, a, Vector3(3, 0, 0), 4.0 },
		{ 6, Vector2(1, 0), Vector2(0, -1), 90.0 },
		{ 7, b, b, Vector3() },
		{ 8, a, b, Vector3(0, 8, 0) },
		{ 9, a, b, Vector3(0, 2, 0) },
		{ 10, a, b, b },
		{ 11, a, b, a },
		{ 12, a, b, 8.0 },
		{ 13, a, b, Vector3(0, 0, 6) },
		{ 13, Vector2(3, 4), b, 6.0 },
		{ 14, a, b, Vector3(-3, 0, 0) },
		{ 15, Vector3(0, 7, 0), b, Vector3(0, 5, 0) },
		{ 16, a, b, Vector3(1.2, 1.6, 0) },
		{ 17, a, b, Vector3(0, 4, 0) },
		{ 17, a, 7, Vector3() },
		{ 18, Vector2(1, -1), Vector2(0, 5), Vector2(1, 1) },
		{ 18, a, Vector3(), a },
		{ 19, a, b, -a },
		{ 21, Vector2(1, 0), Vector2(0, -1), -90.0 },
		{ 21, Vector3(1, 5, 0), Vector3(0, -3, -1), 90.0 },
		{ 22, a, b, a },
	};
	// The kind is compared first, both to tell a Vector2 from a Vector3 and because distance_to is
	// only meaningful between vectors of one kind. `is` is taken by value since Variant's call
	// needs a non-const object.
	const auto is_near = [](Variant is, const Variant &wanted) {
		return is.get_type() == wanted.get_type() &&
				(is.get_type() == Variant::FLOAT ? std::abs(double(is) - double(wanted))
												 : double(is.call("distance_to", wanted))) < 0.001;
	};
	for (const auto &row : cases) {
		const Heard run("TWVectorAction",
				{ { "operation", row.operation }, { "first", row.first }, { "second", row.second }, { "amount", 2 },
						{ "store_in", "it" } });
		if (!is_near(test::value_in(run.machine, "it"), row.answer)) {
			// Failing by hand names the operation and shows both values.
			test::fail(__FILE__, __LINE__,
					vformat("%d gives %s, not %s", row.operation, held_in(run.machine, "it"), row.answer));
		}
	}
	// The action reads and writes the same variable, so its small turns add up: 90 degrees a
	// second over 60 frames take X round to -Z.
	const Heard turning("TWVectorAction",
			{ { "operation", 20 }, { "first_variable", "it" }, { "amount", 90 }, { "store_in", "it" },
					{ "per_second", true }, { "run_mode", 1 } },
			{ { "it", Vector3(1, 0, 0) } });
	test::play(60);
	CHECK(is_near(test::value_in(turning.machine, "it"), Vector3(0, 0, -1)));

	Node *hero = test::in_tree(test::node("Node2D", "Hero", { { "position", Vector2(3, 4) } }));
	Node *apart = test::doing("TWGetVectorComponentsAction",
			{ { "from_node", NodePath("..") }, { "store_y_in", "y" }, { "store_z_in", "z" } }, {}, hero);
	// The two written values stand side by side, "4.0" and "0.0". A 2D position has no z, which is
	// given as 0.
	CHECK_EQ(held_in(apart, "y") + held_in(apart, "z"), "4.00.0");
	// Parts 5 is 1 + 4, so x and z are written. An unset variable on this 2D hero becomes a
	// Vector2 and z is dropped. The Vector3i becomes a Vector3, because 5.5 would not fit whole
	// numbers, and keeps its y of 2.
	const Properties only_x = { { "variable_name", "it" }, { "parts", 5 }, { "x", 5.5 }, { "z", 9 } };
	CHECK_EQ(held_in(test::doing("TWSetVectorComponentsAction", only_x, {}, hero), "it"), "Vector2(5.5, 0)");
	CHECK_EQ(held_in(test::doing("TWSetVectorComponentsAction", only_x, { { "it", Vector3i(1, 2, 3) } }, hero), "it"),
			"Vector3(5.5, 2, 9)");
}

TEST("Formulas read variables by their names, and their answers are fitted to the variable") {
	test::Reports reports;
	// `held` is what the variable contains beforehand and decides the kind of the answer. Into an
	// int, 2.5 is rounded to 3 and -2.5 to -3, unlike the cut that String To Number makes. The
	// text row keeps {health} inside quotes as plain text and fills in only the one outside.
	const struct {
		const char *formula;
		Variant held;
		const char *answer;
	} cases[] = {
		{ "speed * 2 + boost", {}, "7.5" },
		{ "clamp(health - damage, 0, 100)", {}, "0" },
		{ "(target - here).normalized() * speed", {}, "Vector2(0, 3)" },
		{ "{time left} + { time left } * speed", {}, "8" },
		{ "choose(health < 30, 2, 1)", {}, "2" },
		{ "round(sine(30) + cosine(60) + tangent(45) + angle_of(0, 1))", {}, "92.0" },
		{ "max(abs(-2), floor(sin(0) + cos(0)), min(lerp(0.0, 10.0, 0.5), randf_range(6, 7)))", {}, "5.0" },
		{ "\"{health} if \" + str({health})", {}, R"("{health} if 20")" },
		// Variables that are called what the engine calls its functions, and functions all the same.
		{ "exp + floor(round) * str - Color", {}, "14.0" },
		{ "floor + 1e1 + 0x1F + [2, floor][1] * .5", {}, "45.5" },
		{ R"('\'' + name + "\"}" + {name})", {}, R"("'Ann\"}Ann")" },
		{ "list.find(name.left(1), 1) + (list)[0].length() + (-here).length_squared()", {}, "5.0" },
		{ "speed - 0.5", 0, "3" },
		{ "-2.5", 0, "-3" },
		{ "1e30", 0, "9223372036854775807" },
		{ "speed", "", R"("3")" },
		{ "Vector3(0, 1, 0)", Vector2(), "Vector2(0, 1)" },
		{ "round(delta * 60)", {}, "1.0" },
	};
	// A frame has to pass first so that the formula with delta has a frame's length to read: 1/60
	// * 60 is 1.
	test::play();
	for (const auto &row : cases) {
		// exp, round, str, Color and floor are variables here. Followed by a bracket a name is
		// still the function, so exp + floor(round) * str - Color is 10 + 2 * 3 - 2 = 14.
		const Heard run("TWExpressionAction", { { "formula", row.formula }, { "store_in", "it" } },
				{ { "it", row.held }, { "speed", 3 }, { "boost", 1.5 }, { "health", 20 }, { "damage", 25 },
						{ "target", Vector2(1, 9) }, { "here", Vector2(1, 1) }, { "time left", 2 }, { "exp", 10 },
						{ "round", 2.5 }, { "str", 3 }, { "Color", 2 }, { "floor", 3 }, { "name", "Ann" },
						{ "list", Array::make("ab", "A") } });
		// Whatever was reported is added to the answer, so a row also fails on an unexpected
		// warning.
		CHECK_EQ(held_in(run.machine, "it") + reports.take(), row.answer);
	}
	const Ref<Resource> action = test::resource("TWExpressionAction", { { "formula", "{time left} * rate * delta" } });
	// The names come sorted and without braces, and delta is missing because the action supplies
	// it.
	CHECK_EQ(written(action->call("variables_read")), R"(PackedStringArray("rate", "time left"))");
	const Array variables = Array::make(test::variable("time left", 30), test::variable("rate", 4));
	// Given a design instead of a running machine, the action takes its variables' starting values
	// and a delta of 1/60: 30 * 4 / 60 is 2.
	CHECK_EQ(written(action->call(
					 "answer_with", test::design(Array::make(test::state("A")), { { "variables", variables } }))),
			"2.0");
	// A call with too few arguments has to be reported and answered with something false, not read
	// past the end of the array.
	CHECK(!helper("calculate_says_delta", Array()));
	CHECK(reports.take().contains("arguments.size()"));
}

TEST("What a formula takes out of a list is written, and nothing empties only what can be empty") {
	const Array bag = Array::make(3, 1, 2);
	// The formula changes two lists while it works: it pops the first of bag, appends that to the
	// inner list of rows, and answers with the looked-up entry. At the start 3 moves over, and one
	// frame later 1 does.
	Node *machine = test::doing("TWExpressionAction",
			{ { "formula", "[rows[0].append(bag.pop_front()), found.get(place)][1]" }, { "store_in", "it" },
					{ "run_mode", 1 } },
			{ { "bag", bag }, { "rows", Array::make(Array()) }, { "found", test::dictionary({ { 1, "key" } }) },
					{ "place", 1 }, { "it", Variant() } });
	// Arrays are shared by reference in Godot, so these two still show whatever the machine's
	// first values refer to after the next frame.
	const Array taken = test::value_in(machine, "bag");
	const Array row = Array(test::value_in(machine, "rows"))[0];
	CHECK_EQ(held_in(machine, "it"), R"("key")");
	machine->call("set_value", "place", 2);
	test::play();
	// Place 2 has no entry, and null is written because the variable held null when the machine
	// was made.
	CHECK_EQ(held_in(machine, "it"), "null");
	CHECK_EQ(held_in(machine, "bag"), "[2]");
	CHECK_EQ(held_in(machine, "rows"), "[[3, 1]]");
	// The lists read earlier are unchanged, so each run writes new lists, the nested one included,
	// instead of altering those others may hold.
	CHECK_EQ(taken, Array::make(1, 2));
	CHECK_EQ(row, Array::make(3));

	// Here the variable holds an int, which cannot be empty, so a null answer leaves the 7.
	const Heard whole("TWExpressionAction", { { "formula", "found.get(2)" }, { "store_in", "it" } },
			{ { "found", Dictionary() }, { "it", 7 } });
	CHECK_EQ(held_in(whole.machine, "it"), "7");
}

TEST("A formula is parsed once, and outlives the memory of formulas while it runs") {
	const Array arguments = Array::make("it + 1", PackedStringArray({ "it" }));
	// The start already counts once, from 0 to 1.
	const Heard counting("TWExpressionAction", { { "formula", "it + 1" }, { "store_in", "it" }, { "run_mode", 1 } },
			{ { "it", 0 } });
	// Whoever parsed it again would no longer count by one.
	helper("calculate_expression", arguments).call("parse", "it + 10", arguments[1]);
	// The helper gives out the same parsed expression that the action uses, and it now adds 10.
	// Three frames make 1 + 3 * 10 = 31, where an action that parsed for itself would reach 4.
	test::play(3);
	CHECK_EQ(held_in(counting.machine, "it"), "31");

	// Works out 4200 different formulas from inside a running one, to push that one out of the
	// memory. Its expression has to stay alive until its own + 1 is done, which gives 5 + 1 = 6.
	const Callable flood = test::callable([](const Array &) {
		const Ref<Resource> other = test::resource("TWExpressionAction");
		for (int i = 0; i < 4200; i++) {
			other->set("formula", itos(i));
			other->call("answer_with", Variant());
		}
		return 5;
	});
	const Heard flooded("TWExpressionAction", { { "formula", "flood.callv([]) + 1" }, { "store_in", "it" } },
			{ { "flood", flood } });
	CHECK_EQ(held_in(flooded.machine, "it"), "6");
}

TEST("Times are written as a clock cuts them, and texts are built from variables") {
	// Digits are cut, not rounded: 1.999 shows as 0:01.99, as a clock would before it reaches 2.
	// 0.29 must still show 29 hundredths, although 0.29 * 100 comes out just below 29 in floating
	// point. Minutes run past 60 in style 0, so 4510 s is 75:10, while style 5 splits off the
	// hours. A style outside the list gives the plain number.
	const struct {
		double seconds;
		int style;
		bool with_sign;
		const char *text;
	} cases[] = { { 63.4, 1, false, "1:03.4" }, { 58.9, 2, false, "0:58.90" }, { 4510, 0, false, "75:10" },
		{ 0.6, 3, true, "+0.6" }, { 0.29, 4, false, "0.29" }, { 3725.5, 5, false, "1:02:05" },
		{ 1.999, 2, false, "0:01.99" }, { -1.5, 1, false, "-0:01.5" }, { 2.5, 7, true, "2.5" } };
	for (const auto &row : cases) {
		const Heard run("TWFormatTimeAction", { { "style", row.style }, { "with_sign", row.with_sign } },
				{ { "time", row.seconds } });
		CHECK_EQ(test::value_in(run.machine, "clock"), Variant(row.text));
	}
	// The 000 pads 12 to three digits, and a name without a variable is left standing with its
	// braces.
	const Heard built("TWFormatStringAction", { { "text", "{score:000} {other}" } }, { { "score", 12 } });
	CHECK_EQ(held_in(built.machine, "text"), R"("012 {other}")");
}

TEST("Clamp tells each arrival at an end, and follows a bound that is read from a variable") {
	// The event names end in a space to keep them apart in `events`. The upper bound comes from
	// the variable most, which starts at 1.
	const Heard run("TWClampAction",
			{ { "variable_name", "it" }, { "at_minimum_event", "low " }, { "at_maximum_event", "high " },
					{ "from_variables", value(R"({&"maximum": &"most"})") } },
			{ { "it", 2.5 }, { "most", 1.0 } });
	// The start cuts 2.5 to 1 and sends "high ". 3.0 is cut again but never left the end, so
	// nothing is sent; 0.5 leaves it, 1.0 arrives anew, -4.0 arrives at the bottom, and 0.8 lies
	// between.
	for (const double next : { 3.0, 0.5, 1.0, -4.0, 0.8 }) {
		run.machine->call("set_value", "it", next);
		test::play(2);
	}
	CHECK_EQ(run.events, "high high low ");
	// The value stays untouched here; lowering the bound alone has to pull 0.8 down to 0.25.
	run.machine->call("set_value", "most", 0.25);
	test::play(2);
	CHECK_EQ(held_in(run.machine, "it"), "0.25");
}

TEST("Eased variables keep their kind and arrive exactly") {
	// The last point is a hair above 0, so the end below can only be an exact Vector2(2, 2) if the
	// action settles on the goal instead of keeping the last blended value.
	Ref<Curve> back_again;
	back_again.instantiate();
	for (const Vector2 &point : { Vector2(0, 0), Vector2(0.5, 1), Vector2(1, 0.000001) }) {
		back_again->add_point(point);
	}
	// Curve 2 is at 0.75 halfway. The int aims for 10.4 and shows 5 and then 10. A Vector3i
	// blended towards a Vector2 becomes a Vector3 and keeps its z, and a color blended towards a
	// number keeps its alpha.
	const struct {
		const char *kind;
		Variant curve, start, goal;
		const char *halfway, *end;
	} cases[] = {
		{ "TWEaseVariableAction", 0, 0, 10.4, "5", "10" },
		{ "TWEaseVariableAction", 2, 0, 100, "75", "100" },
		{ "TWEaseVariableAction", 0, Vector3i(), Vector2(4, 8), "Vector3(2, 4, 0)", "Vector3(4, 8, 0)" },
		{ "TWEaseVariableAction", 0, Color(1, 1, 1, 0.5), 0.5, "Color(0.75, 0.75, 0.75, 0.5)",
				"Color(0.5, 0.5, 0.5, 0.5)" },
		{ "TWEaseAlongCurveAction", back_again, Vector2(2, 2), 7, "Vector2(7, 7)", "Vector2(2, 2)" },
	};
	for (const auto &row : cases) {
		const Heard run(row.kind,
				{ { "variable_name", "it" }, { "to", row.goal }, { "curve", row.curve }, { "seconds", 4.0 / 60 } },
				{ { "it", row.start } });
		// Easing lasts 4 frames, so two of them are halfway.
		test::play(2);
		CHECK_EQ(held_in(run.machine, "it"), row.halfway);
		CHECK(!run.machine->call("is_finished", 0));
		// One frame more than needed, to see that the value rests on its end.
		test::play(3);
		CHECK_EQ(held_in(run.machine, "it"), row.end);
		CHECK(bool(run.machine->call("is_finished", 0)));
	}
}

TEST("Stamina drains by fractions, rests, and tells each end once") {
	// At 20 a second an int loses a third of a point each frame. The fraction has to be carried
	// between frames, or rounding would swallow it or take too much.
	const Heard whole("TWStaminaAction", { { "drain_rate", 20 }, { "empty_event", "empty" } }, { { "stamina", 10 } });
	// A 32-bit float near 600000 moves in steps of 0.0625, so a drain of 1/60 a frame would vanish
	// in one. No variable is given, and it starts full.
	const Heard big("TWStaminaAction", { { "most", 600000 }, { "drain_rate", 1 } });
	// The key is not held, so this one recovers, but only once 0.26 s of rest are over.
	const Heard resting("TWStaminaAction",
			{ { "drains_while_held", "ui_accept" }, { "recover_rate", 60 }, { "rests_first", 0.26 },
					{ "full_event", "full" } },
			{ { "stamina", 90.0 } });
	test::play(15);
	// After 15 frames, 0.25 s, the first has gone from 10 to 5 and the other is still resting at
	// 90.0, which reads as "590.0" in one text.
	CHECK_EQ(held_in(whole.machine, "stamina") + held_in(resting.machine, "stamina"), "590.0");
	CHECK(std::abs(double(test::value_in(big.machine, "stamina")) - 599999.75) < 0.001);
	test::play(30);
	// Both ends were reached well before this, and each event stands there once although the
	// frames went on.
	CHECK_EQ(held_in(whole.machine, "stamina") + whole.events + held_in(resting.machine, "stamina") + resting.events,
			"0empty100.0full");
}

TEST("Find Row picks by each rule, and the fields of a row are read and changed") {
	// Ties go to the earlier row, so Axe wins over Bow by field and by highest value. Numbers
	// match across kinds, 2.0 against the int 2. A name that is not there or a place past the end
	// gives no row.
	const struct {
		Properties settings;
		const char *row;
	} cases[] = {
		{ { { "row_name", "Bow" } }, "Bow" },
		{ { { "row_name", "Gun" } }, "" },
		{ { { "how", 1 }, { "place_variable", "place" } }, "Axe" },
		{ { { "how", 1 }, { "place", 5 } }, "" },
		{ { { "how", 3 }, { "field", "Rarity" }, { "equals", "Rare" } }, "Axe" },
		{ { { "how", 3 }, { "field", "Damage" }, { "equals", 2.0 } }, "Pin" },
		{ { { "how", 4 }, { "field", "Damage" } }, "Axe" },
		{ { { "how", 5 }, { "field", "Damage" } }, "Pin" },
	};
	const Ref<Resource> table = weapons();
	// This machine only serves to hold `place`. Its 2.9 is cut to 2, and as the empty place 1
	// still counts, that is Axe.
	Node *asker = test::doing("TWWaitAction", {}, { { "place", 2.9 } });
	for (const auto &[settings, name] : cases) {
		const Ref<Resource> action = test::resource("TWFindRowAction", settings);
		action->set("table", table);
		const Ref<Resource> row = action->call("pick", asker);
		CHECK_EQ(row.is_valid() ? row->get_name() : String(), name);
	}
	// When nothing is found the variable keeps its old value, here 1.
	const Heard lost("TWFindRowAction", { { "table", table }, { "row_name", "Gun" }, { "not_found_event", "lost" } },
			{ { "row", 1 } });
	CHECK_EQ(held_in(lost.machine, "row") + lost.events, "1lost");

	// The record is one shared object, so what the first machine changes in it is seen by the
	// second. Damage is an int: 5 and 2.9 more leave 7.
	const Variant club = table->call("row_named", "Club");
	const Heard sharpened("TWSetDataAction",
			{ { "from", 0 }, { "data", club }, { "field", "Damage" }, { "operation", 1 }, { "value", 2.9 } });
	const Heard read("TWGetDataAction",
			{ { "from", 1 }, { "data_variable", "row" }, { "field", "Damage" }, { "store_in", "it" } },
			{ { "row", club } });
	CHECK_EQ(held_in(read.machine, "it"), "7");
}

TEST("A high-score table ranks, cuts and writes out") {
	// The list holds an entry that is no score, which has to be skipped, and a player whose name
	// looks like a placeholder, which has to be written as it stands and not filled in.
	const char *start =
			R"([{"name": "Ann", "score": 100}, "junk", {"name": "{score}", "score": 90.5}, {"name": "Cy", "score": 80}])";
	// Three are kept. A tie ranks behind the score that was there first: 90.5 comes third and
	// pushes Cy out, while 80 would be fourth and gets place 0 and "out". With best_is 1 a low
	// score leads, 2.9999999 is written as 3, and the older rows keep their order. Operation 1
	// tells the place without entering the score.
	const struct {
		int operation;
		double score;
		int best_is;
		const char *told;
	} cases[] = { { 0, 90.5, 0, "3 in: Ann 100,{score} 90.5,Di 90.5," },
		{ 0, 80, 0, "0 out: Ann 100,{score} 90.5,Cy 80," }, { 0, 2.9999999, 1, "1 in: Di 3,Ann 100,{score} 90.5," },
		{ 1, 200, 0, "1 in: Ann 100,{score} 90.5,Cy 80," }, { 3, 0, 0, "null : No scores yet" } };
	for (const auto &row : cases) {
		const Heard run("TWHighScoreTableAction",
				{ { "operation", row.operation }, { "player_name", "Di" }, { "score", row.score }, { "keep", 3 },
						{ "best_is", row.best_is }, { "store_place_in", "place" }, { "made_it_event", "in" },
						{ "missed_event", "out" } },
				{ { "scores", value(start) } });
		// A second machine writes out the table that the first one left, so the stored form is
		// tested along with the text.
		const Heard out("TWHighScoreTableAction",
				{ { "operation", 2 }, { "line", "{name} {score}," }, { "store_text_in", "text" } },
				{ { "scores", test::value_in(run.machine, "scores") } });
		CHECK_EQ(vformat("%s %s: %s", held_in(run.machine, "place"), run.events,
						 String(test::value_in(out.machine, "text")).replace("\n", "")),
				row.told);
	}
}

TEST("The same seed gives the same draws, each within its bounds") {
	// Seeds the generator, then draws 40 times and returns everything as one text. Two calls must
	// agree, so the sequence of draws inside the loop has to be the same for both.
	const auto draws = [] {
		const Heard seeded("TWRandomSeedAction", { { "pick", 1 }, { "use_seed", 42 } });
		String all;
		Dictionary faces;
		for (int i = 0; i < 40; i++) {
			// The bounds are given the wrong way round. Between 0.5 and 6.5 lie the whole numbers
			// 1 to 6, and the int variable asks for whole ones.
			const Heard die("TWRandomNumberAction", { { "minimum", 6.5 }, { "maximum", 0.5 }, { "store_in", "it" } },
					{ { "it", 0 } });
			faces[test::value_in(die.machine, "it")] = true;
			// Taking i by 3 and by 2 goes through each shape both on the ground and off it every
			// six rounds. The radius of -3 has to act as 3.
			const Heard place("TWRandomVectorAction",
					{ { "shape", i % 3 }, { "on_ground", i % 2 }, { "radius", -3 }, { "center", Vector3(0, 20, 0) },
							{ "store_in", "it" } });
			const Vector3 at = test::value_in(place.machine, "it");
			const Vector3 off = at - Vector3(0, 20, 0);
			// Shape 0 is a direction of length 1 that ignores the center. The other two are
			// measured from the center, and on the ground means no difference in height from it,
			// not a height of 0.
			CHECK(i % 3 == 0			 ? at.is_normalized() && (at.y == 0) == i % 2
							: i % 3 == 1 ? off.y == 0 && off.abs().x <= 5
										 : off.length() <= 3 && (off.y == 0) == i % 2);
			all += held_in(die.machine, "it") + held_in(place.machine, "it");
		}
		// Both ends must be reachable, and with a fixed seed this cannot fail by chance.
		CHECK(faces.size() == 6 && faces.has(1) && faces.has(6));
		return all;
	};
	CHECK_EQ(draws(), draws());
	// No whole number lies between 2.5 and 2.9, and the answer is 3.
	const Heard none_between("TWRandomNumberAction",
			{ { "minimum", 2.5 }, { "maximum", 2.9 }, { "whole_numbers", true }, { "store_in", "it" } });
	CHECK_EQ(held_in(none_between.machine, "it"), "3");
	test::Reports reports;
	// Without its arguments the helper has to give a zero vector and report it.
	CHECK_EQ(helper("random_vector_in_3d", Array()), Variant(Vector3()));
	CHECK(!reports.take().is_empty());
}

TEST("Data actions say what is wrong") {
	const Ref<Resource> table = weapons();
	const Variant club = table->call("row_named", "Club");
	// Many expected texts stop early, where the engine's own words or further advice would follow.
	// The lerp row mixes an int with floats, which parses but fails when it is worked out, so it
	// is told apart from "1 +", which cannot be read at all. The club is shared by two rows, and
	// both expect its Rarity to be left unchanged.
	test::expect_warnings({
			{ "TWExpressionAction", { { "formula", " " } }, "Expression on Machine has no formula" },
			{ "TWExpressionAction", { { "formula", "1" } }, "Expression on Machine: no variable is picked" },
			{ "TWExpressionAction", { { "formula", "1 if a else 2" }, { "store_in", "it" } },
					"Expression on Machine cannot read its formula \"1 if a else 2\": a formula cannot choose" },
			{ "TWExpressionAction", { { "formula", "1 +" }, { "store_in", "it" } },
					"Expression on Machine cannot read its formula \"1 +\": Expected" },
			{ "TWExpressionAction", { { "formula", "lerp(0, 10.0, 0.5)" }, { "store_in", "it" } },
					"Expression on Machine could not work out" },
			{ "TWExpressionAction", { { "formula", "'a'" }, { "store_in", "it" } },
					"Expression on Machine: \"'a'\" gives a String, and it holds an int", "Node", { { "it", 1 } } },
			{ "TWFormatStringAction", { { "store_in", "" } }, "Format String on Machine: there is nowhere" },
			{ "TWFormatTimeAction", {}, "Format Time: 'time' does not hold a number", "Node", { { "time", true } },
					false },
			{ "TWClampAction", { { "variable_name", "it" }, { "minimum", 10 }, { "maximum", 5 } },
					"Clamp on Machine: Minimum 10 is above Maximum 5, so it is held at 5", "Node", { { "it", 3.0 } },
					false },
			{ "TWEaseVariableAction", {}, "Ease Variable on Machine: no variable" },
			{ "TWEaseAlongCurveAction", { { "variable_name", "it" }, { "curve", test::resource("Curve") } },
					"Ease Along Curve on Machine: no Curve is drawn, so it was" },
			{ "TWVectorAction", { { "first_node", NodePath("Gone") }, { "store_in", "it" } },
					"Vector on Machine: First Node points at nothing, so it was" },
			{ "TWVectorAction", { { "second_node", NodePath("..") }, { "store_in", "it" } },
					"Vector on Machine: it was left as it was. Owner is a Node" },
			{ "TWGetVectorComponentsAction", { { "from_node", NodePath("Gone") } },
					"Get Vector Components on Machine: From Node points" },
			{ "TWSetVectorComponentsAction", { { "variable_name", "it" } },
					"Set Vector Components on Machine: it holds a float", "Node", { { "it", 3.0 } } },
			{ "TWArrayAction", {}, "Array on Machine: list held a Dictionary", "Node", { { "list", Dictionary() } } },
			{ "TWArrayAction", { { "operation", 4 } }, "Array on Machine: Pick Random has an answer" },
			{ "TWArrayAction", { { "operation", 14 } },
					"Array on Machine: Append Array adds another list's items, and none is picked" },
			{ "TWArrayAction", { { "operation", 15 }, { "store_moved_item_in", "it" } },
					"Array on Machine: Move Item puts the item on the end of a list, and it holds an int", "Node",
					{ { "it", 1 } } },
			{ "TWArrayAction", { { "operation", 16 }, { "new_size", -3 } },
					"Array on Machine: a list cannot be -3 items long" },
			{ "TWDictionaryAction", { { "operation", 8 } },
					"Dictionary on Machine: Keys By Value Ascending has an answer" },
			{ "TWStringAction", { { "operation", 6 }, { "store_in", "it" } },
					"String on Machine: Join puts a list together, and no list is picked" },
			{ "TWStringAction", { { "operation", 10 }, { "store_in", "it" } },
					"String on Machine: Find has nothing to look for, so it gives -1" },
			{ "TWStringToNumberAction", { { "text", "plenty" } },
					"String To Number on Machine: \"plenty\" holds no number" },
			{ "TWGetDataAction", { { "store_in", "it" } }, "Get Data on Machine finds no Data record" },
			{ "TWSetDataAction", { { "from", 0 }, { "data", club }, { "field", "Rarity" }, { "operation", 1 } },
					"Set Data on Machine adds to Rarity, which holds Common" },
			{ "TWSetDataAction", { { "from", 0 }, { "data", club }, { "field", "Rarity" } },
					"Set Data on Machine did not change Rarity: " },
			{ "TWFindRowAction", {}, "Find Row on Machine has no table" },
			{ "TWFindRowAction", { { "table", scripted("data_table", {}) } },
					"Find Row on Machine: the table has no rows" },
			{ "TWFindRowAction", { { "table", table }, { "how", 4 }, { "field", "Price" } },
					"Find Row on Machine: pick the field it looks at beside Field. The table's rows have Damage, Rarity." },
			{ "TWHighScoreTableAction", { { "operation", 2 } }, "High Score Table on Machine: Write Out has nowhere" },
			{ "TWRandomNumberAction", {}, "Random Number on Machine: no variable" },
			{ "TWRandomVectorAction", { { "shape", 1 }, { "center_node", NodePath("Gone") }, { "store_in", "it" } },
					"Random Vector on Machine: Center Node points at nothing" },
			{ "TWStaminaAction", { { "variable_name", "" } }, "Stamina on Machine: no variable is named" },
	});
	// Captions come from the settings alone, so unpicked parts need words of their own, such as
	// "(pick one)", "?" or "(no name)". Brackets as in [card] mark a value read from a variable,
	// and a length of -1 is worded as all the characters.
	test::expect_captions({
			{ "TWExpressionAction", { { "store_in", "speed" } }, "speed = (pick one)" },
			{ "TWArrayAction", { { "operation", 7 }, { "item_variable", "card" } }, "Put [card] into list at 0" },
			{ "TWDictionaryAction", { { "operation", 7 }, { "value", -1.0 }, { "remove_at_nothing", true } },
					"Add -1 to an entry in table, taken out at nothing" },
			{ "TWEaseVariableAction", { { "variable_name", "fuel" } }, "Ease fuel to 1 over 1 s" },
			{ "TWVectorAction",
					{ { "operation", 20 }, { "store_in", "aim" }, { "per_second", true }, { "run_mode", 1 } },
					"aim = (0, 0, 0) turned 1 degrees a second" },
			{ "TWGetVectorComponentsAction", { { "store_y_in", "height" } }, "Take (0, 0, 0) apart: height = its Y" },
			{ "TWSetVectorComponentsAction", { { "parts", 0 } }, "Leave (pick one) as it is" },
			{ "TWSetDataAction", {}, "? of Data on Self = 0" },
			{ "TWFindRowAction", { { "how", 1 } }, "row = row 1 in a table" },
			{ "TWHighScoreTableAction", {}, "Put 0 in scores under (no name), keeping the best 10" },
			{ "TWRandomSeedAction", {}, "Follow a new seed, stored in seed" },
			{ "TWStringAction", { { "operation", 3 }, { "length", -1 }, { "store_in", "it" } },
					"it = all the characters of \"\" from 0" },
	});
}
