// Machines that know of each other: global events and values, and table machines.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/scripts.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

namespace {

// Tests how machine nodes share events and values, driving them by method name through `call` and
// static class calls, and reading back states, signals and values. Each test builds a design from
// helper resources, puts machines in the tree where it needs them there, then acts on one machine
// and checks the others. The global values and events lie behind static calls and not in any one
// node, so the order in which machines are made matters: the first to bring a variable sets its
// value and later ones take it over. Many tests act from inside a signal handler, while the
// machines are still being told.
template <typename... Args>
Variant ask(const char *p_class, const char *p_function, const Args &...p_args) {
	return ClassDBSingleton::get_singleton()->class_call_static(p_class, p_function, p_args...);
}

// Leaves the tree and comes back.
void tree_again(Node *p_node) {
	// Fetched before the removal, because afterwards the node has no parent to ask for.
	Node *parent = p_node->get_parent();
	parent->remove_child(p_node);
	parent->add_child(p_node);
}

// Makes a machine that is not in the tree yet, with one global variable `score`. The event
// `scored` leads from Idle back to Idle and stores its data in `score`, so a test can write the
// value by event as well as by `set_value`. The limits go onto the variable of this machine alone,
// while the value itself is shared.
Node *counter(const char *p_name, const Variant &p_start, test::Properties p_limits = {}) {
	const Ref<Resource> variable = test::variable("score", p_start, { { "is_global", true } });
	test::with(variable.ptr(), p_limits);
	const Ref<Resource> idle = test::state("Idle", { { "scored", "Idle", "score" } });
	return test::machine(test::design(Array::make(idle), { { "variables", Array::make(variable) } }), p_name);
}

} // namespace

TEST("A table machine moves by the first transition that leads somewhere") {
	// The first `go` names a state that does not exist and has to be passed over. The third would
	// fit too, but comes after one that already leads somewhere, so C is not reached.
	const Ref<Resource> a = test::state("A", { { "go", "Nowhere" }, { "go", "B" }, { "go", "C" } });
	const Ref<Resource> b = test::state("B", { { "go", "A" }, { "stay", "B" } });
	Node *machine =
			test::node("TWMachineCore", "Table", { { "design", test::design(Array::make(a, b, test::state("C"))) } });
	Array changes;
	machine->connect("state_changed", test::callable([&](const Array &from_to) {
		changes.push_back(vformat("%s to %s", from_to[0], from_to[1]));
		return Variant();
	}));

	// Outside the tree the machine has no state yet, so this event is lost: it is neither kept for
	// later nor counted among the changes.
	machine->call("send_event", "go");
	CHECK_EQ(machine->call("get_current_state"), Variant(StringName()));
	test::in_tree(machine);
	// From A, `go` leads to B, `unheard` does nothing, `stay` enters B again and counts as a
	// change, and the last `go` leads back to A. That makes three changes from four events.
	for (const char *event : { "go", "unheard", "stay", "go" }) {
		machine->call("send_event", event);
	}
	CHECK_EQ(changes, Array::make("A to B", "B to B", "B to A"));
	CHECK_EQ(machine->call("get_changes"), Variant(3));

	// Without a start the first state is one; without states there is none.
	const Ref<Resource> unsure = test::resource("TWMachineTemplate", { { "states", Array::make(b, a) } });
	// A new design empties the current state at once. Another one is taken up when the machine
	// enters the tree again, and B is listed first here, so it becomes the start.
	machine->set("design", unsure);
	CHECK_EQ(machine->call("get_current_state"), Variant(StringName()));
	tree_again(machine);
	CHECK_EQ(machine->call("get_current_state"), Variant(StringName("B")));
	machine->set("design", test::resource("TWMachineTemplate"));
	tree_again(machine);
	CHECK_EQ(machine->call("get_current_state"), Variant(StringName()));
}

