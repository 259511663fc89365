// Actions by which a machine steers itself and others: what played scenes can't show of them.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

using namespace godot;

namespace {

// Builds small machines in code, lets frames go by and checks what actions say, send, write and
// warn about. A state made by doing goes into a design, running puts a machine with that design
// into the tree, and the tests then drive it with send_event, set_value and test::play. Several
// tests walk a table, and where the rows need a machine they get a new one, so that no row
// inherits variables from the last. Warnings gather in a test::Reports, which take empties, so it
// has to be read before the next case starts.
enum RunMode { ONCE, EVERY_FRAME };

// Gives a state with a single action of the given kind. Each of the ways pairs an event with the
// name of the state it leads to. Unlike test::doing, which hands back a running machine, this only
// makes a piece of a design.
Ref<Resource> doing(const char *name, const char *kind, const test::Properties &settings = {},
		std::initializer_list<test::Way> ways = {}) {
	return test::state(name, ways, { { "actions", Array::make(test::resource(kind, settings)) } });
}

// The first of the states is the one the machine starts in. Without a parent the machine goes
// under the tree's root, which is why some expected messages speak of root.
Node *running(const Array &states, const Array &variables = Array(), Node *parent = nullptr) {
	return test::in_tree(test::machine(test::design(states, { { "variables", variables } })), parent);
}

// The events that an action sends in so many visits to its state.
PackedStringArray sent_by(const char *kind, const test::Properties &settings, int visits, const Array &variables = {}) {
	// Away comes first, so that the action doesn't run before anybody listens. Here leads back to
	// itself on Visit, so 5 visits enter it five times and start the action five times.
	Node *machine = running(Array::make(test::state("Away", { { "Visit", "Here" } }),
									doing("Here", kind, settings, { { "Visit", "Here" } })),
			variables);
	PackedStringArray sent;
	machine->connect("event_sent", test::callable([&](const Array &event) {
		// The signal also tells of the Visit events sent below, and those are not the action's.
		if (String(event[0]) != "Visit") {
			sent.push_back(event[0]);
		}
		return Variant();
	}));
	for (int i = 0; i < visits; i++) {
		machine->call("send_event", "Visit");
		// Thousands of visits within one frame could look like a runaway loop to the machine, so a
		// frame goes by after each.
		test::play();
	}
	// The callback refers to the local list, so the machine that may call it has to go before this
	// returns.
	memdelete(machine);
	return sent;
}

} // namespace

