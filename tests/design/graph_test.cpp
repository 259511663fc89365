// A design's own records: the graph of states and what it answers, variables, events and notes.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

using namespace godot;

namespace {

// An empty or missing state reads as a dash, so a gap in a list stays visible when names are
// compared as one text.
String name_of(const Variant &p_state) {
	const Ref<Resource> state = p_state;
	return state.is_valid() ? state->to_string() : String("-");
}

// Keeps order, gaps and repeats, so one comparison of text checks all three at once.
String names_of(const Array &p_states) {
	PackedStringArray names;
	for (int64_t i = 0; i < p_states.size(); i++) {
		names.push_back(name_of(p_states[i]));
	}
	return String(" ").join(names);
}

// Without p_start no start is chosen, and the group has to pick one itself.
Ref<Resource> group(const char *p_name, const Array &p_states, const Variant &p_start = Variant()) {
	return test::resource("TWMachineParallelState",
			{ { "parallel_name", p_name }, { "states", p_states }, { "start_state", p_start } });
}

// The properties that the inspector shows beyond those that every resource has.
String shown(const Ref<Resource> &p_resource) {
	// The usage is a set of flags, and the inspector shows what has the editor flag. The order of
	// the list is kept, so the expectations below also pin down the order in which properties
	// appear.
	PackedStringArray names;
	const Array properties = p_resource->get_property_list();
	for (int64_t i = 0; i < properties.size(); i++) {
		const Dictionary property = properties[i];
		if (int64_t(property["usage"]) & PROPERTY_USAGE_EDITOR && property["name"] != Variant("script")) {
			names.push_back(property["name"]);
		}
	}
	return String(" ").join(names);
}

} // namespace

TEST("A design written by hand is saved as it was written") {
	// The oil starts at 0, which isn't written; a state and a group are missing.
	const String text = R"([gd_resource type="TWMachineTemplate" format=3]

[sub_resource type="TWMachineEvent" id="bell"]
event_name = &"Bell"
is_global = true
carries = 4
data_name = "where"

[sub_resource type="TWMachineState" id="dark"]
state_name = &"Dark"

[sub_resource type="TWMachineState" id="lit"]
state_name = &"Lit"
is_end_state = true

[sub_resource type="TWMachineParallelState" id="lamp"]
parallel_name = &"Lamp"
states = Array[TWMachineState]([SubResource("lit"), SubResource("dark")])
start_state = SubResource("dark")

[sub_resource type="TWMachineState" id="inner"]
state_name = &"Inner"
parallel_states = Array[TWMachineParallelState]([SubResource("lamp")])

[sub_resource type="TWMachineParallelState" id="room"]
states = Array[TWMachineState]([SubResource("inner")])

[sub_resource type="TWMachineState" id="open"]
state_name = &"Open"
parallel_states = Array[TWMachineParallelState]([null, SubResource("room")])
graph_position = Vector2(120, -40)
graph_color = Color(0, 0, 0, 1)

[sub_resource type="TWMachineNote" id="todo"]
title = ""
text = "Say \"who's there?\"
and wait."
color = Color(1, 0.5, 0, 1)
fits_its_states = true
holds = Array[StringName]([&"Open", &"Shut"])
level = &"Open"

[sub_resource type="TWMachineVariable" id="oil"]
name = &"oil"
never_above = "10"
starts = 2
share = 25.0
whole_number = true

[sub_resource type="TWMachineVariable" id="doors"]
name = &"doors"
items_are = 1
default_value = [NodePath("../Door"), null]

[sub_resource type="TWMachineVariable" id="song"]
name = &"song"
default_value = null
holds_resource = true

[resource]
display_name = "Door"
initial_state = SubResource("open")
states = Array[TWMachineState]([SubResource("open"), null])
variables = Array[TWMachineVariable]([SubResource("oil"), SubResource("doors"), SubResource("song")])
events = Array[TWMachineEvent]([SubResource("bell")])
notes = Array[TWMachineNote]([SubResource("todo")])
carries_over = true
)";
	// Both rows write to this one file, load it and save over it, so what is compared at the end
	// is what the saver wrote.
	const char *path = "user://design.tres";
	// A replacement whose text isn't found changes nothing. When the design above is edited, these
	// search texts must still occur in it, or the second row silently repeats the first.
	const struct {
		String written;
		String saved;
	} cases[] = {
		{ text, text },
		// What a class doesn't know, and what says nothing, is left out.
		{ text.replace("carries_over = true\n", "carries_over = true\nloop_increment_limit = 50\nfrom_the_future = 3\n")
						.replace(
								"state_name = &\"Dark\"\n", "state_name = &\"Dark\"\nactions = []\nrun_facts = null\n"),
				text },
	};
	for (const auto &[written, saved] : cases) {
		// The file object lives just for this statement, so the text is written out and the file
		// closed before it is loaded below.
		FileAccess::open(path, FileAccess::WRITE)->store_string(written);
		// The same path is used for both rows. With the cache, the second could get the design of
		// the first instead of reading the file.
		const Ref<Resource> design = ResourceLoader::get_singleton()->load(path, "", ResourceLoader::CACHE_MODE_IGNORE);
		REQUIRE(design.is_valid());
		// No default_value is written for the oil, and a plain 0 could come back as a float. The
		// mark whole_number is what makes it a whole number again.
		CHECK_EQ(Ref<Resource>(Array(design->get("variables"))[0])->get("default_value").get_type(), Variant::INT);
		REQUIRE(ResourceSaver::get_singleton()->save(design, path) == OK);
		// The whole text must match, with its ids, the order of properties, the empty places in
		// lists and the quotes within the note.
		CHECK_EQ(FileAccess::get_file_as_string(path), saved);
	}
}

