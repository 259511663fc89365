// What the actions that every design uses have in common: their words, and what a frame of theirs costs.

#include "support/allocations.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

// Each row is run twice, once with the action working a single time and once with it working every
// frame. The machine sits in Owner, so ../../Rock leads past Owner to the node beside it, while
// ../Lamp leads nowhere.
TEST("An action that can't do its work says so once, and holds its state no longer than it would have") {
	enum { A_GROUP = 1, A_NODE = 3 };
	const NodePath nowhere("../Lamp");
	// A second of 0.000001 already counts as zero in the division row, as the warning expected
	// there shows.
	const struct {
		const char *kind;
		test::Properties settings;
		// How the warning begins. The rest of its text is left open, so a row may stop before the
		// end of the sentence.
		const char *warning;
	} cases[] = {
		{ "TWSendEventAction", {},
				"Send Event on Machine has no Event Name, so nothing is sent. Type or pick the event to send." },
		{ "TWSendEventAction", { { "event_name", "Go" }, { "reach", A_GROUP } },
				"Send Event on Machine: Reach is A Group, but no group is picked, so nobody hears Go." },
		{ "TWSendEventAction", { { "event_name", "Go" }, { "reach", A_NODE }, { "to_node_path", nowhere } },
				"Send Event on Machine: To Node points at no node, so nobody hears Go." },
		{ "TWSendEventAction",
				{ { "event_name", "Go" }, { "reach", A_NODE }, { "to_node_path", NodePath("../../Rock") } },
				"Send Event on Machine: Rock has no machine, on it or on anything it sits in, so nobody hears Go." },
		{ "TWCheckAction", {}, "Check on Machine has no question picked, so it has nothing to ask and sends nothing." },
		{ "TWSetVariableAction", {}, "Set Variable on Machine has no variable picked to change" },
		{ "TWMathAction", { { "per_second", true } }, "Math on Machine: no variable is picked to put the answer in" },
		{ "TWMathAction", { { "operation", 11 }, { "second", 0.000001 }, { "store_in", "it" } },
				"Math on Machine divided 0 by Second, which is zero, so it was set to 0. Type a number other than 0" },
		{ "TWGetPropertyAction", { { "node_path", nowhere }, { "store_in", "it" } },
				"Get Property on Machine: Lamp points at nothing, so it is left as it was." },
		{ "TWEventOnSignalAction", { { "node_path", nowhere } },
				"Event On Signal on Machine: Lamp points at nothing, so there is nothing to listen to." },
		{ "TWTweenPropertyAction", { { "node_path", nowhere } },
				"Tween Property on Machine: there is no node at Node to ease." },
	};
	test::Reports reports;
	test::in_tree(test::node("Node", "Rock"));
	Node *owner = test::in_tree(test::node("Node", "Owner"));
	// The bool goes straight into run_mode, as 0 or 1.
	for (const bool every_frame : { false, true }) {
		for (const auto &row : cases) {
			const Ref<Resource> action = test::resource(row.kind, row.settings);
			action->set("run_mode", every_frame);
			const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(action) } });
			Node *machine = test::in_tree(test::machine(test::design(Array::make(state))), owner);
			test::play(3);
			// Reports are taken row by row, since the comparison below needs this row's warning to
			// stand first in the text.
			const String told = reports.take();
			CHECK_EQ(told.left(String(row.warning).length()), row.warning);
			// Several reports come joined by line breaks, so a text without one means that three
			// frames brought a single warning, also when the action works in each of them.
			CHECK(!told.contains("\n"));
			// Failing must not change how long the action lasts: one that works once is finished
			// and frees its state to go on, and one that repeats stays unfinished.
			CHECK_EQ(bool(machine->call("is_finished", 0)), !action->call("repeats"));
			memdelete(machine);
		}
	}
}

// The summary is asked of the action alone, with no machine around it. Adding -3 reads as hp -= 3,
// so the sign moves into the operator. The lowest 64-bit integer is among the rows because turning
// its sign gives 9223372036854775808, one more than such an integer can hold.
TEST("An action reads as a line in the graph") {
	const struct {
		const char *kind;
		test::Properties settings;
		// A String, since one of the texts has an arrow in it and is written as a U literal, which
		// a const char pointer can't hold.
		String summary;
	} cases[] = {
		{ "TWWaitAction", { { "random_extra", 0.5 }, { "real_time", true } }, "Wait 1 to 1.5 s of real time" },
		{ "TWSendEventAction", { { "event_name", "Go" }, { "reach", 3 }, { "data", 2 }, { "delay_variable", "pause" } },
				"Send Go to Self carrying 2 after pause s" },
		{ "TWSetVariableAction", { { "variable_name", "hp" }, { "operation", 1 }, { "value", -3 } }, "hp -= 3" },
		{ "TWSetVariableAction",
				{ { "variable_name", "hp" }, { "operation", 1 }, { "value", -3 }, { "value_variable", "gain" },
						{ "per_second", true }, { "run_mode", 1 } },
				"hp += -3 per second" },
		{ "TWSetVariableAction", { { "variable_name", "hp" }, { "operation", 1 }, { "value", INT64_MIN } },
				"hp -= 9223372036854775808" },
		{ "TWCheckAction", { { "false_event", "No" }, { "store_in", "it" } }, U"nothing yet → no: No" },
		{ "TWCheckAction", { { "store_in", "it" } }, "it = nothing yet" },
		{ "TWEventOnInputAction",
				{ { "input_action", "Key: E" }, { "when", 4 }, { "seconds", 1.5 },
						{ "only_while_inside", NodePath("A") }, { "event_name", "charged" }, { "data", 1 },
						{ "data_variable", "power" } },
				"Key: E held for 1.5 s beside it sends charged carrying power" },
		{ "TWEventOnSignalAction", { { "node_path", NodePath("../Door") }, { "signal_name", "opened" } },
				"Door's opened sends (pick one)" },
		{ "TWEventOnSignalAction", { { "signal_name", "value_changed" }, { "store_argument_in", "volume" } },
				"value_changed goes into volume" },
	};
	for (const auto &row : cases) {
		CHECK_EQ(test::resource(row.kind, row.settings)->call("summary"), row.summary);
	}
}

