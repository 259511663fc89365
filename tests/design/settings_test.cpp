// What every action and condition has: settings that can be read from variables, inspector rules, captions and help.
// Told for built-in classes and for scripts that extend the bases, through the interface that the editor's scripts use.

#include "support/allocations.hpp"
#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/scripts.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

#include <atomic>
#include <thread>
#include <utility>
#include <vector>

using namespace godot;

namespace {

// An action of a game maker's own, with a setting of every sort.
const test::Script travel("res://test/action_travel.gd", R"(
	class_name TWTravelAction
	extends TWMachineAction

	@export var speed := 300.0
	@export var steps := 3
	@export_enum("Calm:0", "Wild:5", "Mad") var mode := 0
	@export var looping := true
	@export var to := Vector2(12, 40)
	@export var area := Rect2(1, 2, 3, 4)
	@export var tint := Color(1, 0, 0)
	@export var title := "Home"
	@export var rider_path := NodePath("../Rider")
	@export var goal_path := NodePath()
	@export var goal_variable := &""
	@export var mode_variable := &""
	@export var area_variable := &""
	@export var input_action := &"ui_accept"
	@export var animation := &"walk"
	@export var store_in := &""
	@export var done_event := &""
	@export var events := []
	@export_storage var old_variable := &"ghost"
	@export var anything: Variant

	# The caption is whatever the test asks for: "{speed}" is the setting as captions word it.
	var caption := ""

	func _summary():
		var line := caption
		for setting in ["speed", "steps", "to", "area", "tint", "title", "animation"]:
			line = line.replace("{%s}" % setting, TWMachineAction.said(get(setting)))
		line = line.replace("{clock}", TWMachineAction.shown_as(speed, "mm:ss"))
		line = line.replace("{looping}", "yes" if looping else "no")
		line = line.replace("{rider_path}", TWMachineAction.name_in_line(rider_path))
		line = line.replace("{done_event}", done_event)
		return line + " wildly" if mode else line

	func _optional_names():
		return [&"done_event"]
)");

// Starts with Every Frame, as a script does that sets the run mode when it is made.
const test::Script keeper("res://test/action_keeper.gd", R"(
	extends TWMachineAction
	func _init():
		run_mode = 1
)");

// Calls a static method by name through ClassDB, the way a script would, so the tests need no
// header of the extension. The name isn't checked when this is compiled. Every argument is passed
// as a Variant, and the answer is one too.
template <typename... Args>
Variant ask(const char *function, const Args &...arguments) {
	return ClassDBSingleton::get_singleton()->class_call_static("TWMachineAction", function, arguments...);
}

// The script goes on before the properties are set, because settings such as speed exist only once
// it is attached. An action whose script sets something in _init therefore ends up with the value
// from properties, not with the script's.
Ref<Resource> scripted(const char *path, const test::Properties &properties = {}) {
	const Ref<Resource> action = test::resource("TWMachineAction");
	action->set_script(ResourceLoader::get_singleton()->load(path));
	test::with(action.ptr(), properties);
	return action;
}

Ref<Resource> traveller(const test::Properties &properties = {}) {
	return scripted("res://test/action_travel.gd", properties);
}

// Looks through the object's own property list, so what its script adds and what the inspector
// rules change is included. An unknown name gives an empty dictionary, not an error.
Dictionary property(const Object *object, const char *name) {
	const Array properties = object->get_property_list();
	for (int64_t i = 0; i < properties.size(); i++) {
		if (Dictionary(properties[i])["name"] == Variant(name)) {
			return properties[i];
		}
	}
	return Dictionary();
}

// Tests the editor bit alone, so a setting may be stored and still count as hidden. A property
// that doesn't exist has a usage of 0 here and counts as hidden, too.
bool is_shown(const Ref<Resource> &object, const char *name) {
	return int64_t(property(object.ptr(), name).get("usage", 0)) & PROPERTY_USAGE_EDITOR;
}

// Turns a list into one text, so that a single comparison checks the names, their number and their
// order. An empty list gives an empty text.
String joined(const Array &names) {
	PackedStringArray texts;
	for (int64_t i = 0; i < names.size(); i++) {
		texts.push_back(names[i]);
	}
	return String(" ").join(texts);
}

// Builds a design with the single state Only, which has no way out, and puts a machine for it into
// the tree. The name matters where a test reads reports, since they name the machine.
Node *running(const Array &actions, const Array &variables, const char *name = "Machine") {
	const Ref<Resource> state = test::state("Only", {}, { { "actions", actions } });
	return test::in_tree(test::machine(test::design(Array::make(state), { { "variables", variables } }), name));
}

} // namespace

TEST("Settings that can be read from a variable have a twin in the inspector") {
	// Each row lists the settings in the order in which they must be told. A row with an empty
	// text means that the object has nothing to read from a variable.
	const struct {
		Ref<Resource> object;
		const char *settings;
	} cases[] = {
		{ test::resource("TWMachineAction"), "" },
		{ test::resource("TWWaitAction"), "seconds random_extra real_time" },
		{ test::resource("TWSetVariableAction"), "value per_second" },
		{ test::resource("TWSetVelocityAction"), "node_path velocity local_space set_x set_y set_z" },
		{ test::resource("TWSetValueAction"), "node_path as_fraction smoothing" },
		{ test::resource("TWSetVisibleAction"), "node_path fade_seconds block_input_when_hidden blink_every" },
		{ test::resource("TWTimeoutCondition"), "seconds random_extra" },
		// It has a data_variable and a delay_variable of its own.
		{ test::resource("TWSendEventAction"), "to_node_path" },
		{ traveller(), "speed steps looping to tint title rider_path input_action anything" },
	};
	// The traveller's row leaves out mode and area, and its script declares a mode_variable and an
	// area_variable of its own. The choice operation is missing from the row of
	// TWSetVariableAction in the same way.
	for (const auto &[object, settings] : cases) {
		const Array readable = ask("can_be_read_from_a_variable_of", object);
		CHECK_EQ(joined(readable), settings);
		for (int64_t i = 0; i < readable.size(); i++) {
			const String twin = String(readable[i]) + "_variable";
			const Dictionary shown = property(object.ptr(), twin.utf8().get_data());
			CHECK_EQ(shown["type"], Variant(Variant::STRING_NAME));
			// The usage is compared whole, not by its editor bit: a twin is shown but not stored
			// under its own name. What gets saved is from_variables, where the twin's setter puts
			// the name.
			CHECK_EQ(shown["usage"], Variant(PROPERTY_USAGE_EDITOR));
			// Goes the other way, from seconds_variable back to seconds, so that both directions
			// agree on each name.
			CHECK_EQ(ask("setting_behind_of", object, twin), readable[i]);
		}
	}
}

TEST("A twin holds the variable's name, and an empty one lets go of it") {
	for (const Ref<Resource> &object : { test::resource("TWWaitAction"), test::resource("TWTimeoutCondition") }) {
		CHECK_EQ(object->get("seconds_variable"), Variant(StringName()));
		int changes = 0;
		// The callable holds a reference to a counter that lives for one pass of the loop, so
		// nothing may change the object after its pass.
		object->connect("changed", test::callable([&](const Array &) { return ++changes; }));
		// A plain String is given and a StringName comes back, both from the twin and from the
		// dictionary behind it. One assignment has to emit changed exactly once.
		object->set("seconds_variable", "pause");
		CHECK_EQ(changes, 1);
		CHECK_EQ(object->get("seconds_variable"), Variant(StringName("pause")));
		CHECK_EQ(Dictionary(object->get("from_variables")).get("seconds", ""), Variant(StringName("pause")));
		// Null lets go of the variable as an empty name does. The entry has to leave the
		// dictionary, not stay there with an empty name.
		object->set("seconds_variable", Variant());
		CHECK(Dictionary(object->get("from_variables")).is_empty());

		// The engine's copy shares its dictionaries.
		object->set("seconds_variable", "pause");
		// If the copy's setter wrote into the dictionary that both share, the original would read
		// delay here as well.
		object->duplicate()->set("seconds_variable", "delay");
		CHECK_EQ(object->get("seconds_variable"), Variant(StringName("pause")));
		// Empties the dictionary again, so that the check below sees nothing but what the two
		// lookalikes might have put there.
		object->set("seconds_variable", "");

		// Names that only look like twins.
		object->set("invert_variable", "pause");
		object->set("run_mode_variable", "pause");
		CHECK(Dictionary(object->get("from_variables")).is_empty());
	}
}