TEST("A design answers where a state is, where its regions start and which names lead nowhere") {
	// B exists, Gone is named twice and Lost once, and one transition has an empty target. The
	// missing names should therefore be Gone and Lost, each given once and in the order they are
	// met.
	const Ref<Resource> a1 = test::state("A1", { { "x", "Gone" }, { "y", "" } });
	const Ref<Resource> a2 = test::state("A2", { { "x", "Lost" }, { "y", "Gone" } });
	const Ref<Resource> a = test::state(
			"A", { { "x", "B" } }, { { "sub_states", Array::make(Variant(), a1, a2) }, { "start_sub_state", a2 } });
	const Ref<Resource> left = test::state("Left");
	const Ref<Resource> deep = test::state("Deep");
	const Ref<Resource> right = test::state("Right", {}, { { "sub_states", Array::make(deep) } });
	const Ref<Resource> aside = test::state("Aside");
	// The chosen start A1 is not one of this group's states, so it must be passed over and Left,
	// the first, taken.
	const Ref<Resource> ways = group("Ways", Array::make(left, right), a1);
	// This state has it all at once: sub-states beside groups, a group without states, an empty
	// place, and Deep, which is in Again and also inside Right.
	const Ref<Resource> b = test::state("B", {},
			{ { "sub_states", Array::make(aside) },
					{ "parallel_states",
							Array::make(
									group("None", Array()), Variant(), ways, group("Again", Array::make(deep))) } });
	const Ref<Resource> elsewhere = test::state("Elsewhere");
	// A1 is listed at the top and inside A as well, and the initial state is in no list at all.
	const Ref<Resource> design = test::design(Array::make(a, Variant(), b, a1), { { "initial_state", elsewhere } });

	// The walk goes into a state before moving on to its neighbour, and takes sub-states before
	// groups. A1 and Deep can be reached twice but appear once, and Elsewhere is left out.
	CHECK_EQ(names_of(design->call("all_states")), "A A1 A2 B Aside Left Right Deep");
	CHECK_EQ(String(" ").join(design->call("missing_state_names")), "Gone Lost");

	// With groups, the sub-states are no region; a chosen start must be one of the region's states.
	CHECK_EQ(names_of(a->call("inner_starts")), "A2");
	// The group without states keeps its place as a dash, while the empty entry takes none. So
	// None is region 0, Ways is 1 and Again is 2.
	CHECK_EQ(names_of(b->call("inner_starts")), "- Left Deep");
	CHECK_EQ(names_of(left->call("inner_starts")), "");
	CHECK_EQ(name_of(b->call("first_sub_state")), "Aside");
	// Pasted there, it stands for the one of its name.
	a->set("start_sub_state", test::state("A2"));
	// The start set above is another object that merely shares the name. The answer must be the
	// state that A really holds.
	CHECK(a->call("first_sub_state") == Variant(a2));

	// The slot is the region a state lies in, at any depth, or -1 when it is in none. Deep shows
	// the difference between the questions: its parent is B through the group Again, as it is
	// listed there directly, but its slot is 1, since Ways comes first and holds it inside Right.
	// A state contains itself, yet has no slot in itself.
	const struct {
		Ref<Resource> state;
		const char *parent;
		const char *group;
		int in_a;
		int in_b;
		bool b_contains;
	} cases[] = {
		{ a, "-", "-", -1, -1, false },
		{ a1, "A", "-", 0, -1, false },
		{ aside, "B", "-", -1, -1, true },
		{ right, "B", "Ways", -1, 1, true },
		{ deep, "B", "Again", -1, 1, true },
		{ b, "-", "-", -1, -1, true },
		{ elsewhere, "-", "-", -1, -1, false },
		{ Ref<Resource>(), "-", "-", -1, -1, false },
	};
	for (const auto &row : cases) {
		CHECK_EQ(name_of(design->call("parent_of", row.state)), row.parent);
		CHECK_EQ(name_of(design->call("parallel_state_of", row.state)), row.group);
		CHECK_EQ(a->call("inner_slot_of", row.state), Variant(row.in_a));
		CHECK_EQ(b->call("inner_slot_of", row.state), Variant(row.in_b));
		CHECK_EQ(b->call("contains", row.state), Variant(row.b_contains));
	}

	// A state inside itself ends no walk in a circle.
	deep->set("sub_states", Array::make(b));
	CHECK_EQ(names_of(design->call("all_states")), "A A1 A2 B Aside Left Right Deep");
	// To answer no, contains has to look at everything inside, which is where a walk without a
	// memory would go round for good.
	CHECK(!b->call("contains", a));
	// States are counted references. Left in a circle, B and Deep would hold each other and not be
	// freed.
	deep->set("sub_states", Array());
}

