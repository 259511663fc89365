// Nodes that are added by their kind, and methods and signals that are reached by their name.

#include "stage.hpp"

#include "support/scripts.hpp"

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;
using namespace test;

// These tests run one action at a time on a small stage and compare what it stored or changed with
// what the same call would give by hand. Nodes are made by a kind's name, and methods and signals
// are looked up by text, so the loose spellings, wrong counts and objects that vanish midway are
// tried too. The clock script is loaded by path wherever it is needed. The loader hands back its
// cached copy while one is in use, so a callable set on the script reaches the code that the nodes
// run.
static Ref<Resource> clock_script() {
	return ResourceLoader::get_singleton()->load("res://clock.gd");
}

TEST("Add Node makes a kind however it is spelt, also one of the project's") {
	// Inside the editor one question is asked and the test returns, which also keeps it from
	// reaching begin_anew again.
	if (Engine::get_singleton()->is_editor_hint()) {
		CHECK_EQ(ask("TWAddNodeAction", "type_problem", "Clock"), Variant(""));
		return;
	}
	Node *room = stage();
	CHECK_EQ(node_in(once(room, "TWAddNodeAction", { { "type", " timer " }, { "store_in", "it" } })),
			room->get_node_or_null("Timer"));
	// The name Timer is already taken by the node made above, so the new one has to end up as
	// Timer2.
	once(room, "TWAddNodeAction", { { "type", "Audio Stream Player" }, { "node_name", "Timer" } });
	CHECK_EQ(room->get_node_or_null("Timer2")->get_class(), "AudioStreamPlayer");
	const Node *made = node_in(once(room, "TWAddNodeAction", { { "type", "clock" }, { "store_in", "it" } }));
	CHECK_EQ(made->get_script(), Variant(clock_script()));
	begin_anew({ "--editor" });
}

TEST("What is made for a parent that isn't ready joins it later, or goes with it") {
	const Ref<PackedScene> timer = packed(node("Timer", "Timer"));
	for (const char *kind : { "TWAddNodeAction", "TWInstantiateAction" }) {
		for (const bool parent_stays : { true, false }) {
			// The room is filled before it enters the tree. Children become ready before their
			// parent, so the action runs while the room can't take another child yet.
			Node *room = node("Node", "Room");
			Node *machine = doing(kind,
					{ { "type", "Timer" }, { "scene", timer }, { "parent_path", NodePath("..") },
							{ "store_in", "it" } },
					{ { "it", Variant() } }, room);
			in_tree(room);
			// The variant is read before the room may be freed, so the made node can still be
			// asked for after the machine is gone.
			const Variant made = value_in(machine, "it");
			REQUIRE(node_in(made) && !node_in(made)->is_inside_tree());
			if (!parent_stays) {
				memdelete(room);
			}
			play();
			CHECK_EQ(node_in(made), parent_stays ? room->get_node_or_null("Timer") : nullptr);
			CHECK_EQ(bool(node_in(made)), parent_stays);
		}
	}
}