TEST("Actions that steer say in a line what they are set to do") {
	// The summary is asked of a bare resource, with no tree in which to look the path up, so only
	// its last name, Turret, can be told.
	const NodePath turret("../../Turret");
	// The empty name is a row not filled in yet. Random Event shows it as (pick one), because it
	// can still be drawn, while Forward Events leaves it out of its list.
	const Array three = Array::make("A", "B", "");
	// Weights are told as shares of their sum. With 2 and -1 for three events, the negative one
	// counts as 0 and the missing third as 1, which gives 2/3, 0/3 and 1/3, or 67%, 0% and 33%.
	// Settings beyond their range, such as 7 for which or direction, must still give a sensible
	// line.
	const struct {
		const char *kind;
		test::Properties settings;
		const char *wanted;
	} cases[] = {
		{ "TWTimerAction", {}, "Count time left down from 10 s" },
		{ "TWTimerAction", { { "count_up", true }, { "seconds", 0 } }, "Count time left up" },
		{ "TWGetEventDataAction", { { "store_sender_in", "who" } }, "who = who sent the event" },
		{ "TWGetEventDataAction", { { "event_name", "Hit" }, { "store_in", "it" }, { "store_sender_in", "who" } },
				"it = what Hit carried, who = who sent it" },
		{ "TWRandomEventAction", { { "events", three } }, "Send A, B or (pick one) at random" },
		{ "TWRandomEventAction", { { "events", three }, { "weights", Array::make(2, -1) } },
				"Send A (67%), B (0%) or (pick one) (33%) at random" },
		{ "TWRandomEventAction", { { "events", Array::make("A") }, { "weights", Array::make(0, 5) } }, "Send A" },
		{ "TWDrawDebugAction", { { "duration", 1.5 } }, "Draw a line from Self to (0, 0, 0) for 1.5 s" },
		{ "TWDrawDebugAction", { { "shape", 3 }, { "node_path", turret } }, "Draw a box of (1, 1, 1) round Turret" },
		{ "TWAssertAction", { { "condition", Variant() }, { "when_false", 2 } }, "Make sure nothing yet, or say so" },
		{ "TWBoolOperatorAction", { { "second_variable", "b" } }, " = false and b" },
		{ "TWSwitchAction", {}, "Switch on (pick one): no cases yet" },
		{ "TWSwitchAction",
				{ { "variable_name", "hp" }, { "test", 1 }, { "cases", Array::make("10", "50") },
						{ "events", Array::make("Bad") }, { "otherwise_event", "Fine" } },
				"Switch on hp: below 10 → Bad, below 50 → ?, else → Fine" },
		{ "TWRepeatAction", { { "times_variable", "shots" } }, "Repeat shots times" },
		{ "TWForwardEventsAction", { { "machine_path", turret }, { "which", 1 }, { "events", Array::make("") } },
				"Pick the events to forward to Turret" },
		{ "TWForwardEventsAction",
				{ { "machine_path", turret }, { "which", 2 }, { "events", three }, { "set_as_handled", true } },
				"Forward every event but A, B to Turret, not acting on them here" },
		{ "TWForwardEventsAction", { { "machine_path", turret }, { "which", 2 } }, "Forward every event to Turret" },
		{ "TWForwardEventsAction", { { "machine_path", turret }, { "which", 7 }, { "events", three } },
				"Forward every event to Turret" },
		{ "TWEnableMachineAction", { { "machine_path", turret }, { "what", 2 } }, "Restart Turret" },
		{ "TWMachineVariableAction", { { "their_variable", "hp" } }, "(pick one) = their hp" },
		{ "TWMachineVariableAction", { { "their_variable", "hp" }, { "direction", 2 } }, "Add -1 to their hp" },
		{ "TWMachineVariableAction", { { "their_variable", "hp" }, { "direction", 7 } }, "their hp = (pick one)" },
	};
	for (const auto &row : cases) {
		// The arrows in the wanted text are not ASCII, and a plain conversion from char * would
		// read their bytes as Latin-1.
		CHECK_EQ(String(test::resource(row.kind, row.settings)->call("summary")), String::utf8(row.wanted));
	}
}