TEST("A design knows its events, and each record says what it is") {
	const auto event = [](const char *name, bool is_global) {
		return test::resource("TWMachineEvent", { { "event_name", name }, { "is_global", is_global } });
	};
	// Kept by itself because a second event called Bell follows in the list, and the lookup below
	// must return this very one.
	const Ref<Resource> bell = event("Bell", true);
	const Ref<Resource> design = test::design(Array::make(test::state("Only")),
			{ { "events",
					Array::make(event("", true), event("Knock", false), Variant(), bell, event("Bell", true)) } });
	// Four entries drop out: the one without a name, Knock, which isn't global, the empty place
	// and the second Bell.
	CHECK_EQ(design->call("global_event_names"), Variant(Array::make(StringName("Bell"))));
	CHECK_EQ(design->call("event_named", "Bell"), Variant(bell));
	CHECK(!design->call("event_named", "Gong").booleanize());

	// Records that are left unset still need a readable text, so most of these rows check the
	// words that stand in for a missing name, event or target.
	const struct {
		Ref<Resource> record;
		const char *text;
	} cases[] = {
		{ design, "MachineTemplate" },
		{ bell, "Bell" },
		{ test::resource("TWMachineEvent"), "Event" },
		{ test::resource("TWMachineVariable"), "variable = 0.0" },
		{ test::resource("TWMachineNote", { { "title", "" } }), "Note" },
		{ test::resource("TWMachineTransition"), "(nothing) -> (nowhere)" },
		{ test::resource("TWMachineTransition", { { "event", "Bell" }, { "to_state", "Open" } }), "on Bell -> Open" },
	};
	for (const auto &[record, text] : cases) {
		CHECK_EQ(record->to_string(), text);
	}
}

