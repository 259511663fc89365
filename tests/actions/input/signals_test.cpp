// Actions that make events of what happens: of an answer that changes, of another node's signal.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

using namespace godot;

namespace {

// A machine with these actions in its one state, and what it has heard since it was last asked.
struct Listener {
	Node *machine;
	PackedStringArray heard;

	explicit Listener(const Array &p_actions) {
		// The state is left only by "FINISHED", so being in "Over" tells a test that the actions
		// have ended, unless it went there itself.
		const Ref<Resource> state = test::state("Listening", { { "FINISHED", "Over" } }, { { "actions", p_actions } });
		machine = test::machine(test::design(Array::make(state, test::state("Over")),
				{ { "variables", Array::make(test::variable("open", false), test::variable("told", Variant())) } }));
		// The callback holds the address of this Listener, so it must not be copied or moved, and
		// must live for as long as the machine may send events.
		machine->connect("event_sent", test::callable([this](const Array &event) {
			heard.push_back(event[0]);
			return Variant();
		}));
		test::in_tree(machine);
	}

	String take() {
		const String taken = String(" ").join(heard);
		heard.clear();
		return taken;
	}
	// Three frames pass, so an action that reports in each frame shows up as three events, and one
	// that reports changes as one at most.
	String after_opening(bool p_open) {
		machine->call("set_value", "open", p_open);
		test::play(3);
		return take();
	}
};

} // namespace

TEST("A check sends each new answer, or every one, and waits for the others if it is told to") {
	const auto check = [](bool waits, const test::Properties &settings) {
		const Ref<Resource> condition = test::resource(
				"TWVariableCondition", { { "variable_name", "open" }, { "test", 6 }, { "wait_for_actions", waits } });
		const Ref<Resource> action = test::resource(
				"TWCheckAction", { { "condition", condition }, { "true_event", "yes" }, { "false_event", "no" } });
		test::with(action.ptr(), settings);
		return action;
	};
	Listener changes(Array::make(check(false, { { "run_mode", 1 }, { "store_in", "told" } })));
	// The first answer counts as new even though "open" was false from the start. The third call
	// changes nothing, so nothing is sent.
	CHECK_EQ(changes.after_opening(false), "no");
	CHECK_EQ(changes.after_opening(true), "yes");
	CHECK_EQ(changes.after_opening(true), "");
	CHECK_EQ(changes.machine->call("get_value", "told"), Variant(true));

	Listener all(Array::make(check(false, { { "run_mode", 1 }, { "only_when_it_changes", false } })));
	test::play();
	// Throws away the answers from before the opening, so that the next line counts only the three
	// frames after it.
	all.take();
	CHECK_EQ(all.after_opening(true), "yes yes yes");

	const Ref<Resource> wait = test::resource("TWWaitAction", { { "seconds", 0.1 } });
	Listener last(Array::make(check(true, {}), wait));
	// The answer is held back while the wait beside it runs. Three frames are too few for its 0.1
	// seconds, and six more are enough.
	CHECK_EQ(last.after_opening(true), "");
	test::play(6);
	CHECK_EQ(last.take(), "yes");
	CHECK_EQ(test::state_of(last.machine), "Over");
}

TEST("Of a signal's arguments the chosen one is kept, and what can't be heard is told") {
	Node *bell = test::in_tree(test::node("Node", "Bell"));
	bell->add_user_signal("rang");
	const auto listen = [](const char *signal, int64_t argument) {
		return test::resource("TWEventOnSignalAction",
				{ { "node_path", NodePath("/root/Bell") }, { "signal_name", signal }, { "argument", argument },
						{ "store_argument_in", "told" } });
	};
	// Arguments are counted from one: of 1, 2, 3 the setting 2 keeps the second. 0 keeps the first
	// as well, while 9 and 12 lie past the end and leave null.
	const std::pair<int64_t, Variant> cases[] = { { 0, 1 }, { 2, 2 }, { 9, Variant() }, { 12, Variant() } };
	for (const auto &[argument, kept] : cases) {
		// The wait keeps the state from being over.
		const Ref<Resource> action = listen("rang", argument);
		Listener listener(Array::make(action, test::resource("TWWaitAction", { { "seconds", 9.0 } })));
		bell->emit_signal("rang", 1, 2, 3);
		CHECK_EQ(listener.machine->call("get_value", "told"), kept);
		// What it listens to now is somebody else's business.
		action->set("signal_name", "ready");
		listener.machine->call("go_to", "Over");
		// Leaving has to undo the connection made on entering. Looked up anew by the changed name,
		// "rang" would stay connected and the count would be 1.
		CHECK_EQ(bell->get_signal_connection_list("rang").size(), 0);
	}

	test::Reports reports;
	// There is no wait here, so reaching "Over" shows that an action with nothing to hear ends
	// instead of holding up its state.
	Listener deaf(Array::make(listen("sang", 1)));
	test::play(2);
	CHECK_EQ(test::state_of(deaf.machine), "Over");
	CHECK(reports.take().contains("Bell has no signal called \"sang\""));
}

TEST("Machines that share a design hear a signal as their own variables say") {
	Node *bell = test::in_tree(test::node("Node", "Bell"));
	bell->add_user_signal("rang");
	const Ref<Resource> action = test::resource("TWEventOnSignalAction",
			{ { "node_path", NodePath("/root/Bell") }, { "signal_name", "rang" }, { "argument_variable", "which" },
					{ "store_argument_in", "told" }, { "event_name", "Rung" } });
	const Ref<Resource> design = test::design(
			Array::make(test::state("Listening", { { "Rung", "Over" } }, { { "actions", Array::make(action) } }),
					test::state("Over")),
			{ { "variables", Array::make(test::variable("which", 1)) } });
	Node *first = test::in_tree(test::machine(design));
	Node *second = test::in_tree(test::machine(design));
	// Set when the machine is already listening, so the number has to be read from the machine as
	// the signal arrives. The action is one shared resource and can't hold it for both.
	second->call("set_value", "which", 2);
	bell->emit_signal("rang", "ding", "dong");
	CHECK_EQ(test::value_in(first, "told"), Variant("ding"));
	CHECK_EQ(test::value_in(second, "told"), Variant("dong"));
	CHECK_EQ(test::state_of(second), "Over");
	CHECK_EQ(bell->get_signal_connection_list("rang").size(), 0);
}