TEST("An action that is set wrongly says so once, and doesn't hold its state up") {
	test::Reports reports;
	// This path leads back to the very machine that runs the action, a case that actions reaching
	// for another machine have to notice.
	const NodePath self(".");
	const NodePath nowhere("Nowhere");
	// The warning is only a part of the message, chosen to tell the reasons of one kind of action
	// apart. The variable it is an int holding 3, which makes it the wrong type for a state's or
	// an event's name, and no list either.
	const struct {
		const char *kind;
		test::Properties settings;
		const char *warning;
	} cases[] = {
		{ "TWGoToStateAction", {}, "there is no state called (none picked)," },
		{ "TWGoToStateAction", { { "state_name", "Here" } }, "the machine is already in Here," },
		{ "TWGoToPreviousStateAction", {}, "Here is the state the machine started in," },
		{ "TWGetStateAction", {}, "has no variable to put the state's name in" },
		{ "TWGetStateAction", { { "store_in", "it" }, { "machine_path", nowhere } }, "points at no machine" },
		{ "TWGetPreviousStateAction", { { "store_in", "it" } }, "it holds an int, and a state's name is a String" },
		{ "TWGetLastEventAction", { { "store_in", "it" } }, "it holds an int, and an event's name is a String" },
		{ "TWNextFrameEventAction", { { "event_name", "" } }, "has no Event Name" },
		{ "TWRandomEventAction", {}, "has no events listed" },
		{ "TWRandomEventAction", { { "events", Array::make("") } }, "picked a row of Events with no name" },
		{ "TWAssertAction", { { "condition", Variant() } }, "has no question to ask" },
		{ "TWBoolOperatorAction", {}, "no variable is picked to put the answer in" },
		{ "TWSwitchAction", {}, "has no variable picked to look at" },
		{ "TWSwitchAction", { { "variable_name", "it" }, { "cases", Array::make("3.0") }, { "otherwise_event", "No" } },
				"it holds 3, which matches case 3.0, but" },
		{ "TWForEachAction", {}, "no variable called list, so there was nothing to walk through and it sent Done" },
		{ "TWForEachAction", { { "list_variable", "it" } }, "it holds 3, which is not a list" },
		{ "TWSequenceAction", {}, "has no events in its list" },
		{ "TWCancelDelayedEventsAction", { { "which", 1 } }, "has no event to call off" },
		{ "TWForwardEventsAction", {}, "has no machine to pass events on to" },
		{ "TWForwardEventsAction", { { "machine_path", nowhere } }, "so Ping was not passed on" },
		{ "TWForwardEventsAction", { { "machine_path", self } }, "there is nowhere to pass Ping on to" },
		{ "TWRunTemplateAction", {}, "has no Template picked" },
		{ "TWEnableMachineAction", {}, "there is nothing to start" },
		{ "TWMachineVariableAction", {}, "points at no machine" },
		{ "TWMachineVariableAction", { { "machine_path", self } }, "Pick the variable on root." },
		{ "TWMachineVariableAction", { { "machine_path", self }, { "their_variable", "it" } },
				"so their it has nowhere to go" },
		{ "TWMachineVariableAction", { { "machine_path", self }, { "their_variable", "hp" }, { "direction", 2 } },
				"root has no variable called hp, so there is nothing to add to" },
		{ "TWMachineVariableAction",
				{ { "machine_path", self }, { "their_variable", "hp" }, { "my_variable", "it" }, { "direction", 1 } },
				"root has no variable called hp, so nothing was written" },
	};
	for (const auto &row : cases) {
		// Wrong is a trap. The Switch whose matching case has no event must not fall back on its
		// otherwise event No, which would lead there.
		Node *machine =
				running(Array::make(doing("Here", row.kind, row.settings, { { "No", "Wrong" } }), test::state("Wrong")),
						Array::make(test::variable("it", 3)));
		// Three events and three frames give the action the chance to repeat itself. Ping is also
		// what the Forward Events rows need, since they can only complain once there is something
		// to pass on.
		for (int i = 0; i < 3; i++) {
			machine->call("send_event", "Ping");
			test::play();
		}
		const String told = reports.take();
		// A line break means that more than one thing was reported. In either case the two texts
		// differ, so the check inside is bound to fail, and it shows both of them.
		if (!told.contains(row.warning) || told.contains("\n")) {
			CHECK_EQ(told, row.warning);
		}
		// An action that can't do its work still has to count as finished, or its state would wait
		// for it without end.
		CHECK(bool(machine->call("actions_done")));
		CHECK_EQ(test::state_of(machine), "Here");
		// Nothing may be written on the way to a warning, not even by the rows that name this
		// variable as the place for their answer.
		CHECK_EQ(test::value_in(machine, "it"), Variant(3));
		memdelete(machine);
	}
}

TEST("Loops take a step at each visit, from wherever their count stands") {
	const Array two = Array::make("A", "B");
	// The count lives in a variable, so anything may be in it. Repeat goes round 3 times unless
	// told otherwise: from 2 it sends Again once and then Done, and from -2 it sends Again three
	// times, not five, because a negative count is taken as 0. NAN is also taken as 0, and
	// INFINITY as past the end, so Done comes first. Without start_again_when_done, Done is sent
	// at each later visit too.
	const struct {
		const char *kind;
		test::Properties settings;
		const char *counter;
		Variant count;
		const char *wanted;
	} cases[] = {
		{ "TWForEachAction", {}, "for each step", 1, "Next Done Next Next Done" },
		{ "TWForEachAction", { { "start_again_when_done", false } }, "for each step", 0, "Next Next Done Done Done" },
		{ "TWForEachAction", {}, "for each step", INFINITY, "Done Next Next Done Next" },
		{ "TWRepeatAction", {}, "repeat step", -2, "Again Again Again Done Again" },
		{ "TWRepeatAction", { { "times", 0 } }, "repeat step", 0, "Done Done Done Done Done" },
		{ "TWRepeatAction", { { "start_again_when_done", false } }, "repeat step", 2, "Again Done Done Done Done" },
		{ "TWSequenceAction", { { "events", two } }, "sequence step", 1, "B A B A B" },
		{ "TWSequenceAction", { { "events", two }, { "loop", false } }, "sequence step", NAN, "A B Done Done Done" },
	};
	for (const auto &row : cases) {
		// The counter has the name that the action uses by default, so the action finds a count
		// already there at its first visit.
		const Array variables = Array::make(test::variable("list", two), test::variable(row.counter, row.count));
		CHECK_EQ(String(" ").join(sent_by(row.kind, row.settings, 5, variables)), row.wanted);
	}
}

