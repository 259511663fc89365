// The editor's plugin draws a running design from five messages, and asks for three things. Their names, the order of
// what they carry and its types are what it relies on.

#include "support/designs.hpp"
#include "support/editor.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/engine_debugger.hpp>

#include <vector>

using namespace godot;

namespace {

// Runs machines while an editor object records the messages they send, and checks the name, the
// order of the fields and their types. The class adds the two prefixes: requests go out under
// tarnwick_control, reports are looked up under tarnwick. A step is usually bracketed by forget()
// before and take() after, so that a count covers that step alone. Taking doesn't empty the
// record, so the same messages can be taken again until the next forget().
class Editor : public test::Editor {
public:
	void ask(const char *p_what, const Array &p_data) { tell(String("tarnwick_control:") + p_what, p_data); }

	// What came since it last forgot, of one kind.
	std::vector<Array> take(const char *p_name) {
		std::vector<Array> taken;
		for (const Message &message : heard()) {
			if (message.name == String("tarnwick:") + p_name) {
				taken.push_back(message.data);
			}
		}
		return taken;
	}
};

// The third word of the way out of Closed names the variable that stores what the event brings, so
// open sent with Ada moves the machine to Open and leaves opener at Ada.
Ref<Resource> door() {
	const Ref<Resource> closed = test::state("Closed", { { "open", "Open", "opener" } });
	const Ref<Resource> open = test::state("Open", { { "close", "Closed" } });
	return test::design(Array::make(closed, open),
			{ { "variables", Array::make(test::variable("opener", "nobody"), test::variable("strength", 2.5)) } });
}

} // namespace

TEST("The editor hears of states, events and values, field by field") {
	Editor editor;
	Node *machine = test::in_tree(test::machine(door(), "Door"));
	// The path becomes a String here because the messages carry it as text, and the expected
	// arrays below are compared with them field by field.
	const String path = machine->get_path();
	REQUIRE(path == "/root/Door");

	std::vector<Array> states = editor.take("state");
	// The size is required before the first element is read, as indexing an empty vector is
	// undefined.
	REQUIRE(states.size() == 1);
	// The fields are path, new state and previous state. Entering the first state is told like any
	// change, with an empty previous name.
	CHECK_EQ(states[0], Array::make(path, "Closed", ""));

	// Drops what the start told, so that the single state message expected next can only come from
	// the event.
	editor.forget();
	machine->call("send_event", "open", "Ada");
	states = editor.take("state");
	REQUIRE(states.size() == 1);
	CHECK_EQ(states[0], Array::make(path, "Open", "Closed"));
	// A name would compare as equal, but the editor is promised text.
	for (const Editor::Message &message : editor.heard()) {
		for (int64_t i = 0; i < message.data.size(); i++) {
			CHECK(message.data[i].get_type() != Variant::STRING_NAME);
		}
	}

	const std::vector<Array> events = editor.take("events");
	REQUIRE(events.size() == 1);
	// The fields are path, event, data and whether it was broadcast: send_event gives false here,
	// broadcast_everywhere gives true further down.
	CHECK_EQ(events[0], Array::make(path, "open", "Ada", false));

	const std::vector<Array> values = editor.take("values");
	REQUIRE(!values.empty());
	// Only the last message is compared, since their number is left open. Values arrive as text,
	// so the number 2.5 is expected as "2.5".
	CHECK_EQ(values.back(), Array::make(path, test::dictionary({ { "opener", "Ada" }, { "strength", "2.5" } })));

	editor.forget();
	machine->call("broadcast_everywhere", "close");
	REQUIRE(editor.take("events").size() == 1);
	// An event sent without data still fills its third field, with empty text, so that the fourth
	// keeps its place.
	CHECK_EQ(editor.take("events")[0], Array::make(path, "close", "", true));
}