TEST("Actions are made and filled on many threads at once, as a game does that loads in the background") {
	// Threads meet at a different moment each time, so the race is run eight times over.
	for (int round = 0; round < 8; round++) {
		std::atomic<int> ready{ 0 };
		std::atomic<int> kept{ 0 };
		std::vector<std::thread> threads;
		for (int i = 0; i < 8; i++) {
			threads.emplace_back([&] {
				const Ref<Resource> wait = test::resource("TWWaitAction");
				ready++;
				// Holds each thread until all eight have made their action, so that they fill
				// their settings at the same time. Without it the first thread could be done
				// before the last one starts.
				while (ready < 8) {
				}
				wait->set("run_mode_saved", 1);
				wait->set("seconds_variable", "pause");
				// Adds 1 if both settings read back as this thread set them. The threads only
				// count, and the check is made after they have ended.
				kept += wait->get("run_mode") == Variant(1) &&
						wait->get("seconds_variable") == Variant(StringName("pause"));
			});
		}
		// All threads must have ended before ready and kept go out of scope, as they hold
		// references to both.
		for (std::thread &thread : threads) {
			thread.join();
		}
		CHECK_EQ(kept.load(), 8);
	}
}

TEST("A saved design comes back with its settings, their variables and the run mode of its scripts") {
	const Ref<Resource> wait = test::resource("TWWaitAction", { { "seconds", 2.5 }, { "seconds_variable", "pause" } });
	// Here to itself is left as the script has it, so after loading it must be (12, 40) again,
	// next to the variable goal that stands for it.
	const Ref<Resource> travel = traveller({ { "speed", 7.5 }, { "to_variable", "goal" }, { "run_mode", 1 } });
	// The script's _init sets the run mode to 1, and the 0 is set after it. For the 0 to survive,
	// it has to be in the file and be applied after _init has run again on loading.
	const Ref<Resource> kept = scripted("res://test/action_keeper.gd", { { "run_mode", 0 } });
	// Its class starts with a run mode of 1, so 0 is a real choice here and mustn't be dropped as
	// if it were the value that every action starts with.
	const Ref<Resource> once = test::resource("TWEventOnInputAction", { { "run_mode", 0 } });
	// A whole 1 equals the 1.0 that it starts with.
	const Ref<Resource> count = test::resource("TWSetVariableAction", { { "value", 1 } });
	const Ref<Resource> state =
			test::state("Only", {}, { { "actions", Array::make(wait, travel, kept, once, count) } });

	REQUIRE(ResourceSaver::get_singleton()->save(test::design(Array::make(state)), "user://saved.tres") == OK);
	// Ignoring the cache makes the loader read the file. A cached resource could pass every check
	// below without anything having been saved.
	const Ref<Resource> loaded =
			ResourceLoader::get_singleton()->load("user://saved.tres", "", ResourceLoader::CACHE_MODE_IGNORE);
	REQUIRE(loaded.is_valid());
	const Array actions = Ref<Resource>(Array(loaded->get("states"))[0])->get("actions");
	REQUIRE(actions.size() == 5);
	const Ref<Resource> loaded_wait = actions[0];
	const Ref<Resource> loaded_travel = actions[1];
	CHECK_EQ(loaded_wait->get("seconds"), Variant(2.5));
	CHECK_EQ(loaded_wait->get("seconds_variable"), Variant(StringName("pause")));
	CHECK_EQ(loaded_travel->get("speed"), Variant(7.5));
	CHECK_EQ(loaded_travel->get("to"), Variant(Vector2(12, 40)));
	CHECK_EQ(loaded_travel->get("to_variable"), Variant(StringName("goal")));
	CHECK_EQ(loaded_travel->get("run_mode"), Variant(1));
	// This one's script starts with Every Frame, and is attached after the settings were read.
	CHECK_EQ(Ref<Resource>(actions[2])->get("run_mode"), Variant(0));
	// And this one's class does.
	CHECK_EQ(Ref<Resource>(actions[3])->get("run_mode"), Variant(0));
	// The type is compared because the values can't tell: 1 equals 1.0. A saver that leaves out
	// whatever equals the starting value would lose the whole number, and a float would come back.
	CHECK_EQ(Ref<Resource>(actions[4])->get("value").get_type(), Variant::INT);
}

TEST("A run mode that is loaded before the script waits for it, once") {
	const Ref<Resource> keeper_script = ResourceLoader::get_singleton()->load("res://test/action_keeper.gd");
	// There is no script yet, as when a file is read whose settings come first. The 5 is out of
	// range and is held to 1.
	const Ref<Resource> action = test::resource("TWMachineAction", { { "run_mode_saved", 5 } });
	CHECK_EQ(action->get("run_mode"), Variant(1));
	// This replaces the value that was waiting, and it is held to 0. It must not add a second
	// connection to script_changed, or the mode would be applied twice.
	action->set("run_mode_saved", -3);
	CHECK_EQ(action->get_signal_connection_list("script_changed").size(), 1);
	// Attaching the script runs its _init, which sets 1. The waiting 0 is applied after that and
	// wins.
	action->set_script(keeper_script);
	CHECK_EQ(action->get("run_mode"), Variant(0));
	// The waiting value was used up by the first script. When the script is taken off and attached
	// again, its own 1 has to stand.
	action->set_script(Variant());
	action->set_script(keeper_script);
	CHECK_EQ(action->get("run_mode"), Variant(1));

	// Takes a script or the name of a class and tells the run mode that a new object of it has.
	CHECK_EQ(ask("_starting_run_mode", keeper_script), Variant(1));
	CHECK_EQ(ask("_starting_run_mode", StringName("TWEventOnInputAction")), Variant(1));
	// What is made to find out is let go of.
	CHECK_EQ(ask("_starting_run_mode", StringName("Node")), Variant(0));
}

TEST("Settings take a variable's value in their own kind, and what was typed in when there is none") {
	test::Reports warnings;
	const Ref<Resource> travel = traveller({ { "speed_variable", "a" }, { "steps_variable", "a" },
			{ "title_variable", "a" }, { "to_variable", "a" }, { "rider_path_variable", "a" } });
	// A wait of 100 seconds keeps the machine's only state busy while the rows are read. The
	// traveller isn't in the design: its read_variables is called by hand.
	const Ref<Resource> stays = test::resource("TWWaitAction", { { "seconds", 100.0 } });
	Node *machine = running(Array::make(stays), Array::make(test::variable("a", 0)));
	Node *place = test::in_tree(test::node("Node2D", "Place", { { "position", Vector2(3, 4) } }));

	// The same as the script's own value for to, which comes back whenever the variable holds
	// nothing that can be a place.
	const Vector2 typed_to(12, 40);
	// A path doesn't fall back to what was typed, ../Rider, as the other settings do. If the
	// variable holds no node it becomes this path instead, so that the action won't work on the
	// wrong node.
	const NodePath nowhere("__no_node__");
	// Every setting here reads the same variable a, so a row shows what one held value becomes in
	// each kind. True, for instance, is 1.0 as speed, 1 as steps and the word true as title, while
	// to can't use it.
	const struct {
		Variant held;
		Variant speed;
		Variant steps;
		Variant title;
		Variant to;
		Variant rider_path;
	} cases[] = {
		{ 2.5, 2.5, 3, "2.5", typed_to, nowhere },
		{ true, 1.0, 1, "true", typed_to, nowhere },
		{ INFINITY, INFINITY, INT64_MAX, "inf", typed_to, nowhere },
		{ "far", 300.0, 3, "far", typed_to, nowhere },
		{ Vector3(1, 2, 3), 300.0, 3, "(1, 2, 3)", Vector2(1, 2), nowhere },
		{ place, 300.0, 3, "Place", Vector2(3, 4), NodePath("../Place") },
		{ Variant(), 300.0, 3, "Home", typed_to, nowhere },
	};
	// All rows go through the same action, so each also shows that the row before left the
	// typed-in values alone. After infinity, the text far has to bring speed back to 300 and steps
	// back to 3.
	for (const auto &row : cases) {
		machine->call("set_value", "a", row.held);
		travel->call("read_variables", machine);
		CHECK_EQ(travel->get("speed"), row.speed);
		CHECK_EQ(travel->get("steps"), row.steps);
		CHECK_EQ(travel->get("to"), row.to);
		CHECK_EQ(travel->get("rider_path"), row.rider_path);
		if (row.held.get_type() != Variant::NIL) {
			CHECK_EQ(travel->get("title"), row.title);
		}
	}
	// The value from before the first reading is kept aside. Reading overwrites speed itself, so
	// without this copy there would be nothing to return to.
	CHECK_EQ(Dictionary(travel->get("_typed_in"))["speed"], Variant(300.0));

	// Each misfit was told once, by the names a game maker knows.
	CHECK(warnings.take().contains(
			"Travel on Machine cannot use a for Speed, because a holds a String, and Speed needs a float."));
	travel->call("read_variables", machine);
	CHECK_EQ(warnings.take(), "");

	// The machine has no variable of this name. The setting goes back to 300 and nothing is
	// reported here, unlike when a value of the wrong type is held.
	travel->set("speed_variable", "gone");
	travel->call("read_variables", machine);
	CHECK_EQ(travel->get("speed"), Variant(300.0));
	CHECK_EQ(warnings.take(), "");

	// A path can't lead to a node outside the scene, but what it stands for is found.
	Node *outside = test::node("Node", "Copy");
	machine->call("set_value", "a", outside);
	travel->call("read_variables", machine);
	// The node isn't in the tree, so no real path can be made. The path that is read stands for
	// the node in another way, and only node_of and name_in_line are asked to make sense of it.
	const Variant path = travel->get("rider_path");
	CHECK_EQ(ask("node_of", machine, path), Variant(outside));
	CHECK_EQ(ask("name_in_line", path, "Self"), Variant("Copy"));
	// After the node is freed the same path must lead to nothing, not to memory that is gone.
	memdelete(outside);
	CHECK(!ask("node_of", machine, path).booleanize());
}