TEST("Calls hand over their values and keep the answer") {
	Node *room = stage();
	under(nullptr, "Node", "Keeper");
	// The setting names an autoload but starts nothing by itself, so the Keeper node above is put
	// in place by hand.
	ProjectSettings::get_singleton()->set_setting("autoload/Keeper", "*res://keeper.gd");
	// The second argument is filled in for all these calls, and the count decides whether it is
	// handed over. With 10 and 3 the answer is 7; with a count of 1 the 3 stays behind, the
	// method's own default steps in and the answer is 9.
	const auto call_static = [&](const char *named, const char *method, int count, const Variant &first) {
		return once(room, "TWCallStaticMethodAction",
				{ { "class_or_singleton", named }, { "method_name", method }, { "argument_count", count },
						{ "argument_1", first }, { "argument_2", 3 }, { "store_result_in", "it" } });
	};
	CHECK_EQ(call_static("Clock", "minutes_between", 2, 10), Variant(7));
	CHECK_EQ(call_static(" Clock ", "minutes_between", 1, 10), Variant(9));
	CHECK_EQ(call_static("Engine", "get_physics_ticks_per_second", 0, 0), Variant(60));
	CHECK_EQ(call_static("FileAccess", "file_exists", 1, "user://none"), Variant(false));
	CHECK_EQ(call_static("Keeper", "get_name", 0, 0), Variant(StringName("Keeper")));

	// set_meta takes two values and returns none, so a count of 3 is one too many and the stored
	// answer is null. The next check reads 5 back, so the value was set all the same.
	CHECK_EQ(once(room, "TWCallMethodAction",
					 { { "method", "set_meta" }, { "argument_count", 3 }, { "argument_1", "gold" }, { "argument_2", 5 },
							 { "store_result_in", "it" } },
					 1),
			Variant());
	CHECK_EQ(once(room, "TWCallMethodAction",
					 { { "method", "call" }, { "argument_count", 2 }, { "argument_1", "get_meta" },
							 { "argument_2", "gold" }, { "store_result_in", "it" } }),
			Variant(5));

	Array heard;
	room->add_user_signal("hit", Array::make(Dictionary(PropertyInfo(Variant::INT, "damage"))));
	room->connect("hit", callable([&](const Array &values) {
		heard.append_array(values);
		return Variant();
	}));
	Dictionary from_variables;
	from_variables["argument_1"] = "damage";
	Node *machine = doing("TWEmitSignalAction",
			{ { "signal_name", "hit" }, { "argument_count", 1 }, { "from_variables", from_variables },
					{ "argument_2", 9 }, { "run_mode", EVERY_FRAME } },
			{ { "damage", 1 } }, room);
	// The signal went out with 1 as the state began. The variable is read again for the next
	// frame, which sends 2, and the 9 is never sent because the count is 1.
	machine->call("set_value", "damage", 2);
	play();
	CHECK_EQ(heard, Array::make(1, 2));
	// The listener writes to a local array, so the machine that emits every frame has to go before
	// that array does.
	memdelete(machine);
}

TEST("What is called every frame is checked anew when it changes, and may free the machine") {
	Reports reports;
	int calls = 0;
	Node *doomed = nullptr;
	const auto tick = [&] {
		calls++;
		if (doomed) {
			// Emptying the pointer first means the machine is queued for freeing once, though the
			// call comes from inside its own action.
			std::exchange(doomed, nullptr)->queue_free();
		}
		return calls;
	};
	clock_script()->set("ticks", callable([&](const Array &) { return tick(); }));
	const test::Script other("res://test/other.gd", R"(
		extends Node
		func tick(times: int) -> void:
			pass
	)");
	Node *room = stage();
	room->set_script(clock_script());
	room->connect("ticked", callable([&](const Array &) { return tick(); }));
	// One list serves the three kinds, which look for their target under different settings.
	const Properties settings = { { "method", "tick" }, { "class_or_singleton", "Clock" }, { "method_name", "tock" },
		{ "signal_name", "ticked" }, { "store_result_in", "it" }, { "run_mode", EVERY_FRAME } };
	for (const char *kind : { "TWCallMethodAction", "TWCallStaticMethodAction", "TWEmitSignalAction" }) {
		calls = 0;
		Node *machine = doing(kind, settings, { { "it", 0 } }, room);
		play(2);
		doomed = machine;
		play(3);
		// One call as the state begins, two in the first frames and one that queues the freeing
		// make 4. The last two frames add none.
		CHECK_EQ(calls, 4);
	}
	doing("TWCallMethodAction", settings, { { "it", 0 } }, room);
	CHECK_EQ(reports.take(), "");
	// The machine is already running when the script changes. The new tick needs a value and is
	// given none, so a check made once at the start would miss it.
	room->set_script(ResourceLoader::get_singleton()->load("res://test/other.gd"));
	play();
	CHECK(reports.take().contains("Stage's tick takes 1 value,"));
	// The callable refers to locals of this test and the script outlives them, so it is taken out
	// before they go.
	clock_script()->set("ticks", Callable());
}

TEST("Calling free waits for the frame's end") {
	Node *room = stage();
	// A variant can tell that its object was freed, where a plain pointer would dangle.
	const Variant bat = under(room, "Node", "Bat");
	once(room, "TWCallMethodAction", { { "node_path", NodePath("../Bat") }, { "method", "free" } });
	CHECK(node_in(bat));
	play();
	CHECK(!node_in(bat));
}