TEST("A loop of any length is walked within a frame, though it is events that lead it round") {
	test::Reports reports;
	const Ref<Resource> back = doing("Work", "TWSendEventAction", { { "event_name", "Back" } }, { { "Back", "Next" } });
	// Next and Work send each other round until Next sends Done. The limit of 1000 states is far
	// below the 40000 that 20000 rounds enter, so the loop only gets through if counted rounds are
	// not held against it.
	const auto ring = [&](const char *kind, const test::Properties &settings) {
		const Ref<Resource> next = doing("Next", kind, settings, { { "Again", "Work" }, { "Done", "End" } });
		return test::design(Array::make(next, back, test::state("End")), { { "loop_increment_limit", 1000 } });
	};
	// No frame is played before the state is read, so the whole loop has to be over by the time
	// the machine is in the tree.
	CHECK_EQ(test::state_of(test::in_tree(test::machine(ring("TWRepeatAction", { { "times", 20000 } })))), "End");
	// No stack holds so many, and the game maker is told what that changes.
	CHECK_EQ(reports.take().count("a loop has gone round so often"), 1);

	// One that doesn't count its rounds is still a runaway.
	Node *machine = test::in_tree(test::machine(ring("TWSendEventAction", { { "event_name", "Again" } })));
	// The action sends Again each time, with no count that could come to an end, so here the limit
	// must stop the machine.
	CHECK(!bool(machine->call("is_running")));
	CHECK(reports.take().contains("entered 1000 states in one frame"));
}

TEST("Random Event picks by the weights it has, and evenly when they come to nothing") {
	// Missing weights count as 1, negative ones as 0, and those beyond the last event are ignored.
	// So -1, 3, 1, 50 for three events comes to 0, 3 and 1 out of 4, which is 0, 0.75 and 0.25. A
	// sum of 0 gives even shares.
	const struct {
		Array weights;
		double shares[3];
	} cases[] = {
		{ Array(), { 1 / 3.0, 1 / 3.0, 1 / 3.0 } },
		{ Array::make(2), { 0.5, 0.25, 0.25 } },
		{ Array::make(-1, 3, 1, 50), { 0, 0.75, 0.25 } },
		{ Array::make(0, 0, 0), { 1 / 3.0, 1 / 3.0, 1 / 3.0 } },
	};
	const Array events = Array::make("A", "B", "C");
	const int draws = 2000;
	for (const auto &row : cases) {
		const PackedStringArray sent =
				sent_by("TWRandomEventAction", { { "events", events }, { "weights", row.weights } }, draws);
		for (int i = 0; i < 3; i++) {
			// The draws are random, so a quarter of the share is allowed either way. For 0.25 that
			// is 0.1875 to 0.3125, more than six standard deviations at 2000 draws. A share of 0
			// leaves no room at all: one such event fails the check.
			CHECK(Math::abs(double(sent.count(events[i])) / draws - row.shares[i]) <= row.shares[i] * 0.25);
		}
	}
}

TEST("A timer keeps to a limit that it starts beyond, and goes on behind one that is short of its end") {
	// At 60 frames a second, with 2 seconds to count and a limit of 0.5: counting down from at
	// most 0.5 takes 30 frames, and counting up from at least 0.5 takes 90. In the other two rows
	// the limit lies short of the end, so the variable stops there while the timer goes on for its
	// full 120.
	const struct {
		bool count_up;
		const char *limit;
		int frames;
	} cases[] = {
		{ false, "never_above", 30 },
		{ false, "never_below", 120 },
		{ true, "never_above", 120 },
		{ true, "never_below", 90 },
	};
	for (const auto &row : cases) {
		Node *machine = running(
				Array::make(doing("Counting", "TWTimerAction", { { "seconds", 2 }, { "count_up", row.count_up } })),
				Array::make(test::variable("time left", 0.0, { { row.limit, "0.5" } })));
		// One frame short of the end it must still be counting, and one frame past it must be
		// done, which leaves a frame of play for rounding.
		test::play(row.frames - 1);
		CHECK(!bool(machine->call("actions_done")));
		test::play(2);
		CHECK(bool(machine->call("actions_done")));
		memdelete(machine);
	}
}