TEST("A setting that takes any value takes whatever its variable holds") {
	test::Reports warnings;
	const Ref<Resource> set = test::resource("TWSetPropertyAction", { { "value_variable", "a" } });
	Node *machine = running(Array(), Array::make(test::variable("a", 0)));
	// A second reading of the same type takes a shorter way.
	for (const Variant &held : { Variant("far"), Variant("near"), Variant(Color(1, 0, 0)), Variant(machine), Variant(),
				 Variant(NodePath("A")), Variant(2.5), Variant(true) }) {
		// Far and near have the same type, so the second takes the shorter way. Each value after
		// them changes the type and has to leave it again. Null is taken as a value like the
		// others.
		machine->call("set_value", "a", held);
		set->call("read_variables", machine);
		CHECK_EQ(set->get("value"), held);
	}
	// Without the variable this setting keeps what it read last, which was true. That differs from
	// speed in the test above, which goes back to its typed-in value.
	set->set("value_variable", "gone");
	set->call("read_variables", machine);
	CHECK_EQ(set->get("value"), Variant(true));
	CHECK_EQ(warnings.take(), "");
}

TEST("Reading settings from variables needs no memory, and follows what scripts change in place") {
	const Ref<Resource> wait = test::resource("TWWaitAction", { { "seconds_variable", "pause" } });
	Node *machine = running(Array(), Array::make(test::variable("pause", 2.5)));
	// Made once outside the lambda, so that building the name doesn't count as memory used by the
	// reading.
	const StringName read_variables = "read_variables";
	const auto read = [&] { wait->call(read_variables, machine); };
	// The first reading isn't measured. Only the ones that follow have to do without allocations.
	read();
	CHECK_EQ(test::allocations_in(read), 0);

	// A Dictionary is a reference, so the changes below reach the action's own dictionary without
	// any setter being called. Whatever the action remembers about its names has to notice that.
	Dictionary named = wait->get("from_variables");
	named.clear();
	named["random_extra"] = "pause";
	read();
	CHECK_EQ(wait->get("random_extra"), Variant(2.5));

	// From the second reading on a value of the setting's own type takes a shorter way. Others are still made to fit.
	const Variant held_and_read[][2] = { { 4.0, 4.0 }, { true, 1.0 }, { 0.5, 0.5 } };
	// The order matters: true comes between two floats. It has to leave the shorter way and become
	// 1.0, and the 0.5 after it must still be read correctly.
	for (const auto &[held, wanted] : held_and_read) {
		machine->call("set_value", "pause", held);
		read();
		CHECK_EQ(wait->get("random_extra"), wanted);
	}
	// Again changed in place. The setting returns to its typed-in 0.0, not to the 0.5 that it read
	// last.
	named["random_extra"] = "no such variable";
	read();
	CHECK_EQ(wait->get("random_extra"), Variant(0.0));
}

TEST("A running action follows a first variable that a script names in place") {
	// The dictionary comes either from the action or from the script that hands one over. In both
	// cases the action has to keep that very dictionary, because the name is written into it
	// later.
	for (const bool brings_its_own : { false, true }) {
		const Ref<Resource> set = test::resource(
				"TWSetVariableAction", { { "variable_name", "to" }, { "value", 1.0 }, { "run_mode", 1 } });
		Node *machine = running(Array::make(set), Array::make(test::variable("to", 0.0), test::variable("from", 7.0)));
		Dictionary named = TypedDictionary<StringName, StringName>();
		if (brings_its_own) {
			set->set("from_variables", named);
		} else {
			named = set->get("from_variables");
		}
		// By now the action has run with no variable named at all. It may not settle for good on
		// having nothing to read.
		test::play(2);
		CHECK_EQ(test::value_in(machine, "to"), Variant(1.0));
		// No setter runs and no signal tells of it. The running action has to find the name by
		// itself in the step that follows and read 7 from it.
		named["value"] = "from";
		test::play();
		CHECK_EQ(test::value_in(machine, "to"), Variant(7.0));
	}
}

TEST("A script may free the machine while its settings are read") {
	Node *machine = nullptr;
	int entered = 0;
	const test::Script::Hooks hooks = { { "free_it",
												[&](const Array &) {
													// The pointer is cleared as part of freeing the
													// machine, so the null check after the event proves
													// that the script really did it.
													memdelete(std::exchange(machine, nullptr));
													return Variant();
												} },
		{ "note_entry", [&](const Array &) { return Variant(++entered); } } };
	// Frees the machine in the hook that belongs to the reading as a whole.
	const test::Script hook("res://test/by_hook.gd", R"(
		extends TWMachineAction
		@export var first := 0
		func _read_variables(_m):
			free_it.call()
		func _enter(_m, _index):
			note_entry.call()
	)",
			hooks);
	// Frees the machine from a setter, in the middle of the reading: second is still to be filled
	// when the machine is already gone.
	const test::Script setter("res://test/by_setter.gd", R"(
		extends TWMachineAction
		@export var first := 0:
			set(_value):
				free_it.call()
		@export var second := 0
		func _enter(_m, _index):
			note_entry.call()
	)",
			hooks);
	for (const char *path : { "res://test/by_hook.gd", "res://test/by_setter.gd" }) {
		const Ref<Resource> action = scripted(path, { { "first_variable", "it" }, { "second_variable", "it" } });
		const Ref<Resource> second = test::state("Second", {}, { { "actions", Array::make(action) } });
		// The action sits in the second state, so its settings are read when the event arrives,
		// not when the machine enters the tree. The machine is then freed inside its own
		// send_event call.
		machine = test::in_tree(
				test::machine(test::design(Array::make(test::state("First", { { "go", "Second" } }), second),
						{ { "variables", Array::make(test::variable("it", 1)) } })));
		machine->call("send_event", "go");
		CHECK(!machine);
	}
	// Counted over both scripts. Once the machine is gone, the action whose settings were being
	// read may not be entered any more.
	CHECK_EQ(entered, 0);
}

