// What Work does for every kind, seen through a few of them.

#include "support/callables.hpp"
#include "support/kind_tables.hpp"
#include "support/scripts.hpp"

using namespace godot;

// What is counted is how often a text is put together, not how often it is shown, since the
// wording itself is the cost in a frame.
TEST("A warning that was told isn't worded again until it is about something else") {
	PackedStringArray worded;
	const test::Function::Body note = [&](const Array &message) {
		worded.push_back(message[0]);
		return Variant();
	};
	// This takes the place of the script that tells warnings. It passes on each text it is given
	// and remembers none, so a warning worded in every frame would show up as ten entries and not
	// as one.
	const test::Script reporter("res://addons/tarnwick/runtime/tarnwick_warnings.gd", R"(
		static func once(_machine, _index, message):
			note.call(message)
		static func once_for(_machine, _key, text):
			note.call(text)
	)",
			{ { "note", note } });
	Node *owner = test::in_tree(test::node("Node", "Owner"));
	// There is no Bar yet, so the action fails in each of the ten frames for the same reason.
	Node *machine =
			test::doing("TWSetValueAction", { { "node_path", NodePath("../Bar") }, { "run_mode", 1 } }, {}, owner);
	test::play(10);
	CHECK_EQ(worded.size(), 1);

	// Now the path leads to a node, but a plain Node has no value, which is a new reason and so a
	// second text.
	test::in_tree(test::node("Node", "Bar"), owner);
	test::play(10);
	// Stops the test here if the text is missing, as the next line would read past the end of the
	// array.
	REQUIRE(worded.size() == 2);
	CHECK(worded[1].contains("Bar has no value to set"));
	memdelete(machine);

	// The property's name comes from the variable which. The name life brings the third text, and
	// changing it to mana while the action runs brings the fourth, because the text is then about
	// another name.
	machine = test::doing("TWGetPropertyAction",
			{ { "from_variables", test::dictionary({ { StringName("property"), StringName("which") } }) },
					{ "store_in", "it" }, { "run_mode", 1 } },
			{ { "which", "life" } }, owner);
	test::play(10);
	machine->call("set_value", "which", "mana");
	test::play(10);
	REQUIRE(worded.size() == 4);
	CHECK(worded[3].contains("no property called mana"));
}

TEST("An action whose result has ended its state sends nothing into the next one") {
	// The check looks at step, the variable that the loop beside it writes its progress to, and
	// sends Reset when its condition holds.
	const Ref<Resource> watch = test::resource("TWCheckAction",
			{ { "condition", test::resource("TWVariableCondition", { { "variable_name", "step" }, { "value", 0 } }) },
					{ "run_mode", 1 }, { "true_event", "Reset" } });
	const Ref<Resource> loop = test::resource("TWForEachAction", { { "progress_variable", "step" } });
	// Next leads on to Too far with Done, so an event that came late from the state already left
	// would show as the wrong state at the end.
	const Array states =
			Array::make(test::state("Looping", { { "Reset", "Next" } }, { { "actions", Array::make(watch, loop) } }),
					test::state("Next", { { "Done", "Too far" } }), test::state("Too far"));
	const Array variables = Array::make(test::variable("step", 1), test::variable("list", Array()));
	Node *machine = test::in_tree(test::machine(test::design(states, { { "variables", variables } })));
	test::play(2);
	CHECK_EQ(test::state_of(machine), "Next");
}

TEST("Scripts see a kind's methods take the machine node, by the names of their arguments") {
	// Lists the arguments of one of the class's own methods, without inherited ones, as
	// name:class. Where an argument has no class the colon is trimmed off, so an int reads as
	// index and not as index: with nothing after it. Methods of other names add an empty list, and
	// a name that isn't found gives an empty text.
	const auto signature = [](const char *kind, const String &name) {
		PackedStringArray arguments;
		for (const Variant &method : ClassDBSingleton::get_singleton()->class_get_method_list(kind, true)) {
			for (const Variant &entry : Array(
						 Dictionary(method)["name"] == Variant(name) ? Dictionary(method)["args"] : Variant(Array()))) {
				const Dictionary argument = entry;
				arguments.push_back(vformat("%s:%s", argument["name"], argument["class_name"]).trim_suffix(":"));
			}
		}
		return String(" ").join(arguments);
	};
	CHECK_EQ(signature("TWSendEventAction", "_warn_send"), "m:TWMachine index which node:Node");
	CHECK_EQ(signature("TWSendEventAction", "sender_of"), "sent");
	CHECK_EQ(signature("TWTileCondition", "_warn_tile"), "m:TWMachine which node:Node");
}

// The last row also gives event the int 1, which is the wrong kind of value that its warning
// speaks of.
TEST("An action that is set wrongly says so and lets its state go on") {
	test::expect_warnings({
			{ "TWTweenPropertyAction", { { "property", "name" } }, "Tween Property cannot ease name on Owner" },
			{ "TWRunTemplateAction", {}, "Run Template on Machine has no Template picked" },
			{ "TWGetLastEventAction", {}, "Get Last Event on Machine: event holds an int", "Node", { { "event", 1 } } },
	});
}