TEST("A broadcast reaches the table machines that wait for it, though they free each other") {
	const Ref<Resource> design = test::design(Array::make(test::state("A", { { "go", "B" } }), test::state("B")));
	std::vector<Node *> machines;
	for (int i = 0; i < 6; i++) {
		machines.push_back(test::in_tree(test::node("TWMachineCore", "Table", { { "design", design } })));
	}
	// It has the same design but stays out of the tree, so the broadcast must pass it by and its
	// state stays empty.
	Node *outside = test::node("TWMachineCore", "Outside", { { "design", design } });
	int moved = 0;
	for (int i = 0; i < 6; i++) {
		// The number is captured by value, since each handler must know its own machine, while the
		// vector is captured by reference to see the machine that is added during the broadcast.
		machines[i]->connect("state_changed", test::callable([&, i](const Array &) {
			moved++;
			if (i == 1) {
				// Machines 2 and 4 are still waiting for their turn when they are freed. The
				// broadcast has to notice that they are gone instead of calling them.
				memdelete(machines[2]);
				memdelete(machines[4]);
				machines.push_back(test::in_tree(test::node("TWMachineCore", "Late", { { "design", design } })));
			}
			return Variant();
		}));
	}
	machines[3]->call("broadcast_everywhere", "go");
	// Machines 0, 1, 3 and 5 move, while 2 and 4 were freed first. The late one is at index 6 and
	// stays in A, because it joined after the broadcast had begun.
	CHECK_EQ(moved, 4);
	CHECK_EQ(machines[6]->call("get_current_state"), Variant(StringName("A")));
	CHECK_EQ(outside->call("get_current_state"), Variant(StringName()));
	memdelete(outside);
}

TEST("Machines that hear a global event may free, stop and restart each other") {
	const Ref<Resource> event = test::resource("TWMachineEvent", { { "event_name", "boom" }, { "is_global", true } });
	const Ref<Resource> design =
			test::design(Array::make(test::state("Calm", { { "boom", "Hurt" } }), test::state("Hurt")),
					{ { "events", Array::make(event) } });
	std::vector<Node *> machines;
	Array heard;
	for (int i = 0; i < 6; i++) {
		Node *machine = test::in_tree(test::machine(design, "M"));
		machines.push_back(machine);
		machine->connect("event_sent", test::callable([&, i](const Array &) {
			heard.push_back(i);
			if (i == 1) {
				// At this moment 0 has had its turn and 2, 3 and 4 have not. So a machine is freed
				// on either side of the one that is being told, and two of those to come are
				// stopped and started.
				memdelete(machines[2]);
				machines[3]->call("stop");
				machines[4]->call("start");
				memdelete(machines[0]);
			}
			return Variant();
		}));
	}
	machines[5]->call("send_event", "boom", 7);
	// Only the freed machine 2 is missing. The stopped machine 3 still tells of the event but gets
	// no state from it, and the sender itself comes in its turn, which is the last.
	CHECK_EQ(heard, Array::make(0, 1, 3, 4, 5));
	CHECK_EQ(test::state_of(machines[3]), "");
	// The start inside the handler must not cost machine 4 the event: it still goes from Calm to
	// Hurt.
	CHECK_EQ(test::state_of(machines[4]), "Hurt");
	CHECK(bool(ask("TWMachine", "is_global_event", "boom")));
	// Machines 0 and 2 were freed in the handler, so these four are the ones left. The event is
	// global for as long as a machine that declares it exists.
	for (int i : { 1, 3, 4, 5 }) {
		memdelete(machines[i]);
	}
	CHECK(!bool(ask("TWMachine", "is_global_event", "boom")));
	CHECK_EQ(ask("TWMachine", "machines_running"), Variant(0));
	Node *outside = test::machine(design);
	// Joins by a direct call, without entering the tree. Freeing the machine must take it off the
	// count again, though it never leaves a tree.
	outside->call("_join_the_scene");
	CHECK_EQ(ask("TWMachine", "machines_running"), Variant(1));
	memdelete(outside);
	CHECK_EQ(ask("TWMachine", "machines_running"), Variant(0));
}