TEST("Machines that share a design read their own variables") {
	// All three machines share this one action, so its seconds are overwritten by each of them in
	// turn. A machine that relied on what it finds there later would wait for another's time.
	const Ref<Resource> wait = test::resource("TWWaitAction", { { "seconds_variable", "pause" } });
	const Ref<Resource> over = test::state("Over");
	const Ref<Resource> waiting =
			test::state("Waiting", { { "FINISHED", "Over" } }, { { "actions", Array::make(wait) } });
	const Ref<Resource> design = test::design(Array::make(waiting, over));
	Node *machines[3];
	for (int i = 0; i < 3; i++) {
		machines[i] = test::machine(design);
		Dictionary values;
		// The machines wait 0.3, 0.2 and 0.1 seconds, so the last one is done first.
		values["pause"] = 0.1 * (3 - i);
		// The design gets a new list of variables before each machine enters the tree, though the
		// earlier machines are already running with it. Their own values must not be disturbed.
		design->set("variables", Array::make(test::variable("pause", 0.0)));
		machines[i]->set("handed_values", values);
		test::in_tree(machines[i]);
	}
	// At 60 steps a second, 8 steps are about 0.13 seconds, 14 are 0.23 and 20 are 0.33. Each
	// stretch thus lets exactly one more machine finish.
	test::play(8);
	CHECK_EQ(test::state_of(machines[0]) + test::state_of(machines[1]) + test::state_of(machines[2]),
			"WaitingWaitingOver");
	test::play(6);
	CHECK_EQ(test::state_of(machines[0]) + test::state_of(machines[1]), "WaitingOver");
	test::play(6);
	CHECK_EQ(test::state_of(machines[0]), "Over");
}

TEST("Scripts run a kind by extending it, or by standing where its front script stands") {
	// The second isn't based on the kind's class: it only has the same settings.
	const test::Script slower("res://test/slower.gd", R"(
		extends TWWaitAction
		func _enter(m, index):
			seconds *= 3
			enter_default(m, index)
	)");
	// Stands at the path of the kind's front script and has only seconds, not the kind's other
	// settings. The kind's work has to run without them.
	const test::Script front("res://addons/tarnwick/actions/flow/action_wait.gd", R"(
		extends TWMachineAction
		@export var seconds := 0.3
	)");
	// The 0.1 is tripled by the script's _enter before it hands on to enter_default. Both ways
	// therefore wait 0.3 seconds, and the same checks fit both.
	const Ref<Resource> extended = test::resource("TWWaitAction", { { "seconds", 0.1 } });
	extended->set_script(ResourceLoader::get_singleton()->load("res://test/slower.gd"));
	for (const Ref<Resource> &wait : { extended, scripted("res://addons/tarnwick/actions/flow/action_wait.gd") }) {
		const Ref<Resource> waiting =
				test::state("Waiting", { { "FINISHED", "Over" } }, { { "actions", Array::make(wait) } });
		Node *machine = test::in_tree(test::machine(test::design(Array::make(waiting, test::state("Over")))));
		// At 60 steps a second this is 0.25 seconds, just short of the 0.3. The 5 steps after it
		// go past the end. A script whose tripling was ignored would already be over here.
		test::play(15);
		CHECK_EQ(test::state_of(machine), "Waiting");
		test::play(5);
		CHECK_EQ(test::state_of(machine), "Over");
	}
}

TEST("A script that stands for a kind lends it the settings of the kind above, too") {
	const test::Script front("res://addons/tarnwick/actions/flow/action_assert.gd", R"(
		extends TWMachineAction
		@export var condition: Resource
		@export var when_false := 2
		@export var message := "Out of luck"
	)");
	test::Reports reports;
	// A chance of 1 or 0 leaves nothing to luck, so the condition's answer is known beforehand.
	for (const double chance : { 1.0, 0.0 }) {
		const Ref<Resource> luck = test::resource("TWChanceCondition", { { "chance", chance } });
		running(Array::make(scripted("res://addons/tarnwick/actions/flow/action_assert.gd", { { "condition", luck } })),
				Array(), chance ? "Lucky" : "Unlucky");
		// The report puts the script's own message together with the machine's name and with Only,
		// the state that running makes.
		CHECK_EQ(reports.take(), chance ? "" : "Assert failed on Unlucky, in Only: Out of luck.");
	}
}

TEST("A script that stands for a kind has its own words for what is wrong, and its own nothing") {
	test::Reports reports;
	PackedStringArray told;
	const test::Script::Hooks hooks = { { "tell", [&](const Array &words) {
											 told.push_back(words[0]);
											 return Variant();
										 } } };
	// Answers for the warning alone and has none of the kind's settings, so there is no event to
	// send and the warning is due.
	const test::Script send("res://addons/tarnwick/actions/flow/action_send_event.gd", R"(
		extends TWMachineAction
		func _warn_send(m, index, which, _node):
			tell.call("%s %d %d" % [m.name, index, which])
	)",
			hooks);
	// This one has no words, so the kind's are told.
	const test::Script set("res://addons/tarnwick/actions/flow/action_set_variable.gd", R"(
		extends TWMachineAction
		@export var variable_name := &""
		@export var value: Variant
	)");
	const char *front = "res://addons/tarnwick/actions/flow/action_set_variable.gd";
	// Three actions in one list: the first changes it, the second has no variable picked, and the
	// third has no event. Each uses a script at a front script's path.
	Node *machine = running(Array::make(scripted(front, { { "variable_name", "it" } }), scripted(front),
									scripted("res://addons/tarnwick/actions/flow/action_send_event.gd")),
			Array::make(test::variable("it", 7)));
	// The script declares value without giving it anything, so it holds null, and that is what the
	// 7 is replaced with. The class's own starting value of 1.0 may not slip in.
	CHECK_EQ(machine->call("get_value", "it"), Variant());
	// The machine's name, then the action's place in the list, counted from 0, then the number of
	// the warning.
	CHECK_EQ(told, PackedStringArray({ "Machine 2 0" }));
	CHECK(reports.take().begins_with("Set Variable on Machine has no variable picked to change"));

	const test::Script louder("res://test/louder.gd", R"(
		extends TWSendEventAction
		@warning_ignore("native_method_override")
		func _warn_send(_m, _index, _which, _node):
			tell.call("extended")
	)",
			hooks);
	// This one extends the class instead of standing at the front script's path. It has no event
	// name, so running it calls for the warning.
	const Ref<Resource> extended = test::resource("TWSendEventAction");
	extended->set_script(ResourceLoader::get_singleton()->load("res://test/louder.gd"));
	running(Array::make(extended), Array());
	// Looks for the word among all that was told, because the entry of the machine above is still
	// in the list.
	CHECK(told.has("extended"));
}

TEST("Scripts run a kind's work by its name, with the settings of the moment") {
	// The script isn't based on the kind. It passes itself to native_action, which takes
	// variable_name, operation and value from it. Operation 1 is Add, so 5 becomes 7.
	const test::Script counting("res://test/action_counting.gd", R"(
		extends TWMachineAction
		@export var variable_name := &"it"
		@export var operation := 1
		@export var value := 2
		func _enter(m, index):
			TWMachineBase.native_action("set_variable", 0, self, m, index)
	)");
	Node *machine =
			running(Array::make(scripted("res://test/action_counting.gd")), Array::make(test::variable("it", 5)));
	CHECK_EQ(machine->call("get_value", "it"), Variant(7));

	Node *ears[2];
	PackedStringArray heard;
	// The loop goes by reference to fill the array, and comparing addresses tells which of the two
	// is being made.
	for (Node *&ear : ears) {
		ear = running(Array(), Array(), &ear == ears ? "First" : "Second");
		// The pointer is captured by value. A reference would be to the loop's variable, and each
		// callable needs its own ear after the loop has moved on.
		ear->connect("event_sent", test::callable([&heard, ear](const Array &) {
			heard.push_back(ear->get_name());
			return Variant();
		}));
	}
	const Ref<Resource> send = test::resource(
			"TWSendEventAction", { { "event_name", "Word" }, { "reach", 3 }, { "to_node_path_variable", "who" } });
	// Entering the state sends the event at once, to First, since that is what who holds at this
	// moment.
	Node *sender = running(Array::make(send), Array::make(test::variable("who", ears[0])), "Sender");
	// The action read First when it was entered. The later sending has to read the variable again,
	// or First would hear the word twice.
	sender->call("set_value", "who", ears[1]);
	send->call("_send_later", sender, 0);
	CHECK_EQ(heard, PackedStringArray({ "First", "Second" }));
}