TEST("A variable starts a machine with a value of the machine's own") {
	test::Reports warnings;
	// The machine must not start by itself. It serves here as the place from which paths are
	// followed.
	Node *machine = test::in_tree(test::node("TWMachine", "Machine", { { "autostart", false } }));
	Node *door = test::in_tree(test::node("Node", "Door"), machine);
	const auto start = [&](const Ref<Resource> &variable) { return variable->call("starting_value_for", machine); };

	const Ref<Resource> node = test::variable("goal", Variant(), { { "starting_node", NodePath("Door") } });
	CHECK_EQ(start(node), Variant(door));
	// Without a machine there is nowhere to follow the path from. That gives an empty value and no
	// warning.
	CHECK_EQ(node->call("starting_value_for", Variant()), Variant());
	CHECK_EQ(warnings.take(), "");
	node->set("starting_node", NodePath("Gone"));
	CHECK(!start(node).booleanize());
	CHECK(warnings.take().contains(
			"Variable goal on Machine starts with no node, as nothing is at Gone from the machine."));
	// The same variable fails the same way again, but the warning was given already and isn't
	// repeated.
	start(node);
	CHECK_EQ(warnings.take(), "");
	// The path is still set, but a variable that holds a resource is no longer one that holds a
	// node.
	node->set("holds_resource", true);
	CHECK_EQ(node->call("holds_node"), Variant(false));

	const Array paths = Array::make(NodePath("Door"), 3, NodePath());
	const Ref<Resource> doors = test::variable("doors", paths);
	// Before items_are is set, paths in a list are plain values and stay paths.
	CHECK_EQ(start(doors), Variant(paths));
	doors->set("items_are", 1);
	const Array started = start(doors);
	// Now the first path becomes the door, the 3 is left as it is, and the empty path becomes
	// nothing. The warning counts from one, so the last of the three is item 3.
	CHECK(started.size() == 3 && started[0] == Variant(door) && started[1] == Variant(3) && !started[2].booleanize());
	CHECK(warnings.take().contains("Item 3 of list doors on Machine holds no node, as nothing is at"));
	// The design's own list must keep its paths. If the nodes were put into it, the next machine
	// to start would get those of this one.
	CHECK_EQ(doors->get("default_value"), Variant(Array::make(NodePath("Door"), 3, NodePath())));
	// A list typed for paths can't hold nodes. The starting list has to be a new one without that
	// type, or neither the door nor the machine pushed below would fit.
	doors->set("default_value", TypedArray<NodePath>(Array::make(NodePath("Door"))));
	Array opened = start(doors);
	opened.push_back(machine);
	CHECK_EQ(opened, Array::make(door, machine));

	Dictionary inner;
	inner["gold"] = Array::make(1);
	const Ref<Resource> chest = test::variable("chest", inner);
	// Adds to an array inside the machine's value. A shallow copy would share that array with the
	// design, and the default would become [1, 2].
	Array(Dictionary(start(chest))["gold"]).push_back(2);
	CHECK_EQ(Dictionary(chest->get("default_value"))["gold"], Variant(Array::make(1)));
}

TEST("The inspector shows of a variable and an event what means something now") {
	// The limits are for numbers. A limit above that isn't blank brings in starts; starts at 1
	// hides default_value, and at 2 it keeps that hidden and adds share. With a blank limit, a
	// leftover starts of 2 has no effect on what is shown.
	const struct {
		Variant value;
		test::Properties set;
		const char *shown;
	} variables[] = {
		{ 1.0, {}, "default_value never_below never_above" },
		{ 1, { { "never_above", " " }, { "starts", 2 } }, "default_value never_below never_above" },
		{ 1, { { "never_above", "hp" } }, "default_value never_below never_above starts" },
		{ 1, { { "never_above", "hp" }, { "starts", 1 } }, "never_below never_above starts" },
		{ 1, { { "never_above", "hp" }, { "starts", 2 } }, "never_below never_above starts share" },
		{ "text", { { "never_above", "hp" } }, "default_value" },
		{ Array(), {}, "items_are default_value" },
		{ Variant(), {}, "starting_node" },
		{ Variant(), { { "holds_resource", true } }, "default_value" },
	};
	for (const auto &row : variables) {
		const String all = shown(test::variable("any", row.value, row.set));
		PackedStringArray changing;
		// These three don't depend on the value or the limits, so they are dropped to keep the
		// expected lists short.
		for (const String &name : all.split(" ")) {
			if (name != "name" && name != "description" && name != "is_global") {
				changing.push_back(name);
			}
		}
		CHECK_EQ(String(" ").join(changing), row.shown);
	}

	const Ref<Resource> event = test::resource("TWMachineEvent");
	CHECK_EQ(shown(event), "event_name description is_global carries");
	CHECK_EQ(event->call("value_label"), Variant("Nothing"));
	event->set("carries", 4);
	CHECK_EQ(shown(event), "event_name description is_global carries data_name data_description");
	CHECK_EQ(event->call("value_label"), Variant("Vector2 or Vector3"));
	// A number that stands for no known kind gives an empty label rather than an error.
	event->set("carries", 1000);
	CHECK_EQ(event->call("value_label"), Variant(""));
	// A name for the data goes before its kind, and the spaces around it are trimmed.
	event->set("data_name", " speed ");
	CHECK_EQ(event->call("value_label"), Variant("speed"));
	CHECK_EQ(shown(test::resource("TWMachineTransition")), "event to_state store_data_in");
}