TEST("Global values are shared, kept within each machine's limits, and put back") {
	Node *first = test::in_tree(counter("First", 5));
	// Starts with 1, but finds the global 5 that the first machine brought, and that wins over its
	// own start.
	Node *second = test::in_tree(counter("Second", 1, { { "never_above", "8" } }));
	CHECK_EQ(second->call("get_value", "score"), Variant(5));

	// The global value stays 20 and the first machine takes it whole. The second holds 8, its own
	// limit, and must not write that back to the others.
	ask("TWMachine", "set_global_value", "score", 20);
	CHECK_EQ(first->call("get_value", "score"), Variant(20));
	CHECK_EQ(second->call("get_value", "score"), Variant(8));
	CHECK_EQ(ask("TWMachine", "global_value", "score"), Variant(20));

	first->call("set_value", "score", 3);
	CHECK_EQ(second->call("get_value", "score"), Variant(3));
	// The variable started as a whole number, so 6.9 is cut to 6 and not rounded to 7. Every
	// machine and the global value get the converted number.
	second->call("send_event", "scored", 6.9);
	CHECK_EQ(first->call("get_value", "score"), Variant(6));
	CHECK_EQ(ask("TWMachine", "global_value", "score"), Variant(6));

	// A machine that left no longer hears of it, and takes up the value when it comes back.
	test::tree()->get_root()->remove_child(second);
	ask("TWMachine", "set_global_value", "score", 2);
	CHECK_EQ(second->call("get_value", "score"), Variant(6));
	test::in_tree(second);
	CHECK_EQ(second->call("get_value", "score"), Variant(2));

	ask("TWMachine", "set_global_value", "extra", Array::make(1));
	// The names passed here are kept. `score` is not among them and is gone afterwards, which
	// leaves `extra` as the only global name.
	ask("TWMachine", "put_globals_back", Array::make(StringName("extra")));
	CHECK_EQ(ask("TWMachine", "global_names"), Variant(Array::make(StringName("extra"))));

	// A Dictionary is shared by reference, so the test can watch the table it binds: the 8 that
	// the machine writes must replace the 7 in this very copy.
	Dictionary table = Dictionary(ask("TWMachine", "_core_global_values")).duplicate();
	table["score"] = 7;
	ask("TWMachineBase", "_core_bind_globals", table, Dictionary());
	first->call("start");
	first->call("set_value", "score", 8);
	CHECK_EQ(table["score"], Variant(8));
}

TEST("What a shared variable limits is shared as well") {
	const test::Properties is_global = { { "is_global", true } };
	const auto play = [](const Array &variables) {
		return test::in_tree(
				test::machine(test::design(Array::make(test::state("A")), { { "variables", variables } })));
	};
	// Comes first, so that the global `score` begins at 40. The second machine then takes 40 in
	// place of its own 0, and knows nothing of a limit.
	Node *first = play(Array::make(test::variable("most", 50, is_global),
			test::variable("score", 40, { { "is_global", true }, { "never_above", "most" } })));
	Node *second = play(Array::make(test::variable("score", 0, is_global)));

	// Lowering `most` to 20 pushes `score` down from 40 in the first machine. That follows from
	// its own limit, but must be passed on like a direct write, or the second would keep 40.
	first->call("set_value", "most", 20);
	CHECK_EQ(second->call("get_value", "score"), Variant(20));
	CHECK_EQ(ask("TWMachine", "global_value", "score"), Variant(20));
}