TEST("What happens later reads the settings of its own machine, and its own memory") {
	// The variable which says which of the signal's arguments gets stored in heard: 1 for the
	// first and 2 for the second.
	const Ref<Resource> listen = test::resource("TWEventOnSignalAction",
			{ { "node_path", NodePath("/root/Bell") }, { "signal_name", "rang" }, { "store_argument_in", "heard" },
					{ "event_name", "go" }, { "argument_variable", "which" } });
	// The event leads from the state back into itself, so every signal makes the machine leave and
	// enter it once.
	const Ref<Resource> listening =
			test::state("Listening", { { "go", "Listening" } }, { { "actions", Array::make(listen) } });
	const Ref<Resource> design = test::design(Array::make(listening),
			{ { "variables", Array::make(test::variable("which", 1), test::variable("heard", 0)) } });
	Node *bell = test::in_tree(test::node("Node", "Bell"));
	bell->add_user_signal("rang");
	Node *machines[2];
	for (int i = 0; i < 2; i++) {
		machines[i] = test::machine(design);
		Dictionary values;
		// The first machine stores the first argument and the second machine the second, though
		// both run the same action resource.
		values["which"] = i + 1;
		machines[i]->set("starting_values", values);
		test::in_tree(machines[i]);
	}
	// The state is left and entered again each time: the old connection has to go.
	for (int round = 1; round <= 3; round++) {
		// The two arguments differ, so each machine's result shows whose settings were used. In
		// round 2, the machines have to hold 2 and 20.
		bell->emit_signal("rang", round, round * 10);
		CHECK_EQ(machines[0]->call("get_value", "heard"), Variant(round));
		CHECK_EQ(machines[1]->call("get_value", "heard"), Variant(round * 10));
		// One connection for each machine. If leaving the state left the old one behind, the
		// number would grow with every round.
		CHECK_EQ(bell->get_signal_connection_list("rang").size(), 2);
	}
	memdelete(machines[0]);
	for (const int which : { 1, 2, 1 }) {
		// The variable changes after the state was entered. Had it been read on entering, the
		// result would lag one signal behind. The signal carries 1 and 2, so heard has to equal
		// which.
		machines[1]->call("set_value", "which", which);
		bell->emit_signal("rang", 1, 2);
		CHECK_EQ(machines[1]->call("get_value", "heard"), Variant(which));
	}
}

TEST("What happens later for a node that stood for a kind ends with the node") {
	// A plain node that only has variables with the names the kind looks for. It isn't an action,
	// and no design holds it.
	const test::Script ear("res://test/ear.gd", R"(
		extends Node
		var node_path := NodePath("/root/Bell")
		var signal_name := "rang"
		var event_name := "go"
		var store_argument_in := "heard"
	)");
	Node *bell = test::in_tree(test::node("Node", "Bell"));
	bell->add_user_signal("rang");
	Node *action = test::node("Node", "Ear");
	action->set_script(ResourceLoader::get_singleton()->load("res://test/ear.gd"));
	Node *machine = test::doing("TWWaitAction", {}, { { "heard", 0 } });
	// Starts listening on the machine's behalf, with the node's variables as the settings. The
	// machine itself is busy with an action of another kind.
	ClassDBSingleton::get_singleton()->class_call_static(
			"TWMachineBase", "native_action", "event_on_signal", 0, action, machine, 0);
	bell->emit_signal("rang", 1);
	memdelete(action);
	// Both the bell and the machine are still there, but the node that held the settings is not.
	// Heard has to stay at 1.
	bell->emit_signal("rang", 2);
	CHECK_EQ(test::value_in(machine, "heard"), Variant(1));
}

TEST("The graph shows where a value comes from, and what is still to be picked") {
	// The settings are given before the caption, which is an ordinary script variable. Mode is
	// special: when it isn't 0 the summary gets a word at its end, so there is no value in the
	// line to replace and the variable is named in brackets behind it.
	const struct {
		const char *caption;
		test::Properties settings;
		const char *shown;
	} cases[] = {
		{ "Move at {speed} px/s", {}, "Move at 300 px/s" },
		{ "Move at {speed} px/s", { { "speed_variable", "run_speed" } }, "Move at [run_speed] px/s" },
		{ "Go to {to}", { { "to_variable", "goal" } }, "Go to [goal]" },
		{ "Loop: {looping}", { { "looping_variable", "keep_going" } }, "Loop: [keep_going]" },
		{ "{steps} steps at {speed}", { { "steps_variable", "a" }, { "speed_variable", "$1" } }, "[a] steps at [$1]" },
		{ "Carry {rider_path}", { { "rider_path_variable", "enemy" } }, "Carry [enemy]" },
		{ "Paint it {tint}", { { "tint_variable", "hue" } }, "Paint it [hue]" },
		// No number put there shows in the line, but where the line changes does.
		{ "Go on for {clock}", { { "speed_variable", "pause" } }, "Go on for [pause]" },
		{ "Fill {area}", { { "area_variable", "room" } }, "Fill [room]" },
		{ "Fade out", { { "mode_variable", "how" } }, "Fade out (Mode: [how])" },
		// It isn't in the line, so nothing is said of it.
		{ "Go home", { { "speed_variable", "run_speed" } }, "Go home" },
		{ "Play {animation} on Sprite", { { "animation", "" } }, "Play (pick one) on Sprite" },
		{ "Send {done_event} when done", {}, "Send  when done" },
		{ "Play {animation} at {speed}", { { "animation", "" }, { "speed_variable", "pace" } },
				"Play (pick one) at [pace]" },
	};
	// An empty animation becomes a request to pick one, but an empty done_event leaves its gap as
	// it is, because the script lists it in _optional_names.
	for (const auto &[caption, settings, shown] : cases) {
		const Ref<Resource> travel = traveller(settings);
		travel->set("caption", caption);
		// Finding a value's place means putting other values into the settings and comparing the
		// lines. The plain summary is taken before and after to show that all of them were put
		// back.
		const Variant before = travel->call("summary");
		CHECK_EQ(travel->call("shown_summary"), Variant(shown));
		CHECK_EQ(travel->call("summary"), before);
	}

	const Ref<Resource> wait =
			test::resource("TWWaitAction", { { "random_extra", 0.5 }, { "seconds_variable", "pause" } });
	// The value also went into a sum.
	CHECK_EQ(wait->call("shown_summary"), Variant("Wait [pause] s"));
	// Operation 1 adds, and adding -3 is worded as taking away 3. The missing variable name at the
	// start of the line gets the request to pick one.
	const Ref<Resource> set = test::resource("TWSetVariableAction", { { "operation", 1 }, { "value", -3 } });
	CHECK_EQ(set->call("shown_summary"), Variant("(pick one) -= 3"));
	const Ref<Resource> timeout =
			test::resource("TWTimeoutCondition", { { "seconds_variable", "pause" }, { "invert", true } });
	CHECK_EQ(timeout->call("shown_summary"), Variant("Not: After [pause] s"));
}

TEST("The steps that find a value's place in a caption") {
	// The answer is a start, a length and the new text. Both lines begin with "Wait " and end with
	// " s", which leaves 2.5: 3 characters from position 5 on.
	CHECK_EQ(ask("_part_that_changed", "Wait 2.5 s", "Wait 99001 s", "[t]"), Variant(Array::make(5, 3, "[t]")));
	CHECK_EQ(ask("_part_that_changed", "Wait", "Wait", "[t]"), Variant(Array()));
	// Nothing in the old line is replaced, so the length is 0 and the text goes in at position 2.
	// The words around the marker come along, and the marker itself becomes [t].
	CHECK_EQ(ask("_part_that_changed", "Go", "Go over 99001 s", "[t]"), Variant(Array::make(2, 0, " over [t] s")));
	// Both parts of the vector carry a marker, yet the variable is named once, in place of the
	// whole vector with its brackets.
	CHECK_EQ(
			ask("_swap_the_part_that_changed", "To (1, 2) now", "To (99001, 99002) now", "[t]"), Variant("To [t] now"));
	// A switch has no number to look for, so a changed yes or no is searched for instead: 3
	// characters from position 5 on. The line below is turned down because now became then as
	// well.
	CHECK_EQ(ask("_yes_or_no_that_changed", "Loop yes now", "Loop no now", "[b]"), Variant(Array::make(5, 3, "[b]")));
	CHECK_EQ(ask("_yes_or_no_that_changed", "Loop yes now", "Loop no then", "[b]"), Variant(Array()));
	// Mad has no number of its own and goes on from Wild's 5. Counting places in the list instead
	// would give 2.
	CHECK_EQ(ask("_choices_of", traveller(), "mode"), Variant(PackedInt64Array({ 0, 5, 6 })));
	// The last two digits are the second argument and then the first, 7 and 1. Markers for
	// different settings or parts can so be told apart in one line.
	CHECK_EQ(ask("_marker_for", 1, 7), Variant(99071));
	// The marker is found with its decimals, but 199011 merely contains the same digits. It is
	// another number and has to stay.
	CHECK_EQ(ask("_marker_named", "at 99011.0 of 199011", 1, "[n]"), Variant("at [n] of 199011"));
	// An empty name leaves two spaces in a row, a space at either end or before a comma, or a last
	// word such as on with nothing after it.
	for (const char *line : { "Play  on it", " = 3", "Send ", "Light of , now", "Put it on", "Put it\ton" }) {
		CHECK(ask("has_a_hole", line));
	}
	CHECK(!ask("has_a_hole", "Put it down"));
	// A word such as in counts only at the end of the line. Here something follows it.
	CHECK(!ask("has_a_hole", "Put it in the bin"));

	// Of no object there is nothing to tell.
	CHECK(!ask("_has_setting", Variant(), "speed"));
	CHECK_EQ(ask("_choices_of", Variant(), "mode"), Variant(PackedInt64Array()));
	CHECK_EQ(ask("_line_marked", Variant(), "speed", 0), Variant(Array()));
	CHECK(Dictionary(ask("variables_behind", Variant())).is_empty());
}