TEST("A watched machine tells of its actions five times a second, and alone of its values") {
	// The five slots below cover each status in turn: this one is off, an empty one follows, plain
	// keeps running, next waits for plain, and done finishes.
	const Ref<Resource> off = test::resource("TWMachineAction", { { "disabled", true } });
	const Ref<Resource> plain = test::resource("TWMachineAction");
	const Ref<Resource> done = test::resource("TWSetVariableAction", { { "variable_name", "n" }, { "value", 1 } });
	const Ref<Resource> next = test::resource("TWMachineAction", { { "wait_for_previous", true } });
	const Ref<Resource> state =
			test::state("Busy", {}, { { "actions", Array::make(off, Variant(), plain, next, done) } });
	const Ref<Resource> busy =
			test::design(Array::make(state), { { "variables", Array::make(test::variable("n", 1)) } });

	// The editor is made before the machines, so it is there to hear them from their start.
	Editor editor;
	Node *watched = test::in_tree(test::machine(busy, "Watched"));
	Node *other = test::in_tree(test::machine(busy, "Other"));
	test::play(30);
	// Nobody is watched yet, and without a watched machine no actions are told, however many
	// frames pass.
	CHECK(editor.take("actions").empty());

	editor.forget();
	editor.ask("watch", Array::make(watched->get_path()));
	// The watch request is answered with the current values at once, before a single frame is
	// played.
	REQUIRE(editor.take("values").size() == 1);
	CHECK_EQ(editor.take("values")[0], Array::make(String(watched->get_path()), test::dictionary({ { "n", "1" } })));

	editor.forget();
	test::play(61);
	const std::vector<Array> reports = editor.take("actions");
	// Five reports are expected from these frames. One more or less is allowed because the first
	// can fall anywhere within the interval.
	CHECK(reports.size() >= 4 && reports.size() <= 6);
	REQUIRE(!reports.empty());
	CHECK_EQ(reports[0][0], Variant(String(watched->get_path())));
	const Array rows = reports[0][1];
	// Five slots give four rows: the empty slot 1 is left out, but the others keep their numbers,
	// so the rows carry 0, 2, 3 and 4.
	REQUIRE(rows.size() == 4);
	// The last is what the action has to say of itself.
	CHECK_EQ(rows[0], Variant(Array::make("Busy", 0, "off", off->call("live_words", watched))));
	CHECK_EQ(rows[1], Variant(Array::make("Busy", 2, "running", plain->call("live_words", watched))));
	CHECK_EQ(rows[2], Variant(Array::make("Busy", 3, "waiting", next->call("live_words", watched))));
	CHECK_EQ(rows[3], Variant(Array::make("Busy", 4, "done", done->call("live_words", watched))));

	editor.forget();
	other->call("set_value", "n", 2);
	test::play(2);
	// While one machine is watched, a change in another stays untold, although both run the same
	// design.
	CHECK(editor.take("values").empty());
	watched->call("set_value", "n", 3);
	test::play(2);
	REQUIRE(editor.take("values").size() == 1);
	CHECK_EQ(editor.take("values")[0][1], Variant(test::dictionary({ { "n", "3" } })));

	// Nobody is watched any more, so everybody tells.
	editor.ask("watch", Array::make(""));
	// Forgets after the request, so that what it may have set off isn't counted with the one
	// change that follows.
	editor.forget();
	other->call("set_value", "n", 4);
	test::play(30);
	CHECK(editor.take("values").size() == 1);
	CHECK(editor.take("actions").empty());
}

TEST("The editor watches a place in the tree, whichever machine stands there") {
	Editor editor;
	test::Reports reports;
	Node *shelf = test::in_tree(test::node("Node", "Shelf"));
	Node *first = test::in_tree(test::machine(door(), "Door"));
	editor.ask("watch", Array::make("/root/Door"));
	// Tells whether the machine is reported now. The first frame lets pending reports out before
	// they are forgotten, and the later frames are enough for an action report to fall due. Values
	// and actions must agree, as a machine that is watched tells of both.
	const auto tells = [&](Node *machine) {
		test::play(1);
		editor.forget();
		machine->call("set_value", "strength", 1.0);
		test::play(15);
		CHECK_EQ(editor.take("values").empty(), editor.take("actions").empty());
		return !editor.take("values").empty();
	};
	CHECK(tells(first));
	first->reparent(shelf);
	CHECK(!tells(first));
	// The first machine now stands under Shelf, so the name Door is free at the root and the new
	// machine gets exactly the watched path.
	CHECK(tells(test::in_tree(test::machine(door(), "Door"))));

	// One that runs outside the tree has no place, and that is no error.
	Node *outside = test::machine(door());
	editor.forget();
	outside->call("start");
	REQUIRE(editor.take("state").size() == 1);
	CHECK_EQ(editor.take("state")[0], Array::make("", "Closed", ""));
	CHECK_EQ(reports.take(), "");
	// No parent owns this node, so the test has to free it.
	memdelete(outside);
}