TEST("A timer takes up what is written in answer to its own counting") {
	// The Switch looks at what the timer writes and sends Late once that is below 9.5. That leads
	// the inner states to Helped, which writes 20 into the variable the timer is still counting
	// in.
	const Ref<Resource> watch = test::resource("TWSwitchAction",
			{ { "variable_name", "time left" }, { "test", 1 }, { "cases", Array::make("9.5") },
					{ "events", Array::make("Late") }, { "run_mode", EVERY_FRAME } });
	const Array inside = Array::make(test::state("Early", { { "Late", "Helped" } }),
			doing("Helped", "TWSetVariableAction", { { "variable_name", "time left" }, { "value", 20.0 } }));
	const Ref<Resource> round = test::state("Round", {},
			{ { "actions", Array::make(test::resource("TWTimerAction"), watch) }, { "sub_states", inside } });
	Node *machine = running(Array::make(round), Array::make(test::variable("time left", 0.0)));
	// Of the 60 frames, about 30 bring the timer from 10 to 9.5 and the rest count down from the
	// 20 written then, which gives 19.5. A timer that kept to its own count would stand at 9. The
	// tolerance is worth three frames.
	test::play(60);
	CHECK(Math::abs(double(test::value_in(machine, "time left")) - 19.5) < 0.05);
}

TEST("What stands in for an event's data is the machine's own, not the design's") {
	const Array none;
	Node *machine = test::doing("TWGetEventDataAction", { { "store_in", "loot" }, { "if_it_carried_nothing", none } });
	// Arrays are shared when they are assigned, so without a copy the sword would also turn up in
	// the action's setting, and so in none.
	Array(test::value_in(machine, "loot")).push_back("sword");
	CHECK(none.is_empty());
}

TEST("An assert pauses the game where it goes wrong, and holds its state up only to ask once") {
	test::Reports reports;
	Node *machine = test::doing("TWAssertAction",
			{ { "condition", test::resource("TWVariableCondition", { { "variable_name", "it" }, { "value", 1 } }) },
					{ "message", "It is one" } },
			{ { "it", 1 } });
	test::play();
	CHECK(!test::tree()->is_paused());
	// The pause is checked with no frame in between, so the assert has to ask again as soon as the
	// variable changes.
	machine->call("set_value", "it", 2);
	CHECK(test::tree()->is_paused());
	CHECK_EQ(reports.take(),
			"Assert failed on Machine, in Only: It is one. The game is paused where it went wrong. Look round it, then "
			"stop it from the editor.");

	// This condition waits for the state's other actions, and the Wait beside it keeps them from
	// being done. An assert that asks once is unfinished until it can ask. One that asks every
	// frame has no last question to wait for, so it counts as finished from the start.
	const Ref<Resource> waits = test::resource("TWVariableCondition", { { "wait_for_actions", true } });
	for (const RunMode mode : { ONCE, EVERY_FRAME }) {
		const Ref<Resource> check = test::resource("TWAssertAction", { { "condition", waits }, { "run_mode", mode } });
		const Array actions = Array::make(check, test::resource("TWWaitAction"));
		machine = running(Array::make(test::state("Only", {}, { { "actions", actions } })));
		CHECK_EQ(machine->call("is_finished", 0), Variant(mode == EVERY_FRAME));
		CHECK_EQ(check->call("finishes_as_it_starts"), Variant(mode == EVERY_FRAME));
	}
}

TEST("Print tells warnings and errors as such, and means its own state and node by those words") {
	test::Reports reports;
	// Variables called state and target exist as well, holding 1 and 2, but the state's name and
	// the node win over them. A word that nothing answers to, such as {other}, stays as it was
	// typed. Level 0 is plain printing, so nothing is reported.
	for (const int level : { 0, 1, 2 }) {
		memdelete(test::doing("TWPrintAction", { { "text", "{state} of {target}, {other}" }, { "level", level } },
				{ { "state", 1 }, { "target", 2 } }));
		CHECK_EQ(reports.take(), level == 0 ? "" : "Only of root, {other}");
	}
}

TEST("A machine that restarts itself without end is stopped") {
	test::Reports reports;
	// Each restart enters the only state again, which runs the action again, so it is the limit on
	// states in one frame that ends it.
	Node *machine = test::doing("TWEnableMachineAction", { { "machine_path", NodePath(".") }, { "what", 2 } });
	CHECK(!bool(machine->call("is_running")));
	CHECK(reports.take().contains("states in one frame"));
}