TEST("The inspector shows what means something now") {
	const Ref<Resource> wait = test::resource("TWWaitAction");
	// Compared whole: the run mode of a wait is still stored, though it isn't offered.
	CHECK_EQ(property(wait.ptr(), "run_mode")["usage"], Variant(PROPERTY_USAGE_STORAGE));
	CHECK(!is_shown(wait, "from_variables"));
	CHECK(!is_shown(wait, "resource_path"));
	CHECK(!is_shown(test::resource("TWTimeoutCondition"), "display_name"));

	const Ref<Resource> set = test::resource("TWSetVariableAction");
	CHECK(is_shown(set, "run_mode"));
	CHECK(is_shown(set, "value"));
	CHECK(!is_shown(set, "per_second"));
	// Setting the operation alone isn't enough for per_second. It needs a value that is added and
	// a run mode that repeats.
	set->set("operation", 1);
	set->set("run_mode", 1);
	CHECK(is_shown(set, "per_second"));
	set->set("operation", 3);
	CHECK(!is_shown(set, "value"));
	// Hiding a setting may not take away its storage, or a value would be lost from a saved design
	// just because another operation is chosen at the moment.
	CHECK(int64_t(property(set.ptr(), "value")["usage"]) & PROPERTY_USAGE_STORAGE);

	const Ref<Resource> velocity = test::resource("TWSetVelocityAction");
	CHECK(is_shown(velocity, "set_z"));
	// Anything above 1 is held to 1. The switch belongs to the class as a whole, so it changes
	// what the inspector offers for an action that was made before.
	ask("set_shown_on_2d", 5);
	CHECK_EQ(ask("get_shown_on_2d"), Variant(1));
	CHECK(!is_shown(velocity, "set_z"));
	Dictionary layers;
	layers["name"] = "layers";
	layers["hint"] = PROPERTY_HINT_LAYERS_3D_PHYSICS;
	// The dictionary is passed by reference and changed in place, so the new hint is read from the
	// same one afterwards.
	wait->call("validate_setting", layers);
	CHECK_EQ(layers["hint"], Variant(PROPERTY_HINT_LAYERS_2D_PHYSICS));
	ask("set_shown_on_2d", 0);
	CHECK(is_shown(velocity, "set_z"));
	// A negative number means that it isn't known whether 2D is shown. This also leaves the shared
	// switch unset for the tests that come after.
	ask("set_shown_on_2d", -3);
	CHECK(!bool(ask("shown_on_2d_known")));
	// A machine is where its target is, whatever the editor shows.
	Node *sprite = test::in_tree(test::node("Node2D", "Sprite"));
	CHECK(ask("shown_on_2d", test::in_tree(test::node("TWMachine", "Machine", { { "autostart", false } }), sprite)));

	// A usage of 6 is Godot's storage and editor flags together, and 2 is storage alone. The
	// record is thus hidden and still saved.
	Dictionary record;
	record["name"] = "from_variables";
	record["usage"] = 6;
	wait->call("validate_setting", record);
	CHECK_EQ(record["usage"], Variant(2));
}

TEST("A choice is one list: constants, labels and the type that scripts see") {
	const Dictionary operation = property(test::resource("TWSetVariableAction").ptr(), "operation");
	CHECK_EQ(operation["hint"], Variant(PROPERTY_HINT_ENUM));
	// The numbers are written out because their order isn't the order of the labels' meaning:
	// Subtract is 4 and stands last. A design stores the number, so it has to stay with its label.
	CHECK_EQ(operation["hint_string"], Variant("Set:0,Add:1,Multiply:2,Toggle:3,Subtract:4"));
	CHECK_EQ(operation["class_name"], Variant(StringName("TWSetVariableAction.Operation")));
	CHECK_EQ(ClassDBSingleton::get_singleton()->class_get_integer_constant("TWSetVariableAction", "SUBTRACT"), 4);
	// The second argument leaves out what the class inherits, so the list has to hold exactly the
	// five choices. They are expected by alphabet, not by number.
	CHECK_EQ(ClassDBSingleton::get_singleton()->class_get_integer_constant_list("TWSetVariableAction", true),
			PackedStringArray({ "ADD", "MULTIPLY", "SET", "SUBTRACT", "TOGGLE" }));
}

TEST("In the editor, a setting that takes any type is offered as one") {
	const Ref<Resource> set = test::resource("TWSetVariableAction");
	const Ref<Resource> travel = traveller();
	// Godot marks a property of any type by the type NIL together with this flag. NIL alone would
	// mean a property without a type.
	const auto takes_any = [](const Ref<Resource> &object, const char *name) {
		const Dictionary setting = property(object.ptr(), name);
		return setting["type"] == Variant(Variant::NIL) && (int64_t(setting["usage"]) & PROPERTY_USAGE_NIL_IS_VARIANT);
	};
	// Outside the editor the opposite answers are expected. The test then begins anew with the
	// editor's flag, and the checks below are meant for that second run: value can't both take any
	// type and not take it.
	if (!Engine::get_singleton()->is_editor_hint()) {
		CHECK(!takes_any(set, "value"));
		CHECK(!ask("holds_any_type", travel->get_script(), "anything"));
		test::begin_anew({ "--editor" });
	}
	CHECK(takes_any(set, "value"));
	CHECK(!takes_any(set, "per_second"));
	CHECK(ask("holds_any_type", travel->get_script(), "anything"));
	CHECK(!ask("holds_any_type", travel->get_script(), "speed"));

	// The record has nothing but a name, so the usage must be filled in, not merely extended by a
	// flag.
	Dictionary record;
	record["name"] = "value";
	set->call("validate_setting", record);
	CHECK_EQ(record["usage"], Variant(PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_NIL_IS_VARIANT));
}

TEST("Suited to 2D, settings take the values they have there") {
	// The velocity is replaced and not converted: (1, 2, 3) becomes a zero Vector2, so the type
	// changes with it.
	const Ref<Resource> velocity = test::resource("TWSetVelocityAction", { { "velocity", Vector3(1, 2, 3) } });
	velocity->call("suit_2d");
	CHECK_EQ(velocity->get("velocity"), Variant(Vector2()));
	// The speed and the distance below both come out at 32 times the number set here: 1.5 becomes
	// 48 and 5 becomes 160.
	const Ref<Resource> walk = test::resource("TWMoveCharacterAction", { { "speed", 1.5 } });
	walk->call("suit_2d");
	CHECK_EQ(walk->get("speed"), Variant(48.0));
	const Ref<Resource> near = test::resource("TWDistanceCondition", { { "distance", 5.0 } });
	ask("suit_settings_2d", near);
	CHECK_EQ(near->get("distance"), Variant(160.0));
	// The keys are the class and the setting with a colon between them. The dictionary is
	// read-only, so whoever gets it can't change the values for others.
	const Dictionary values = ask("starts_in_2d");
	CHECK_EQ(values["TWSetVelocityAction:velocity"], Variant(Vector2()));
	CHECK(values.is_read_only());
}