// At 60 frames a second the wait lies between 0.1 s and 0.3 s, which is 6 to 18 frames, and the
// check allows one more. Twenty waits that all came out alike would mean that the extra isn't
// drawn anew.
TEST("A wait takes its seconds and a part of the extra, anew each time") {
	int shortest = INT32_MAX;
	int longest = 0;
	for (int i = 0; i < 20; i++) {
		Node *machine = test::doing("TWWaitAction", { { "seconds", 0.1 }, { "random_extra", 0.2 } });
		int frames = 0;
		// The machine is asked before each frame, so the count is of frames that were needed.
		// Stopping at 60 keeps a wait that doesn't end from hanging the test, and 60 then fails
		// the check for the longest.
		for (; frames < 60 && !machine->call("is_finished", 0); frames++) {
			test::play();
		}
		shortest = MIN(shortest, frames);
		longest = MAX(longest, frames);
		memdelete(machine);
	}
	CHECK(shortest >= 6 && longest <= 19 && shortest < longest);
}

// Looking a name up by its text asks for memory too.
TEST("An action that works every frame asks for no memory") {
	// The condition for the check row below, made once and shared by the machines of that row's
	// action.
	const Ref<Resource> is_big = test::resource("TWCompareCondition", { { "first_variable", "it" } });
	const struct {
		const char *kind;
		test::Properties settings;
	} cases[] = {
		{ "TWSetVariableAction", { { "variable_name", "it" }, { "operation", 1 }, { "per_second", true } } },
		{ "TWMathAction", { { "first_variable", "it" }, { "store_in", "it" }, { "per_second", true } } },
		{ "TWSendEventAction", { { "event_name", "Go" } } },
		{ "TWCheckAction", { { "condition", is_big }, { "only_when_it_changes", false } } },
		{ "TWEventOnInputAction", { { "input_action", "Key: E" } } },
		{ "TWEventOnInputAction", { { "run_mode", 0 } } },
		{ "TWGetInputVectorAction", {} },
		{ "TWSetVisibleAction", { { "blink_every", 100 } } },
		{ "TWSetPropertyAction", { { "property", "rotation" }, { "value", 0 } } },
		{ "TWGetPropertyAction", { { "property", "rotation" }, { "store_in", "it" } } },
	};
	test::Reports reports;
	// A script that keeps an input's action to itself is asked each time, and that has its price.
	Object *input = ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/tarnwick_input.gd").ptr();
	// A Dictionary shares its contents when it is copied, so this entry lands in the script's own
	// table. With it there, the control for Key: E is already known when the input rows ask for
	// it.
	Dictionary(input->get("_control_of"))[StringName("Key: E")] = StringName("ui_up");
	// The machines act on the node they sit in, and a ProgressBar has both the visibility and the
	// rotation that rows below work on.
	Node *bar = test::in_tree(test::node("ProgressBar", "Bar"));
	for (const auto &row : cases) {
		// Working every frame is set first and the row's own settings after it, so that a row can
		// still put run_mode back to 0, as one of the input rows does.
		const Ref<Resource> action = test::resource(row.kind, { { "run_mode", 1 } });
		test::with(action.ptr(), row.settings);
		const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(action) } });
		Node *machine = test::machine(
				test::design(Array::make(state), { { "variables", Array::make(test::variable("it", 0.0)) } }));
		test::in_tree(machine, bar);
		// Entering the state and the first frames lie before the count, so memory asked for just
		// once at the start isn't held against the action.
		test::play(3);
		// Sending the notification by hand runs one frame of this machine alone, without the rest
		// of the engine's frame in the count.
		const int count = test::allocations_in([&] { machine->notification(Node::NOTIFICATION_PROCESS); });
		// The kind is put into both texts so that a failure tells which row it was.
		CHECK_EQ(vformat("%s: %d", row.kind, count), vformat("%s: 0", row.kind));
		memdelete(machine);
	}
	// An action that gave up with a warning might well ask for no memory either, so the zeros
	// count for something just when nothing was reported.
	CHECK_EQ(reports.take(), "");
}