TEST("Values are told after the frame that changed them, whatever frames the machine gets") {
	Editor editor;
	const Ref<Resource> ticks = test::resource("TWPrintAction", { { "run_mode", 1 } });
	const Ref<Resource> walks = test::resource("TWMoveCharacterAction");
	const Ref<Resource> design = test::design(
			Array::make(test::state("Ticking", {}, { { "actions", Array::make(ticks) } }), test::state("Idle"),
					test::state("Walking", {}, { { "actions", Array::make(walks) } })),
			{ { "variables", Array::make(test::variable("n", 0)) } });
	Node *machine = test::in_tree(test::machine(design), test::in_tree(test::node("CharacterBody2D", "Body")));
	REQUIRE(machine->is_processing());
	// The machine starts in Ticking, so beginning with Idle makes each go_to a real change of
	// state.
	for (const char *state : { "Idle", "Ticking", "Walking" }) {
		machine->call("set_value", "n", 0);
		machine->call("go_to", state);
		test::play(2);
		editor.forget();
		machine->call("set_value", "n", 1);
		// The second write falls in the same frame as the first. One message is expected for both,
		// and it holds the later value.
		machine->call("set_value", "n", state);
		test::play(2);
		const std::vector<Array> values = editor.take("values");
		CHECK_EQ(int(values.size()), 1);
		// The size is checked without ending the test, so an empty list must not be indexed here.
		CHECK_EQ(values.empty() ? Variant() : values[0][1], Variant(test::dictionary({ { "n", state } })));
	}
}

TEST("The editor pauses a machine, steps it and lets it go on") {
	Editor editor;
	const Ref<Resource> a = test::state("A", { { "go", "B" } });
	const Ref<Resource> b = test::state("B", { { "go", "C" } }, { { "pause_here", true } });
	const Ref<Resource> c = test::state("C");
	Node *machine = test::in_tree(test::machine(test::design(Array::make(a, b, c))));
	const Array path = Array::make(machine->get_path());

	editor.ask("pause", path);
	// A paused machine keeps the event instead of acting on it: the state stays A until a step
	// lets it through, and the machine is still paused afterwards.
	machine->call("send_event", "go");
	CHECK_EQ(test::state_of(machine), "A");
	editor.forget();
	editor.ask("step", path);
	CHECK_EQ(test::state_of(machine), "B");
	CHECK(bool(machine->call("is_paused")));

	// A state may ask for the pause itself.
	editor.ask("pause", Array::make(machine->get_path(), false));
	machine->call("go_to", "A");
	editor.forget();
	machine->call("send_event", "go");
	CHECK(bool(machine->call("is_paused")));
	REQUIRE(editor.take("paused").size() == 1);
	// These indexes run over everything heard since forgetting, so they also check that nothing
	// else comes before or between: first the event, then the state it led to, then the pause
	// which that state asked for.
	CHECK_EQ(editor.heard()[0].name, "tarnwick:events");
	CHECK_EQ(editor.heard()[1].name, "tarnwick:state");
	CHECK_EQ(editor.heard()[2].name, "tarnwick:paused");
	CHECK_EQ(editor.take("paused")[0], Array::make(String(machine->get_path()), "B"));
}

// No editor object is made here, and the capture asked about is the one that requests are sent to.
// A machine alone must not register it.
TEST("Without an editor nothing is sent and nobody listens") {
	test::in_tree(test::machine(door()));
	CHECK(!EngineDebugger::get_singleton()->has_capture("tarnwick_control"));
}