TEST("Help is found for a class, its settings and those it has from above") {
	CHECK_EQ(ask("doc_of", "TWTimeoutCondition", ""), Variant("True once the state has been running for this long."));
	CHECK_EQ(ask("doc_of", "TWWaitAction", "seconds"), Variant("How long to wait before finishing, in seconds."));
	// This setting is declared by a class above TWWaitAction, so the search has to go on upwards
	// when the class itself has no text for it.
	CHECK_EQ(ask("doc_of", "TWWaitAction", "wait_for_previous"),
			Variant("Only run once the action above this one in the list has finished."));
	// An unknown setting or an empty class name gives an empty text, which is also how the loop
	// below recognises help that is missing.
	CHECK_EQ(ask("doc_of", "TWWaitAction", "nonsense"), Variant(""));
	CHECK_EQ(ask("doc_of", "", "seconds"), Variant(""));

	// Every class and every setting that a game maker meets has its text.
	ClassDBSingleton *classes = ClassDBSingleton::get_singleton();
	for (const String &name : classes->get_class_list()) {
		// The first part takes in the bases and the machine itself, the other two every action and
		// condition built on them.
		const bool is_ours = name.begins_with("TWMachine") || classes->is_parent_class(name, "TWMachineAction") ||
				classes->is_parent_class(name, "TWMachineCondition");
		if (!is_ours || name == "TWMachineBase" || name == "TWMachineCore") {
			continue;
		}
		if (String(ask("doc_of", name, "")).is_empty()) {
			test::fail(__FILE__, __LINE__, vformat("%s has no help", name));
		}
		// Leaves out inherited settings, since each is checked with the class that declares it.
		const Array properties = classes->class_get_property_list(name, true);
		for (int64_t i = 0; i < properties.size(); i++) {
			const Dictionary setting = properties[i];
			// Settings that are stored but not shown need no text, and neither do the headings in
			// the list, which lack the editor flag.
			if ((int64_t(setting["usage"]) & PROPERTY_USAGE_EDITOR) &&
					String(ask("doc_of", name, setting["name"])).is_empty()) {
				test::fail(__FILE__, __LINE__, vformat("%s.%s has no help", name, setting["name"]));
			}
		}
	}
}

TEST("An action tells which variables and events it names") {
	const Ref<Resource> travel = traveller({ { "speed_variable", "pace" }, { "goal_variable", "goal" },
			{ "store_in", "where" }, { "done_event", "there" }, { "events", Array::make("there", "", "late") } });
	const auto told = [&](const char *question) { return joined(travel->call(question)); };
	// The script also has old_variable, which holds ghost. It is stored without being shown in the
	// inspector, so its name isn't told.
	CHECK_EQ(told("variables_read"), "pace goal");
	CHECK_EQ(told("variables_written"), "where");
	// There comes from done_event and from the list of events but is told once, and the empty
	// entry between the two is skipped.
	CHECK_EQ(told("events_sent"), "there late");
	CHECK_EQ(told("variables_used"), "pace goal where");
	// The joined list is remembered from the first time it was asked for, so it still has where in
	// it after the setting has changed.
	travel->set("store_in", "elsewhere");
	CHECK_EQ(told("variables_used"), "pace goal where");

	Node *machine = running(Array(), Array::make(test::variable("pace", 2.5), test::variable("where", Vector2(1, 2))));
	// The machine has no variable goal, so only the other two are told with their values.
	CHECK_EQ(travel->call("live_words", machine), Variant("pace = 2.5, where = (1, 2)"));
}

TEST("A script is asked first, and a hook that can't be called counts as none") {
	const test::Script hooked("res://test/action_hooked.gd", R"(
		extends TWMachineAction
		func _uses_run_mode():
			return false
		func _update(_m, _index, _delta):
			pass
	)");
	const test::Script asked("res://test/condition_is_hungry.gd", R"(
		extends TWMachineCondition
		func _check(_m, _index):
			return true
	)");
	const Ref<Resource> plain = test::resource("TWMachineAction");
	const Ref<Resource> action = scripted("res://test/action_hooked.gd");
	// Both have the run mode 1, so any difference comes from the script. It turns the run mode
	// down, which hides the setting and stops the action from repeating, though its _update counts
	// as present.
	for (const Ref<Resource> &each : { plain, action }) {
		each->set("run_mode", 1);
		const bool has_script = each == action;
		CHECK_EQ(each->call("repeats"), Variant(!has_script));
		CHECK_EQ(each->call("works_after_finishing"), Variant(true));
		CHECK_EQ(is_shown(each, "run_mode"), !has_script);
		CHECK_EQ(each->call("has_update"), Variant(has_script));
		CHECK_EQ(each->call("has_enter"), Variant(false));
		CHECK_EQ(each->call("wants_physics"), Variant(false));
	}
	CHECK_EQ(plain->to_string(), "Action");
	// Without a name of its own a scripted action is called after its file: action_ is dropped
	// from the front, and what is left is put into words.
	CHECK_EQ(action->to_string(), "Hooked");
	CHECK_EQ(test::resource("TWWaitAction")->call("has_enter"), Variant(true));
	CHECK_EQ(test::resource("TWWaitAction")->call("has_update"), Variant(false));

	const Ref<Resource> condition = test::resource("TWMachineCondition");
	CHECK_EQ(condition->to_string(), "Condition");
	// There is no machine at all. A condition without a script has to answer false instead of
	// failing.
	CHECK_EQ(condition->call("evaluate", Variant(), 0), Variant(false));
	condition->set_script(ResourceLoader::get_singleton()->load("res://test/condition_is_hungry.gd"));
	CHECK_EQ(condition->to_string(), "Is Hungry");
	CHECK_EQ(condition->call("evaluate", Variant(), 0), Variant(true));
	condition->set("invert", true);
	CHECK_EQ(condition->call("evaluate", Variant(), 0), Variant(false));
	CHECK_EQ(test::resource("TWTimeoutCondition")->to_string(), "Timeout");
}

TEST("A condition is asked with its variables read, and a script that extends a kind answers for it") {
	// Extends the kind's front script by its path, so the class behind it still knows the settings
	// while the answer comes from this _check.
	const test::Script never("res://test/condition_never.gd", R"(
		extends "res://addons/tarnwick/conditions/condition_chance.gd"
		func _check(_m, _index):
			return false
	)");
	Node *machine = running(Array(), Array::make(test::variable("luck", 1.0)));
	// The last row has the best luck and still expects false: the extending script's answer
	// counts, not the chance.
	const struct {
		const char *script;
		double luck;
		bool answer;
	} cases[] = {
		{ nullptr, 1.0, true },
		{ nullptr, 0.0, false },
		{ "res://addons/tarnwick/conditions/condition_chance.gd", 1.0, true },
		{ "res://test/condition_never.gd", 1.0, false },
	};
	for (const auto &[script, luck, answer] : cases) {
		// The typed-in chance is the opposite of what the variable holds, so a condition that
		// didn't read its variable would give the wrong answer.
		const Ref<Resource> condition = test::resource("TWChanceCondition", { { "chance", 1.0 - luck } });
		if (script) {
			condition->set_script(ResourceLoader::get_singleton()->load(script));
		}
		condition->set("chance_variable", "luck");
		machine->call("set_value", "luck", luck);
		for (const bool invert : { false, true }) {
			condition->set("invert", invert);
			// Evaluating writes the variable's value into chance. The opposite is put back before
			// each question, so that the second one, through the machine, has to read it again.
			condition->set("chance", 1.0 - luck);
			CHECK_EQ(condition->call("evaluate", machine, 0), Variant(answer != invert));
			condition->set("chance", 1.0 - luck);
			CHECK_EQ(machine->call("ask", condition, 0), Variant(answer != invert));
		}
	}
}