TEST("A machine that comes back takes up a shared limit before what it limits") {
	// `score` stands before the `most` that limits it. Taken up in that order, the returning
	// machine would cut 90 down to its old limit of 50, and could even spread the 50 to the one
	// that stayed.
	const Ref<Resource> design = test::design(Array::make(test::state("A")),
			{ { "variables",
					Array::make(test::variable("score", 40, { { "is_global", true }, { "never_above", "most" } }),
							test::variable("most", 50, { { "is_global", true } })) } });
	Node *stays = test::in_tree(test::machine(design));
	Node *goes = test::in_tree(test::machine(design));
	test::tree()->get_root()->remove_child(goes);
	stays->call("set_value", "most", 100);
	stays->call("set_value", "score", 90);
	test::in_tree(goes);
	CHECK_EQ(test::value_in(goes, "score"), Variant(90));
	CHECK_EQ(test::value_in(stays, "score"), Variant(90));
}

TEST("Machines agree on a shared value that one of them answers with another") {
	const Ref<Resource> is_ten =
			test::resource("TWVariableCondition", { { "variable_name", "score" }, { "value", 10 } });
	const Ref<Resource> check =
			test::resource("TWCheckAction", { { "condition", is_ten }, { "true_event", "full" }, { "run_mode", 1 } });
	const Ref<Resource> reset = test::resource("TWSetVariableAction", { { "variable_name", "score" }, { "value", 1 } });
	// When `score` is 10 the check sends `full`, and entering Paid sets `score` to 1. So the
	// second write happens while the first is still being passed round.
	const Ref<Resource> design = test::design(
			Array::make(test::state("Counting", { { "full", "Paid" } }, { { "actions", Array::make(check) } }),
					test::state("Paid", {}, { { "actions", Array::make(reset) } })),
			{ { "variables", Array::make(test::variable("score", 0, { { "is_global", true } })) } });
	// One machine joins before the bank and one after it, so that the older 10 would show if it
	// reached either of them later than the 1.
	Node *before = test::in_tree(counter("Before", 0));
	Node *bank = test::in_tree(test::machine(design));
	Node *after = test::in_tree(counter("After", 0));

	// Whether it was told of the first value, or wrote it itself.
	for (Node *writer : { before, bank }) {
		// The first round leaves the bank in Paid, where nothing checks the value. Starting it
		// again brings it back to Counting with `score` at 1.
		bank->call("start");
		writer->call("set_value", "score", 10);
		CHECK_EQ(test::state_of(bank), "Paid");
		for (Node *machine : { before, bank, after }) {
			CHECK_EQ(test::value_in(machine, "score"), Variant(1));
		}
		CHECK_EQ(ask("TWMachine", "global_value", "score"), Variant(1));
	}
}

TEST("Whoever is told of a global value finds it in every machine, for as long as he follows it") {
	const Ref<Resource> is_ten =
			test::resource("TWVariableCondition", { { "variable_name", "score" }, { "value", 10 } });
	const Ref<Resource> check =
			test::resource("TWCheckAction", { { "condition", is_ten }, { "true_event", "full" }, { "run_mode", 1 } });
	const Ref<Resource> design = test::design(
			Array::make(test::state("Away", { { "go", "Counting" } }),
					test::state("Counting", { { "full", "Away" } }, { { "actions", Array::make(check) } })),
			{ { "variables", Array::make(test::variable("score", 0, { { "is_global", true } })) } });
	// The watcher joins before two of the machines it looks at. They must hold the new value all
	// the same when it is told.
	Node *writer = test::in_tree(counter("Writer", 0));
	Node *watcher = test::in_tree(test::machine(design));
	Node *limited = test::in_tree(counter("Limited", 0, { { "never_above", "8" } }));
	Node *fraction = test::in_tree(counter("Fraction", 0.0));
	Array heard;
	watcher->connect("state_changed", test::callable([&](const Array &) {
		heard.push_back(test::state_of(watcher));
		for (Node *machine : { writer, limited, fraction }) {
			heard.push_back(test::value_in(machine, "score"));
		}
		return Variant();
	}));

	// In Away the check does not run, so the watcher does not follow `score` and nothing is heard.
	writer->call("set_value", "score", 10);
	CHECK_EQ(heard, Array());
	// Back to 0 before the watcher goes to Counting, or the check would find 10 on entering and
	// the next write would be no change.
	writer->call("set_value", "score", 0);
	watcher->call("send_event", "go");
	heard.clear();
	writer->call("set_value", "score", 10);
	// One change, to Away, and by then each machine holds its own form of 10: whole, cut to the
	// limit of 8, and as a fraction.
	CHECK_EQ(heard, Array::make("Away", 10, 8, 10.0));
	CHECK_EQ(test::value_in(fraction, "score").get_type(), Variant::FLOAT);
}