namespace {

// A hero who hands his bag to an errand. That goes on until somebody tells it to be done.
struct Errand {
	Node *hero = test::in_tree(test::node("Node", "Hero"));
	Node *outer = nullptr;

	// Leaves the errand under way, with one item in the inner bag and none in the outer. Sent can
	// be left by FINISHED, when the template is done, or by Recall, which doesn't wait for it.
	Errand() {
		const Ref<Resource> design = test::design(Array::make(test::state("Walking")));
		// The design gets a path without being saved. The running template's node is named after
		// it: fetch_water becomes RunningFetchWater, which inner looks for.
		design->take_over_path("res://errands/fetch_water.tres");
		outer = running(Array::make(doing("Sent", "TWRunTemplateAction",
											{ { "template", design }, { "shared_variables", Array::make("bag") } },
											{ { "FINISHED", "Back" }, { "Recall", "Back" } }),
								test::state("Back")),
				Array::make(test::variable("bag", Array())), hero);
		// The Array taken out of the variable still shares its contents, so this puts the water
		// into the inner machine's own bag.
		Array(test::value_in(inner(), "bag")).push_back("water");
	}
	// Looked up at each call, since the node can be freed or replaced while the errand lasts. It
	// is null when no template runs.
	Node *inner() const { return hero->get_node_or_null(NodePath("RunningFetchWater")); }
	// The hero has no children but machines, so their count shows whether the template is still
	// about.
	String outcome() const {
		return vformat("%s with %d, %d machines", test::state_of(outer), Array(test::value_in(outer, "bag")).size(),
				hero->get_child_count());
	}
	~Errand() { memdelete(hero); }
};

} // namespace

TEST("A template that is run has copies of what it is lent, until it is done or gone") {
	test::Reports reports;
	{
		Errand errand;
		CHECK_EQ(errand.inner()->get("target"), Variant(errand.hero));
		errand.inner()->call("send_event", "Done");
		// Being done is not acted upon within the call: the bag comes back and the inner machine
		// goes in the frames that follow. The cases below make use of that gap.
		CHECK_EQ(errand.outcome(), "Sent with 0, 2 machines");
		test::play(2);
		CHECK_EQ(errand.outcome(), "Back with 1, 1 machines");
	}
	{
		// Done, but freed before that is heard.
		Errand errand;
		errand.inner()->call("send_event", "Done");
		memdelete(errand.inner());
		test::play(2);
		// With the template gone, its copy of the bag is lost and FINISHED doesn't come, but the
		// state can still be left by another event.
		CHECK_EQ(errand.outcome(), "Sent with 0, 1 machines");
		errand.outer->call("send_event", "Recall");
		CHECK_EQ(errand.outcome(), "Back with 0, 1 machines");
	}
	{
		Errand errand;
		errand.inner()->call("send_event", "Done");
		// The template must not outlive the machine that started it, even with its end still
		// unheard.
		memdelete(errand.outer);
		test::play(2);
		CHECK_EQ(errand.hero->get_child_count(), 0);
	}
	{
		// Put away and fetched again, as games do with enemies. The template starts anew.
		Errand errand;
		test::tree()->get_root()->remove_child(errand.hero);
		test::play();
		test::in_tree(errand.hero);
		test::play(2);
		errand.inner()->call("send_event", "Done");
		test::play(2);
		// The water put in before the hero left the tree is still there at the end, although the
		// template has begun again since.
		CHECK_EQ(errand.outcome(), "Back with 1, 1 machines");
	}
	CHECK_EQ(reports.take(), "");
}

TEST("A template that runs itself without end is stopped") {
	test::Reports reports;
	const Ref<Resource> run = test::resource("TWRunTemplateAction");
	const Ref<Resource> design =
			test::design(Array::make(test::state("Again", {}, { { "actions", Array::make(run) } })));
	// The action needs the design and the design needs the action, so the template can only be set
	// once both exist.
	run->set("template", design);
	Node *hero = test::in_tree(test::node("Node", "Hero"));
	test::in_tree(test::machine(design), hero);
	test::play(2);
	CHECK(reports.take().contains("has stopped before it entered Again"));
	memdelete(hero);
	// The two hold references to each other, so neither would ever be freed unless the ring is
	// cut.
	run->set("template", Variant());
}