TEST("The inspector asks anew when a change shows or hides something") {
	int asked = 0;
	// Counts through a reference to asked, which is declared first and so outlives the two records
	// connected to this.
	const Callable count = test::callable([&](const Array &) { return Variant(++asked); });
	const Ref<Resource> variable = test::variable("any", 1);
	const Ref<Resource> event = test::resource("TWMachineEvent");
	variable->connect("property_list_changed", count);
	event->connect("property_list_changed", count);
	// The rows run in order on the same two records, so each starts from what the one before left
	// behind. Setting items_are to 1 a second time changes nothing, and going from 10 to 20 keeps
	// the same properties in view, so neither asks anew.
	const struct {
		Ref<Resource> changed;
		const char *property;
		Variant value;
		int asks;
	} cases[] = {
		{ variable, "items_are", 1, 1 },
		{ variable, "items_are", 1, 0 },
		{ variable, "never_above", "10", 1 },
		{ variable, "never_above", "20", 0 },
		{ variable, "never_above", " ", 1 },
		{ variable, "starts", 2, 1 },
		{ event, "carries", 3, 1 },
		{ event, "data_name", "speed", 0 },
	};
	for (const auto &row : cases) {
		// Set back before the change, so that a row counts just its own signals.
		asked = 0;
		row.changed->set(row.property, row.value);
		// The property's name is part of both texts, so a failure tells which row it came from.
		CHECK_EQ(vformat("%s: %d", row.property, asked), vformat("%s: %d", row.property, row.asks));
	}
}

TEST("A whole number stays one, whatever the text made of it") {
	// Fractions are cut off towards zero, so -2.7 becomes -2. Text is left alone even when marked.
	// 1e300 is beyond the range and ends at the largest whole number, and NAN becomes 0; a plain
	// cast of either would be undefined in C++.
	const struct {
		Variant read;
		Variant marked;
		Variant wanted;
	} cases[] = {
		{ 2.7, true, 2 },
		{ -2.7, true, -2 },
		{ 2.7, false, 2.7 },
		{ "2.7", true, "2.7" },
		{ 1e300, true, INT64_MAX },
		{ NAN, true, 0 },
	};
	for (const auto &row : cases) {
		const Ref<Resource> variable = test::variable("any", row.read);
		// The mark is set after the value, since it is the mark that converts what was read.
		variable->set("whole_number", row.marked);
		const Variant value = variable->get("default_value");
		CHECK_EQ(value, row.wanted);
		// The types are compared as well, because a Variant of 2 equals one of 2.0 and the line
		// above would let that pass.
		CHECK_EQ(value.get_type(), row.wanted.get_type());
		// Read back, the mark tells what the value is now and not what was set: a marked text
		// still answers false.
		CHECK_EQ(variable->get("whole_number"), Variant(value.get_type() == Variant::INT));
	}
}

TEST("The editor warns of templates that run each other, as the circle is closed") {
	// The warning belongs to the editor, so outside it the test is begun anew with the editor's
	// argument.
	if (!Engine::get_singleton()->is_editor_hint()) {
		test::begin_anew({ "--editor" });
	}
	Ref<Resource> runs[3];
	Ref<Resource> designs[3];
	for (int i = 0; i < 3; i++) {
		runs[i] = test::resource("TWRunTemplateAction");
		// Each action sits two states deep, so the search for a circle has to look inside
		// sub-states too.
		const Ref<Resource> inner = test::state("Inner", {}, { { "actions", Array::make(runs[i]) } });
		designs[i] = test::design(Array::make(test::state("Outer", {}, { { "sub_states", Array::make(inner) } })));
	}
	test::Reports warnings;
	// The first design runs the second and the second the third. That is a chain without a circle,
	// so nothing may be said yet.
	runs[0]->set("template", designs[1]);
	runs[1]->set("template", designs[2]);
	CHECK_EQ(warnings.take(), "");
	// This leads from the third design back to the first and closes the circle, so the warning has
	// to come from this very change.
	runs[2]->set("template", designs[0]);
	CHECK(warnings.take().begins_with("Run Template: the template leads back to the template that this action is in."));
	// Or they would keep each other alive.
	runs[2]->set("template", Variant());
}