TEST("A machine that follows a global value may run outside the tree, and be freed there") {
	// `score` belongs to this machine alone and only its limit is global. So a change of `most`
	// has to reach a machine outside the tree to bring `score` from 40 to 30.
	const Array variables = Array::make(test::variable("score", 40, { { "never_above", "most" } }),
			test::variable("most", 50, { { "is_global", true } }));
	Node *outside = test::machine(test::design(Array::make(test::state("Only")), { { "variables", variables } }));
	outside->call("start");
	ask("TWMachine", "set_global_value", "most", 30);
	CHECK_EQ(test::value_in(outside, "score"), Variant(30));
	memdelete(outside);
	// The freed machine followed this value. Setting it once more shows that nothing still tries
	// to tell it.
	ask("TWMachine", "set_global_value", "most", 20);
	CHECK_EQ(ask("TWMachine", "global_value", "most"), Variant(20));
}

TEST("A machine that is asked early still starts with the global value of that moment") {
	Node *first = test::in_tree(counter("First", 1));
	Node *scene = test::node("Node", "Scene");
	Node *late = counter("Late", 0);
	scene->add_child(late);
	// Runs while the scene enters the tree. Reading the value here makes the machine look at the
	// global 1 early, and then the value changes to 5 before the machine has started, so what it
	// saw first must not stick.
	late->connect("tree_entered", test::callable([&](const Array &) {
		CHECK_EQ(test::value_in(late, "score"), Variant(1));
		first->call("set_value", "score", 5);
		return Variant();
	}));
	test::in_tree(scene);
	CHECK_EQ(test::value_in(late, "score"), Variant(5));
}

TEST("A global list that grows leaves those alone who took it before") {
	const Ref<Resource> append = test::resource("TWArrayAction", { { "list_variable", "census" }, { "item", 7 } });
	const Ref<Resource> design = test::design(
			Array::make(test::state("Waits", { { "count", "Tells" } }),
					test::state("Tells", { { "count", "Tells" } }, { { "actions", Array::make(append) } })),
			{ { "variables", Array::make(test::variable("census", Array(), { { "is_global", true } })) } });
	Node *first = test::in_tree(test::machine(design));
	Node *second = test::in_tree(test::machine(design));
	Array taken;
	for (int i = 0; i < 60; i++) {
		(i % 2 ? first : second)->call("send_event", "count");
		if (i == 54) {
			// After number 54 the list has 55 items, and the second machine wrote the last. An
			// Array is shared by reference, so `taken` would grow to 60 if later items went into
			// the same list.
			taken = test::value_in(first, "census");
		}
	}
	CHECK_EQ(taken.size(), 55);
	CHECK_EQ(Array(test::value_in(first, "census")).size(), 60);
	CHECK_EQ(ask("TWMachine", "global_value", "census"), test::value_in(second, "census"));
}