TEST("A condition that names signals is left alone until one of them comes") {
	int asked = 0;
	// Each entry of _rest_signals is a pair of an object and the name of its signal. This
	// condition waits for its own changed signal.
	const test::Script patient("res://test/condition_patient.gd", R"(
		extends TWMachineCondition
		func _check(_m, _index):
			count.call()
			return false
		func _rest_signals(_m, _index):
			return [[self, "changed"]]
	)",
			{ { "count", [&](const Array &) { return Variant(++asked); } } });
	const Ref<Resource> condition = test::resource("TWMachineCondition", { { "can_rest", true } });
	condition->set_script(ResourceLoader::get_singleton()->load("res://test/condition_patient.gd"));
	// With a run mode of 1 the condition would be asked again in every step if it didn't rest.
	running(Array::make(test::resource("TWCheckAction", { { "condition", condition }, { "run_mode", 1 } })), Array());
	test::play(10);
	// Taken after some steps, because the number of questions before the condition comes to rest
	// doesn't matter here.
	const int asked_before = asked;
	test::play(10);
	CHECK_EQ(asked, asked_before);
	condition->emit_signal("changed");
	test::play(10);
	// Exactly one more: the signal wakes the condition for a single question, and after the answer
	// it rests again.
	CHECK_EQ(asked, asked_before + 1);
}

TEST("Values read as numbers and words, whatever they are") {
	// An opacity of 0.5 is 127.5 of 255, which is rounded up to 128 and written as 80. In paths,
	// the words count one step fewer than there are pairs of dots: three give the parent's parent,
	// and five give the node 4 up.
	const struct {
		const char *function;
		Variant value;
		Variant wanted;
	} cases[] = {
		{ "as_number", "3.5", 3.5 },
		{ "as_number", Vector2(3, 4), 5.0 },
		{ "as_number", Variant(), 0.0 },
		{ "number", 2.0, "2" },
		{ "number", 0.005, "0.005" },
		{ "number", 0.000001, "0" },
		{ "said", Vector2(1.5, 2), "(1.5, 2)" },
		{ "said", Color(1, 0, 0, 0.5), "#ff0000 at 50% opacity" },
		{ "text_of", Color(1, 0, 0, 0.5), "#ff000080" },
		{ "text_of", Variant(), "" },
		{ "kind_in_words", 1, "an int" },
		{ "kind_in_words", Rect2(), "a Rect2" },
		{ "name_in_line", NodePath(), "Self" },
		{ "name_in_line", NodePath("Enemies/Boss"), "Boss" },
		{ "name_in_line", NodePath("../../.."), "Parent's parent" },
		{ "name_in_line", NodePath("../../../../.."), "the node 4 up" },
		{ "property_in_line", "modulate:a", "Modulate A" },
	};
	for (const auto &[function, value, wanted] : cases) {
		CHECK_EQ(ask(function, value), wanted);
	}
	// An int and a float may be the same value. The margin is narrow: 0.0000005 is let through at
	// 1, but 0.00001 at 3 is not, which Godot's own is_equal_approx would accept.
	CHECK(ask("same_value", 1, 1.0));
	CHECK(ask("same_value", 1.0, 1.0000005));
	CHECK(!ask("same_value", 3.0, 3.00001));
	CHECK(ask("same_value", "a", StringName("a")));
	CHECK(!ask("same_value", Variant(), 0));
}

TEST("A text's holes are filled with variables, in the form they ask for") {
	// Gold is too large for a 64-bit integer, and coins is one more than 2 to the power of 53,
	// which a double can't hold. Floats therefore can't be written by way of integers, nor
	// integers by way of floats.
	Node *machine = running(Array(),
			Array::make(test::variable("score", 42), test::variable("time", 75.9), test::variable("hp", 0.456),
					test::variable("pos", Vector2(1.5, -3)), test::variable("list", Array::make(1, 2)),
					test::variable("gold", -1.2e22), test::variable("coins", int64_t(9007199254740993))));
	// The 75.9 seconds are cut to 1:15 as a clock but rounded up to 1:16 as time left. A form
	// given for a vector or a list goes to each part of it. Whatever isn't a known name, or isn't
	// closed, stays in the text as it was.
	const struct {
		const char *line;
		const char *filled;
	} cases[] = {
		{ "Score: {score}", "Score: 42" },
		{ "{score:000} {time:mm:ss} {time:mm:ss left} {time:h:mm:ss}", "042 1:15 1:16 0:01:15" },
		{ "{hp:%} {hp:0.00} {pos:0.0} {pos} {list:0.0}", "46% 0.46 (1.5, -3.0) (1.5, -3) 1.0, 2.0" },
		{ "{gold:0} {coins:0} {hp:0}", "-12000000000000000000000 9007199254740993 0" },
		{ "{a{score}b} {open", "{a42b} {open" },
		{ "{gone:0.0} {} {target}", "{gone:0.0} {} Machine" },
	};
	for (const auto &[line, filled] : cases) {
		CHECK_EQ(ask("fill_in", line, machine, machine), Variant(filled));
	}
	// A name that occurs with and without a form is told once. An empty pair of braces and target
	// name no variable.
	CHECK_EQ(joined(ask("names_in", "{a} {a:0} {} {target} {b}")), "a b");

	// The same list twice is no circle.
	const Array twice = Array::make(1);
	// The inner list stands here twice and is written out both times. Only when the ring is met
	// again inside itself, by way of the table, does the text break off with dots.
	Array ring = Array::make(twice, twice);
	Dictionary table;
	table["back"] = ring;
	ring.push_back(table);
	CHECK_EQ(ask("shown_as", ring, "00"), Variant("01, 01, back: ..."));
	// The ring and the table hold each other, and reference counting alone would never free them.
	// Emptying the ring breaks the circle.
	ring.clear();
}

TEST("A missing variable is told once, and whole numbers stay whole") {
	test::Reports warnings;
	Node *machine = running(Array(), Array::make(test::variable("whole", 1), test::variable("empty", Variant())));
	// An empty name means that no variable was picked, so the typed-in 7 is used and nothing is
	// told.
	CHECK_EQ(ask("value_of", machine, 7, ""), Variant(7));
	// This variable exists but holds null. Its value counts, as 0.0, and the 7 isn't used.
	CHECK_EQ(ask("number_of", machine, 7, "empty"), Variant(0.0));
	CHECK_EQ(warnings.take(), "");
	CHECK_EQ(ask("value_of", machine, 7, "hp"), Variant(7));
	CHECK(warnings.take().begins_with("Machine reads the variable hp, which it does not have"));
	// Another function asks for the same missing variable, and still it isn't told a second time.
	CHECK_EQ(ask("number_of", machine, 7, "hp"), Variant(7.0));
	CHECK_EQ(warnings.take(), "");

	// A difference this small passes for a slip of floating point, so the number is made whole
	// without a word.
	CHECK_EQ(ask("keep_whole", machine, "whole", 3.000001), Variant(3));
	CHECK_EQ(warnings.take(), "");
	// Halves are rounded away from zero, so -2.5 becomes -3. Something is really lost here, and
	// that is told.
	CHECK_EQ(ask("keep_whole", machine, "whole", -2.5), Variant(-3));
	CHECK(warnings.take().begins_with("whole on Machine is an int, so -2.5 was rounded to -3."));
	// The variable holds null and not an int, so there is no whole number to keep to and 2.5
	// stays.
	CHECK_EQ(ask("keep_whole", machine, "empty", 2.5), Variant(2.5));
}

TEST("An item is known by its script, and anything else is told once") {
	// The sword's script doesn't say item itself, only the script it extends does. Its object is a
	// plain Resource, so the class can't tell either.
	const test::Script sword("res://test/sword.gd", R"(extends "res://addons/tarnwick/runtime/item.gd")");
	const Ref<Resource> item = test::resource("Resource");
	item->set_script(ResourceLoader::get_singleton()->load("res://test/sword.gd"));
	test::Reports warnings;
	Node *machine = running(Array(),
			Array::make(test::variable("held", item), test::variable("empty", Variant()), test::variable("gold", 3)));
	CHECK_EQ(ask("item_in", machine, "held"), Variant(item));
	// A variable that holds nothing gives no item, and that is no mistake to report.
	CHECK(!ask("item_in", machine, "empty").booleanize());
	CHECK_EQ(warnings.take(), "");
	// The same question twice: both times there is no item, but only the first time is the wrong
	// type told.
	for (const bool is_first : { true, false }) {
		CHECK(!ask("item_in", machine, "gold").booleanize());
		CHECK_EQ(warnings.take().begins_with("gold on Machine holds an int, not an item"), is_first);
	}
}