TEST("Global values are put back to what they were when the scene began") {
	ask("TWMachine", "set_global_value", "score", 4);
	ask("TWMachine", "set_global_value", "bag", Array::make("key"));
	ask("TWMachine", "set_global_value", "deaths", 0);
	Node *scene = test::in_tree(test::node("Node", "Level"));
	// The scene has to be the current one before its first machine joins, because that is when the
	// values are remembered.
	test::tree()->set_current_scene(scene);
	Node *first = test::in_tree(counter("First", 0), scene);

	for (int deaths = 1; deaths <= 2; deaths++) {
		first->call("set_value", "score", 9);
		// A machine that joins later in the same scene must not have the values remembered anew,
		// or 9 would come back instead of 4.
		test::in_tree(counter("Later", 0), scene);
		// Changes the list in place, without setting it. In the second round this also shows that
		// what was put back is not the remembered list itself, which would then hold the sword
		// too.
		Array(ask("TWMachine", "global_value", "bag")).push_back("sword");
		ask("TWMachine", "set_global_value", "deaths", deaths);

		// `deaths` is named, so it keeps its count of 1 and then 2, while the others go back.
		ask("TWMachine", "put_globals_back", Array::make(StringName("deaths")));
		CHECK_EQ(ask("TWMachine", "global_value", "bag"), Variant(Array::make("key")));
		CHECK_EQ(ask("TWMachine", "global_value", "deaths"), Variant(deaths));
		CHECK_EQ(test::value_in(first, "score"), Variant(4));
		CHECK_EQ(test::value_in(test::in_tree(counter("Next", 0), scene), "score"), Variant(4));
	}
}

TEST("Whoever hears of a global value that is made anew may free the machine that made it") {
	const Ref<Resource> look = test::resource("TWSwitchAction",
			{ { "variable_name", "score" }, { "cases", Array::make("4") }, { "events", Array::make("low") },
					{ "run_mode", 1 } });
	const Ref<Resource> kill =
			test::resource("TWCallMethodAction", { { "node_path", NodePath("../Hero") }, { "method", "free" } });
	test::in_tree(test::machine(test::design(
			Array::make(test::state("Watching", { { "low", "Low" } }, { { "actions", Array::make(look) } }),
					test::state("Low", {}, { { "actions", Array::make(kill) } })),
			{ { "variables", Array::make(test::variable("score", 9, { { "is_global", true } })) } })));
	// Without this the global 9 would win over the start of 4 that Hero brings, and the case `4`
	// would not be met.
	ask("TWMachine", "put_globals_back", Array());
	Node *hero = counter("Hero", 4);
	// Started by hand, so that the value is made and the watcher reacts inside this one call of
	// `start`.
	hero->set("autostart", false);
	test::in_tree(hero)->call("start");
	// The watcher has called `free` by now, but Hero must outlast the call that it is still
	// working in. One frame later it is gone.
	CHECK(test::tree()->get_root()->has_node(NodePath("Hero")));
	test::play();
	CHECK(!test::tree()->get_root()->has_node(NodePath("Hero")));
}

TEST("An unknown helper is told of, and an unknown action does nothing") {
	CHECK_EQ(ask("TWMachineBase", "native_helper", "no_such_helper", Array()), Variant());
	Node *machine = test::in_tree(test::machine(test::design(Array::make(test::state("A")))));
	// Neither a crash nor a change of state may come of it: the machine is still in A afterwards.
	ask("TWMachineBase", "native_action", "no_such_action", 0, test::resource("TWMachineAction"), machine, 0);
	CHECK_EQ(test::state_of(machine), "A");
}

TEST("A global value may hold a script's lambda through a change of scene and until the game quits") {
	const test::Script script("res://test/winner.gd", R"(
		static func on_win():
			return func(): pass
	)");
	const Ref<Resource> winner = ResourceLoader::get_singleton()->load("res://test/winner.gd");
	ask("TWMachine", "set_global_value", "on_win", winner->call("on_win"));
	// The first machine of a scene makes a copy of them all.
	for (const char *name : { "First", "Second" }) {
		Node *scene = test::in_tree(test::node("Node", name));
		test::tree()->set_current_scene(scene);
		test::in_tree(counter("Counter", 0), scene);
		test::play();
		memdelete(scene);
	}
	// The lambda must still be callable after both scenes are gone. The test leaves it among the
	// global values on purpose of its title, so it is still held when the test ends.
	CHECK(Callable(ask("TWMachine", "global_value", "on_win")).is_valid());
}
