// How a machine runs its design: the order of what it does, told by actions that write down what happens to them.

#include "support/allocations.hpp"
#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/scripts.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/time.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <cmath>
#include <functional>

using namespace godot;

namespace {

// "+fire" as it is entered, "fire" as it is updated, "-fire" as it is exited.
std::string told;

// Clears the record as it hands it over, so each check sees only what was told since the last
// take. The strip drops the space that tell leaves after the last word.
String take_told() {
	const String taken = String::utf8(told.c_str()).strip_edges();
	told.clear();
	return taken;
}

void tell(const String &p_what) {
	// Every word brings its own trailing space, so words can be added in any number and still read
	// as one line.
	told += vformat("%s ", p_what).utf8().get_data();
}

Variant tell_of(const Array &p_arguments) {
	tell(p_arguments[0]);
	return Variant();
}

// What the actions do besides, by their name. Each finishes as it is entered, unless it stays.
using Doing = std::function<void(const String &name, Object *machine, int64_t index)>;
// The scripts look at these three each time they are called, so a test may set, change or clear
// them while a machine runs. The lambdas put here often hold a test's locals by reference, so such
// a hook must be cleared before those locals go.
Doing when_entered;
Doing when_updated;
Doing when_exited;
// The diary's _update passes its delta here just before it calls the updated hook, so when_updated
// can read the time of the very update that it is called in.
double last_delta = 0.0;

// What a script calls with its name, the machine and its index.
test::Function::Body act(Doing &p_doing) {
	// Holds the hook by reference, not by value: the script gets this function once, before any
	// test has run, and must still find whatever a test puts into the hook later.
	return [&p_doing](const Array &arguments) {
		// With no hook set the call does nothing, since an empty std::function can't be called.
		if (p_doing) {
			// It may put another in its place.
			const Doing doing = p_doing;
			// Running the copy keeps the lambda and what it captured alive to its end, even when
			// it sets its own hook to nullptr halfway.
			doing(arguments[0], arguments[1], arguments[2]);
		}
		return Variant();
	};
}

// The order inside each method matters to the tests. An action tells first, then finishes, and
// only then calls its hook, so a hook in when_entered finds the slot already finished unless the
// action stays. An action with a name in watches says that it doesn't need every tick, and names
// that variable as the one to be updated for.
const test::Script diary("res://test/diary.gd", R"(
	extends TWMachineAction
	@export var stays := false
	@export var in_physics := false
	@export var watches := ""
	func _enter(m, index):
		tell.call("+" + display_name)
		if not stays:
			m.finish(index)
		entered.call(display_name, m, index)
	func _update(m, index, delta):
		tell.call(display_name)
		pass_on.call(delta)
		updated.call(display_name, m, index)
	func _exit(m, index):
		tell.call("-" + display_name)
		exited.call(display_name, m, index)
	func _wants_physics():
		return in_physics
	func _needs_every_tick():
		return watches.is_empty()
	func _works_after_finishing():
		return false
	func _variables_to_watch():
		return PackedStringArray() if watches.is_empty() else PackedStringArray([watches])
)",
		{ { "tell", &tell_of }, { "entered", act(when_entered) }, { "updated", act(when_updated) },
				{ "exited", act(when_exited) }, { "pass_on", [](const Array &arguments) {
													 last_delta = arguments[0];
													 return Variant();
												 } } });

// A state and an action that are none of the library's classes, only answer the same names.
const test::Script foreign_state("res://test/foreign_state.gd", R"(
	extends Resource
	var state_name := &""
	var actions := []
	var transitions := []
	var sub_states := []
	var parallel_states := []
	var is_end_state := false
	var pause_here := false
	func inner_starts():
		return sub_states.slice(0, 1)
)");

// It has no call to finish, so its slot goes on being updated until the state is left.
const test::Script foreign_action("res://test/foreign_action.gd", R"(
	extends Resource
	var display_name := "foreign"
	var disabled := false
	var wait_for_previous := false
	var update_interval := 0.0
	func enter(_m, _index):
		tell.call("+" + display_name)
	func update(_m, _index, _delta):
		tell.call(display_name)
	func exit(_m, _index):
		tell.call("-" + display_name)
)",
		{ { "tell", &tell_of } });

// Stands where a fast lane would, and tells of the jobs that are taken from it.
const test::Script foreign_lane("res://test/foreign_lane.gd", R"(
	extends Resource
	func remove(job):
		tell.call("job%d" % job)
)",
		{ { "tell", &tell_of } });

// Says yes when it has been asked before with the same memory.
const test::Script foreign_condition("res://test/foreign_condition.gd", R"(
	extends Resource
	var invert := false
	func check(m, index):
		var memory = m.condition_slot(index)
		var was_asked = "asked" in memory
		memory.asked = true
		return was_asked
)");

// The script has to be set before the properties, because it is the script that declares them; a
// plain Resource has no state_name or actions to write to.
Ref<Resource> foreign(const char *p_script, const test::Properties &p_properties) {
	const Ref<Resource> made = test::resource("Resource");
	made->set_script(ResourceLoader::get_singleton()->load(p_script));
	test::with(made.ptr(), p_properties);
	return made;
}

// As in foreign, the script comes before the properties: stays, in_physics and watches exist only
// once diary.gd is set. A plain action finishes on entry; pass stays() or the property to keep it
// going.
Ref<Resource> action(const char *p_name, const test::Properties &p_properties = {}) {
	const Ref<Resource> made = test::resource("TWMachineAction");
	made->set_script(ResourceLoader::get_singleton()->load("res://test/diary.gd"));
	made->set("display_name", p_name);
	test::with(made.ptr(), p_properties);
	return made;
}

test::Properties stays() {
	return { { "stays", true } };
}

// A state that tells when it is entered and left: its one action has its name.
Ref<Resource> room(
		const char *p_name, std::initializer_list<test::Way> p_ways = {}, const test::Properties &p_properties = {}) {
	const Ref<Resource> made = test::state(p_name, p_ways, p_properties);
	// A test that brings its own actions keeps them. Only a state without any gets the one that
	// tells its name, and since that one stays, a room doesn't finish by itself.
	if (Array(made->get("actions")).is_empty()) {
		made->set("actions", Array::make(action(p_name, stays())));
	}
	return made;
}

Ref<Resource> group(const Array &p_states) {
	return test::resource("TWMachineParallelState", { { "states", p_states } });
}

// The machine starts as it enters the tree, unless its autostart is off, so the first entries are
// already told when this returns.
Node *play(const Ref<Resource> &p_design) {
	return test::in_tree(test::machine(p_design));
}

// Each count is a physics frame followed by an ordinary one, both with the same delta. The tests
// reckon with the default of 0.1 seconds: three frames are 0.3 seconds.
void play_frames(int p_count, double p_delta = 0.1) {
	test::play(p_count, p_delta);
}

// Gives the names in the machine's own order, a state before those inside it and the regions one
// after another, such as "Out Legs Arms".
String active(Node *p_machine) {
	PackedStringArray names;
	const Array states = p_machine->call("active_states");
	for (int64_t i = 0; i < states.size(); i++) {
		names.push_back(Ref<Resource>(states[i])->get("state_name"));
	}
	return String(" ").join(names);
}

// A tween that does nothing but last for the given time. It is made by the tree and bound to no
// node, so only the machine that it is given to can hold it back or end it.
Ref<Tween> tween_of(double p_seconds) {
	const Ref<Tween> tween = test::tree()->create_tween();
	tween->tween_interval(p_seconds);
	return tween;
}

} // namespace

TEST("Outer states are entered first and left last, and each region on its own") {
	// Both Out and the states inside it have a way for "hit", while only Out has one for "leave".
	// That tells apart an event taken inside from one that goes up.
	const Ref<Resource> design = test::design(Array::make(
			room("Out", { { "leave", "Away" }, { "hit", "Away" } },
					{ { "parallel_states",
							Array::make(group(Array::make(room("Legs", { { "hit", "Fall" } }), room("Fall"))),
									group(Array::make(room("Arms", { { "hit", "Drop" } }), room("Drop")))) } }),
			room("Away", { { "deep", "Fall" } })));
	Node *machine = play(design);
	CHECK_EQ(take_told(), "+Out +Legs +Arms");
	CHECK_EQ(active(machine), "Out Legs Arms");

	// Both parts take the event, so the state around them doesn't.
	machine->call("send_event", "hit");
	// Each region makes its whole change, exit and entry, before the next one begins.
	CHECK_EQ(take_told(), "-Legs +Fall -Arms +Drop");
	machine->call("send_event", "leave");
	// Neither Fall nor Drop knows "leave", so it goes up to Out. What is inside is left first,
	// region by region, and Out after it.
	CHECK_EQ(take_told(), "-Fall -Drop -Out +Away");

	// A state inside another is entered on the way to it, the other parts where they start.
	machine->call("send_event", "deep");
	CHECK_EQ(take_told(), "-Away +Out +Fall +Arms");
	CHECK_EQ(test::state_of(machine), "Fall");
	// Out and Fall are both active by now, so asking for either leaves and enters nothing.
	machine->call("go_to", "Out");
	machine->call("go_to", "Fall");
	CHECK_EQ(take_told(), "");
}

TEST("A change in a side region tells of that region, and a state that is active there is no target") {
	// Two ways for the same event: the first leads to Arms, which is active in the other region
	// and so is passed over, and the second is taken.
	const Ref<Resource> legs = room("Legs", { { "hit", "Arms" }, { "hit", "Fall" } });
	Node *machine = play(test::design(Array::make(test::state("Out", {},
			{ { "parallel_states",
					Array::make(group(Array::make(legs, room("Fall"))),
							group(Array::make(room("Arms", { { "drop", "Drop" } }), room("Drop")))) } }))));
	take_told();
	// Writes the change into the same record as the actions, which shows where the signal falls
	// among the exits and entries.
	machine->connect("state_changed", test::callable([](const Array &states) {
		tell(vformat("%s>%s", states[0], states[1]));
		return Variant();
	}));
	machine->call("send_event", "drop", 7);
	// The signal comes between the two: Arms has been left, and Drop isn't entered yet.
	CHECK_EQ(take_told(), "-Arms Arms>Drop +Drop");
	// The current state remains that of the first region, although the change was in the second.
	CHECK_EQ(test::state_of(machine), "Legs");
	// An event that was not sent has no data, so "hit" gives null while "drop" still gives its 7.
	CHECK_EQ(Array::make(machine->call("last_event"), machine->call("event_data", "drop"),
					 machine->call("event_data", "hit"), machine->call("previous_state").stringify()),
			Array::make(StringName("drop"), 7, Variant(), "Arms"));

	// A change that is asked for directly has no event behind it, so the 7 that came with "drop"
	// is no longer the last data. It also makes Arms active again, which the next check needs.
	machine->call("go_to", "Arms");
	CHECK_EQ(machine->call("last_event_data"), Variant());
	take_told();
	machine->call("send_event", "hit");
	CHECK_EQ(take_told(), "-Legs Legs>Fall +Fall");
}

TEST("A state that begins anew remembers nothing but the last answer of a check") {
	// Both answers send the same event, so an event after the restart would show that the check
	// had forgotten its last answer, whichever that was.
	const Ref<Resource> check = test::resource("TWCheckAction",
			{ { "condition", test::resource("TWVariableCondition", { { "variable_name", "step" } }) },
					{ "run_mode", 1 }, { "true_event", "told" }, { "false_event", "told" } });
	Node *machine =
			play(test::design(Array::make(room("A", {}, { { "actions", Array::make(action("A", stays()), check) } }))));
	// Leaves something in the memory of slot 0, which is the staying action; the check has slot 1.
	Dictionary(machine->call("slot", 0))["other"] = 1;
	// This local hides the record of the same name for the rest of the test. It gathers the events
	// that are sent, while take_told still reads the words of the actions.
	PackedStringArray told;
	machine->connect("event_sent", test::callable([&](const Array &sent) {
		told.push_back(sent[0]);
		return Variant();
	}));
	// The listener was connected after the first entry, so it hears only what the restart sets
	// off.
	machine->call("restart_state", machine->get("current_state"));
	CHECK_EQ(take_told(), "+A -A +A");
	CHECK(Dictionary(machine->call("slot", 0)).is_empty() && told.is_empty());
}

TEST("An action that is disabled or taken out while it runs is still exited") {
	const Ref<Resource> off = action("off", stays());
	const Ref<Resource> state = room("A", {}, { { "actions", Array::make(off, action("out", stays())) } });
	Node *machine = play(test::design(Array::make(state)));
	take_told();
	off->set("disabled", true);
	// The running action "out" is replaced by "new" in the list while the machine still holds it
	// in slot 1.
	state->set("actions", Array::make(off, action("new", stays())));
	play_frames(1);
	// In the frame the disabled action rests, the one taken out works on, and the new one isn't
	// entered, for the slots were filled when the state was entered.
	CHECK_EQ(take_told(), "out");
	CHECK_EQ(machine->call("live_rows"),
			Variant(Array::make(Array::make("A", 0, "off", ""), Array::make("A", 1, "running", ""))));
	machine->call("restart_state", state);
	// The exits go to those that had been entered, whatever the list says now. The entry reads the
	// list anew: "off" is disabled, so only "new" begins.
	CHECK_EQ(take_told(), "-off -out +new");
}

TEST("Actions that wait start one after another, each in its own kind of frame") {
	// The row mixes the cases: two and three finish at once, the disabled one between them must
	// not hold up the chain, fast may only start in a physics frame, and free waits for nobody.
	const Ref<Resource> state = test::state("A");
	state->set("actions",
			Array::make(action("one", stays()), action("two", { { "wait_for_previous", true } }),
					action("off", { { "wait_for_previous", true }, { "disabled", true } }),
					action("three", { { "wait_for_previous", true } }),
					action("fast", { { "wait_for_previous", true }, { "in_physics", true }, { "stays", true } }),
					action("free", stays())));
	Node *machine = play(test::design(Array::make(state)));
	CHECK_EQ(take_told(), "+one +free");
	// The chain stands at "one" until this finishes it in its first update.
	when_updated = [](const String &name, Object *machine, int64_t index) {
		if (name == "one") {
			machine->call("finish", index);
		}
	};
	// A physics frame comes before each of the others.
	for (const char *wanted : { "one +two +three free", "+fast free", "fast free" }) {
		// First "one" finishes, so two and three begin within the same ordinary frame, past the
		// disabled action. The next, fast, needs a physics frame, which comes at the start of the
		// second round; its first update follows in the third.
		play_frames(1);
		CHECK_EQ(take_told(), wanted);
	}
	// Both kinds of frames are still needed: fast is updated in the one and free in the other.
	CHECK(machine->is_processing() && machine->is_physics_processing());
	when_updated = nullptr;
}

TEST("Time is gathered until an update is due, and a sleeping machine's clock runs on") {
	const Ref<Resource> state = test::state("A");
	// The interval is no multiple of the 0.1 of a frame, so an update comes late and the rest has
	// to be carried over.
	state->set("actions", Array::make(action("tick", { { "stays", true }, { "update_interval", 0.25 } })));
	Node *machine = play(test::design(Array::make(state, test::state("B"))));
	take_told();
	PackedFloat64Array deltas;
	when_updated = [&](const String &, Object *, int64_t) { deltas.push_back(last_delta); };
	play_frames(6);
	REQUIRE(deltas.size() == 2);
	// Frames bring 0.1, 0.2, 0.3, and the third passes 0.25, so the first delta is 0.3. The 0.05
	// beyond the interval counts towards the next one, which is due after two more frames with a
	// delta of 0.2. Started from nothing again, it would have taken three.
	CHECK(Math::is_equal_approx(deltas[0], 0.3) && Math::is_equal_approx(deltas[1], 0.2));
	when_updated = nullptr;

	machine->call("go_to", "B");
	// Measures what state_time gains over some frames, so the checks don't depend on how long the
	// state had already run.
	const auto time_of = [&](int frames) {
		const double before = machine->call("state_time");
		play_frames(frames);
		return double(machine->call("state_time")) - before;
	};
	// It goes on getting frames for a while, and its time is counted once all the same.
	CHECK(machine->is_processing() && Math::is_equal_approx(time_of(6), 0.6));
	// With no actions in B the machine has stopped asking for frames of either kind, yet
	// state_time goes on below.
	CHECK(!machine->is_processing() && !machine->is_physics_processing());
	CHECK(Math::is_equal_approx(time_of(3), 0.3));
	// From here on the clock must agree with whether the node may process at all, by the tree's
	// pause, its own process mode or that of a parent.
	test::tree()->set_pause(true);
	CHECK_EQ(time_of(2), 0.0);
	// In this mode a node runs on in a paused tree, so its clock does as well.
	machine->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	machine->call("process_mode_changed");
	CHECK(Math::is_equal_approx(time_of(2), 0.2));
	test::tree()->set_pause(false);
	// The tree runs again, but the node itself is switched off. The time spent so must not be
	// added once it is switched on again.
	machine->set_process_mode(Node::PROCESS_MODE_DISABLED);
	CHECK_EQ(time_of(2), 0.0);
	machine->set_process_mode(Node::PROCESS_MODE_INHERIT);
	CHECK(Math::is_equal_approx(time_of(2), 0.2));

	// Carried into a disabled branch, and out of it.
	Node *body = test::in_tree(test::node("Node", "Body"));
	Node *asleep = test::in_tree(test::node("Node", "Asleep", { { "process_mode", Node::PROCESS_MODE_DISABLED } }));
	machine->reparent(body);
	// It is the parent that moves, not the machine, which takes its process mode from whatever
	// lies above it.
	machine->call("move_node", body, asleep);
	CHECK_EQ(time_of(2), 0.0);
	machine->call("move_node", body, test::tree()->get_root());
	CHECK(Math::is_equal_approx(time_of(2), 0.2));

	// The machine's own pause stops the clock too, although the node could still process.
	machine->call("set_paused", true);
	CHECK_EQ(time_of(2), 0.0);
}

TEST("A machine that ticks in physics frames does all its work and counts its time there") {
	Node *machine = play(test::design(Array::make(room("A"))));
	machine->set("physics_tick", true);
	// At 0.1 a frame, 0.15 isn't reached by the first physics frame and is by the second. If
	// ordinary frames counted as well, it would be over after the first round.
	machine->call("finish_after", 0, 0.15);
	play_frames(1);
	// One update and 0.1 seconds for a round that had a frame of each kind: the ordinary one added
	// nothing.
	CHECK_EQ(take_told(), "+A A");
	CHECK_EQ(machine->call("state_time"), Variant(0.1));
	CHECK(!bool(machine->call("is_finished", 0)));
	play_frames(1);
	CHECK(bool(machine->call("is_finished", 0)));
}

TEST("FINISHED goes up until a state has a use for it") {
	const test::Properties ends = { { "is_end_state", true } };
	// Inner has a way for FINISHED and its only action finishes at once, so by the end of the
	// start the region has already moved on to Last.
	const Ref<Resource> inner = test::state("Inner", { { "FINISHED", "Last" } });
	inner->set("actions", Array::make(action("work")));
	const Ref<Resource> last = test::state("Last", {}, ends);
	last->set("actions", Array::make(action("end", stays())));
	// The other regions must not hold Outer back: one rests in an end state from the start, and
	// one has no states at all.
	const Ref<Resource> outer = test::state("Outer", { { "FINISHED", "Next" } },
			{ { "parallel_states",
					Array::make(group(Array::make(inner, last)), group(Array::make(test::state("Idle", {}, ends))),
							group(Array())) } });
	Node *machine = play(test::design(Array::make(outer, test::state("Next"))));
	CHECK_EQ(active(machine), "Outer Last Idle");
	PackedStringArray finished;
	machine->connect("state_finished", test::callable([&](const Array &arguments) {
		finished.push_back(Ref<Resource>(arguments[0])->get("state_name"));
		return Variant();
	}));
	// Finishes the action of Last. Last has no way for FINISHED, but it is an end state, and as
	// Idle has ended too, Outer counts as finished and goes to Next.
	machine->call("finish", 0);
	CHECK_EQ(test::state_of(machine), "Next");
	// Next has no actions and so finishes as it is entered. Idle is missing because it finished
	// before the listener was connected.
	CHECK_EQ(String(" ").join(finished), "Last Outer Next");
	take_told();
}

TEST("A state left in the middle of its own entry enters nothing more") {
	// Sub lies inside A and would be entered after A's own actions, so it shows that the entry
	// ends at the jump.
	const Ref<Resource> both = test::state("A", { { "out", "B" } }, { { "sub_states", Array::make(room("Sub")) } });
	both->set("actions", Array::make(action("first"), action("jump"), action("never")));
	when_entered = [](const String &name, Object *machine, int64_t) {
		if (name == "jump") {
			machine->call("send_event", "out");
		}
	};
	Node *machine = play(test::design(Array::make(both, room("B"))));
	// Those that were entered are exited, in the same order. The action "never" and the room Sub
	// were not reached, so they are told neither of an entry nor of an exit.
	CHECK_EQ(take_told(), "+first +jump -first -jump +B");
	CHECK_EQ(test::state_of(machine), "B");
	when_entered = nullptr;
}

TEST("What an exit action asks for waits until the state is left, and takes the place of the change") {
	// Each case is asked for while A is being left for B. After a stop the machine is in no state,
	// and after a start it begins in A again, in both cases without entering B.
	struct {
		const char *method;
		Array arguments;
		const char *then;
		const char *state;
	} const cases[] = {
		{ "stop", Array(), "-A", "" },
		{ "start", Array(), "-A +A", "A" },
		{ "go_to", Array::make("C"), "-A +B", "B" },
		{ "send_event", Array::make("other"), "-A +B", "B" },
	};
	for (const auto &wanted : cases) {
		Node *machine = play(
				test::design(Array::make(room("A", { { "go", "B" } }), room("B", { { "other", "C" } }), room("C"))));
		take_told();
		when_exited = [&](const String &, Object *asked, int64_t) {
			// Cleared first, so that the request is made once and a later exit doesn't repeat it.
			// The wanted case can still be read, since act runs a copy of this lambda.
			when_exited = nullptr;
			asked->callv(wanted.method, wanted.arguments);
		};
		machine->call("send_event", "go");
		CHECK_EQ(take_told(), wanted.then);
		CHECK_EQ(test::state_of(machine), wanted.state);
	}
}

TEST("A paused machine keeps its events, each for itself, and one step works off what waits") {
	const Ref<Resource> design =
			test::design(Array::make(room("A", { { "flip", "B" } }), room("B", { { "flip", "A" } })));
	// Far fewer than the nine events that will wait, so the limit would stop the machine if it
	// counted them all as one chain.
	design->set("loop_increment_limit", 5);
	Node *machine = play(design);
	machine->call("set_paused", true);
	CHECK(!machine->is_processing());
	for (int i = 0; i < 9; i++) {
		// The number goes along as data and shows later which event was the last to be taken.
		machine->call("send_event", "flip", i);
	}
	play_frames(2);
	// Frames that pass during the pause neither update the action nor take any of the events.
	CHECK_EQ(take_told(), "+A");
	machine->call("step_once");
	// Nine flips from A are an odd number, so they end in B.
	CHECK_EQ(test::state_of(machine), "B");
	CHECK(bool(machine->call("is_paused")));
	machine->call("send_event", "flip", 10);
	// The step took the events 0 to 8. The new one has to wait, as the machine is still paused
	// after a step.
	CHECK_EQ(machine->call("last_event_data"), Variant(8));
	machine->call("set_paused", false);
	// Ending the pause takes the waiting event at once, without a frame, and the tenth flip leads
	// back to A.
	CHECK_EQ(machine->call("last_event_data"), Variant(10));
	CHECK_EQ(test::state_of(machine), "A");
	take_told();
}

TEST("An event that waited is still that of the state and the node that sent it") {
	Node *machine = play(test::design(Array::make(test::state("Out", {},
			{ { "parallel_states",
					Array::make(group(Array::make(room("Legs", { { "FINISHED", "Fall" } }), room("Fall"))),
							group(Array::make(room("Arms", { { "FINISHED", "Drop" } }), room("Drop")))) } }))));
	Node *sender = test::in_tree(test::node("Node", "Sender"));
	// Arms pauses the machine before it sends, so its FINISHED has to wait. Legs has a way for the
	// same event and comes first, so the machine must remember which state the event came from.
	when_updated = [&](const String &name, Object *sending, int64_t) {
		if (name == "Arms") {
			sending->call("set_paused", true);
			sending->call("note_sender", "FINISHED", sender);
			sending->call("send_event", "FINISHED");
		}
	};
	play_frames(1);
	// Names another sender for the same event before the first is taken. The waiting event must
	// keep the one that was noted when it was sent.
	machine->call("note_sender", "FINISHED", machine);
	machine->call("set_paused", false);
	CHECK_EQ(active(machine), "Out Legs Drop");
	CHECK_EQ(machine->call("last_event_sender"), Variant(sender));
	when_updated = nullptr;
}

TEST("Events that waited aren't lost when it is an exit action that ends the pause") {
	Node *machine = play(test::design(Array::make(room("A"), room("B", { { "go", "C" } }), room("C"))));
	machine->call("set_paused", true);
	machine->call("send_event", "go");
	// Ends the pause while A is being left, when the machine is between two states and "go" is
	// still waiting.
	when_exited = [](const String &, Object *leaving, int64_t) { leaving->call("set_paused", false); };
	machine->call("go_to", "B");
	// Only B has a way for "go". Taken during A's exit, the event would have found no use and the
	// machine would have stayed in B.
	CHECK_EQ(test::state_of(machine), "C");
	when_exited = nullptr;
}

TEST("A single step is a frame of each kind, for waits and tweens too") {
	const Ref<Resource> state = test::state("A");
	state->set("actions",
			Array::make(action("one", stays()),
					action("fast", { { "wait_for_previous", true }, { "in_physics", true }, { "stays", true } })));
	Node *machine = play(test::design(Array::make(state)));
	machine->call("set_paused", true);
	// Shorter than the sixtieth of a second that a step lasts, so one step is enough to end it.
	const Ref<Tween> tween = tween_of(0.01);
	machine->call("keep_tween", 0, tween);
	when_updated = [](const String &, Object *stepped, int64_t index) { stepped->call("finish", index); };
	machine->call("step_once");
	// The ordinary part of the step updates "one", which finishes, and the physics part then
	// enters "fast", all in a single step.
	CHECK_EQ(take_told(), "+one one +fast");
	// Two kinds of frames were played, but the clock moves on by one step and not by two.
	CHECK(Math::is_equal_approx(double(machine->call("state_time")), 1.0 / 60.0));
	// A tween says 0 here once it has finished.
	CHECK_EQ(tween->get_loops_left(), 0);
	when_updated = nullptr;

	// The engine complains of a tween that is played after its end.
	test::Reports reports;
	machine->call("set_paused", false);
	CHECK_EQ(reports.take(), "");
}

TEST("A state that finished while its machine was paused moves on with the next step") {
	// The action has already called finish when this hook runs, so the state is finished while its
	// machine is paused, and FINISHED is still to be dealt with.
	when_entered = [](const String &name, Object *machine, int64_t) {
		if (name == "pause") {
			machine->call("set_paused", true);
		}
	};
	const Ref<Resource> state = test::state("A", { { "FINISHED", "B" }, { "go", "C" } });
	state->set("actions", Array::make(action("pause")));
	const Ref<Resource> design = test::design(Array::make(state, room("B", { { "go", "D" } }), room("C"), room("D")));
	Node *machine = play(design);
	play_frames(1);
	CHECK_EQ(test::state_of(machine), "A");
	// Two things are in doubt here: that the frames of the pause didn't move the state on, and
	// that the step does.
	machine->call("step_once");
	CHECK_EQ(test::state_of(machine), "B");

	// It had finished before the event came.
	machine = play(design);
	machine->call("send_event", "go");
	machine->call("set_paused", false);
	// FINISHED is older than "go", so it comes first: from A to B, and from there "go" leads to D.
	// The other way round, "go" would have led from A to C.
	CHECK_EQ(test::state_of(machine), "D");
	when_entered = nullptr;
	take_told();
}

TEST("An action may step its machine in the middle of anything") {
	const Ref<Resource> inner = test::state("Inner");
	// The empty places in both lists are there on purpose: the machine has to pass over them on
	// entry and in updates, with a step in the middle as well.
	inner->set("actions", Array::make(Variant(), action("in", stays())));
	const Ref<Resource> state = test::state("A", {}, { { "sub_states", Array::make(inner) } });
	state->set("actions",
			Array::make(action("one", stays()), Variant(), action("two", stays()), action("three", stays())));
	const auto step_once = [](const String &name, Object *stepped, int64_t index) {
		if (name == "one") {
			// Both hooks are cleared before the step, or the work that it does could come back
			// here and step again.
			when_entered = nullptr;
			when_updated = nullptr;
			stepped->call("finish", index);
			stepped->call("step_once");
		}
	};
	when_entered = step_once;
	Node *machine = play(test::design(Array::make(state)));
	// The step falls into the entry of the first action. It neither updates what is only half
	// entered nor enters anything twice, and the entry then goes on to its end.
	CHECK_EQ(take_told(), "+one +two +three +in");
	memdelete(machine);

	machine = play(test::design(Array::make(state)));
	take_told();
	when_updated = step_once;
	play_frames(1);
	// While "one" is being updated, the step plays a frame of its own: "two three in", with "one"
	// already finished. Then the frame that was interrupted goes on with the same three.
	CHECK_EQ(take_told(), "one two three in two three in");
}

TEST("States that lead straight back to one another stop the machine") {
	// Neither state has any actions, so each finishes on entry and leads straight to the other,
	// with no frame between them.
	Node *machine = play(test::design(
			Array::make(test::state("A", { { "FINISHED", "B" } }), test::state("B", { { "FINISHED", "A" } }))));
	CHECK(!bool(machine->call("is_running")));

	// One that goes round on purpose says so.
	const Ref<Resource> state = test::state("A", { { "again", "A" } });
	state->set("actions", Array::make(action("loop")));
	int rounds = 0;
	when_entered = [&](const String &, Object *looping, int64_t) {
		// Reports a total of 200 to the machine, which lets the rounds go on although all of them
		// happen within one entry. The first entry is round one, so "again" is sent 199 times.
		looping->call("progress_made", test::tree(), 200);
		if (++rounds < 200) {
			looping->call("send_event", "again");
		}
	};
	machine = play(test::design(Array::make(state)));
	CHECK_EQ(rounds, 200);
	CHECK(bool(machine->call("is_running")));

	// One that has another round to go after each may come to an end, or never.
	for (const int last : { 3500, 1000000 }) {
		rounds = 0;
		when_entered = [&](const String &, Object *looping, int64_t) {
			// The total grows by one with each round, so there seems to be just one more to go
			// each time. Even with a limit of 10 the machine must bear this for 3500 rounds, but
			// not for a million.
			looping->call("progress_made", test::tree(), ++rounds);
			if (rounds < last) {
				looping->call("send_event", "again");
			}
		};
		machine = play(test::design(Array::make(state), { { "loop_increment_limit", 10 } }));
		CHECK_EQ(bool(machine->call("is_running")), last == 3500);
	}

	// One may have more to do when it is begun again, such as a row of things after a shorter one.
	rounds = 0;
	when_entered = [&](const String &, Object *looping, int64_t) {
		// The first three rounds speak of 3 and the later ones of 6000, so the larger total has to
		// count as soon as it is named.
		looping->call("progress_made", test::tree(), rounds < 3 ? 3 : 6000);
		if (++rounds < 6000) {
			looping->call("send_event", "again");
		}
	};
	CHECK(bool(play(test::design(Array::make(state)))->call("is_running")));

	// One that is begun anew for ever never ends either, unless it lies in another that does.
	for (const bool lies_in_another : { false, true }) {
		rounds = 0;
		when_entered = [&](const String &, Object *looping, int64_t) {
			// Rounds 0, 5, 10 and so on up to 9995 make 2000 new beginnings, just the total that
			// is reported for the outer row. Without it there is only a row of 5 that is begun
			// again and again, and the machine has to stop.
			if (lies_in_another && rounds % 5 == 0) {
				looping->call("progress_made", looping, 2000);
			}
			looping->call("progress_made", test::tree(), 5);
			if (++rounds < 10000) {
				looping->call("send_event", "again");
			}
		};
		machine = play(test::design(Array::make(state)));
		CHECK_EQ(bool(machine->call("is_running")), lies_in_another);
	}
	when_entered = nullptr;
	take_told();

	// As long a list as there is, within one frame.
	const Ref<Resource> next = test::state("Next", { { "Next", "Work" }, { "Done", "End" } });
	// Each turn leads to Work, which has no actions and so comes straight back by FINISHED. That
	// makes some 10000 changes before play returns, and the machine must reach End and not be
	// stopped.
	next->set(
			"actions", Array::make(test::resource("TWRepeatAction", { { "times", 5000 }, { "again_event", "Next" } })));
	machine =
			play(test::design(Array::make(next, test::state("Work", { { "FINISHED", "Next" } }), test::state("End"))));
	CHECK_EQ(test::state_of(machine), "End");
}

TEST("Events that lead on and on stop a machine before they use up the stack") {
	test::Reports reports;
	// The limit is set so high that it can't be what stops the machine; only the depth of the
	// calls is left.
	Node *machine = play(
			test::design(Array::make(test::state("A", { { "again", "A" } })), { { "loop_increment_limit", 1000000 } }));
	// The signal brings two arguments, which unbind drops, so that send_event gets just "again".
	// Since it is sent from within the change, each change lies one call deeper than the one
	// before.
	machine->connect("state_changed", Callable(machine, "send_event").bind("again").unbind(2));
	machine->call("send_event", "again");
	CHECK(!bool(machine->call("is_running")));
	CHECK(reports.take().begins_with("Machine on Machine has stopped before it entered A: events have led"));

	// Also from one machine to the next, though none of them changes more than once.
	const Ref<Resource> domino = test::design(Array::make(test::state("Up", { { "push", "Down" } }), room("Down")));
	// Only Down has an action, so this runs once for each machine: it builds another one inside
	// the entry and pushes that too. The depth has to be counted across machines, since a count
	// for each would not get beyond one.
	when_entered = [&](const String &, Object *, int64_t) { play(domino)->call("send_event", "push"); };
	play(domino)->call("send_event", "push");
	CHECK(reports.take().contains("has stopped before it entered"));
	when_entered = nullptr;
}

TEST("Forwarders hear every event first and may keep it") {
	Node *machine = play(test::design(Array::make(room("A", { { "go", "B" } }), room("B"))));
	String heard;
	const auto forwarder = [&](const char *name, bool keeps) {
		// The name and the answer are copied, because the parameters are gone when the callable
		// runs; what was heard goes to the test's own string.
		return test::callable([&heard, name, keeps](const Array &arguments) {
			heard += name + String(arguments[0]) + " ";
			return Variant(keeps);
		});
	};
	// Held in a variable because the same callable is needed again to take it off.
	const Callable keeper = forwarder("1", true);
	machine->call("add_forwarder", keeper);
	machine->call("add_forwarder", forwarder("2", false));
	machine->call("send_event", "go");
	// The second still hears the event after the first has kept it, and only then is it withheld
	// from the states, so the machine remains in A.
	CHECK_EQ(heard, "1go 2go ");
	CHECK_EQ(test::state_of(machine), "A");
	machine->call("remove_forwarder", keeper);
	machine->call("send_event", "go");
	CHECK_EQ(test::state_of(machine), "B");
	take_told();
}

TEST("A broken design is told of or passed over") {
	test::Reports reports;
	const Ref<Resource> loop = room("Loop");
	// The state now holds a reference to itself, so it has to be taken out of its own list again
	// before it can be freed.
	loop->set("sub_states", Array::make(loop));
	Node *machine = play(test::design(Array::make(loop)));
	CHECK_EQ(take_told(), "+Loop");
	CHECK_EQ(reports.take(), "The state Loop lies inside itself, so the machine leaves it out there.");

	// By way of another, and only since the machine began.
	const Ref<Resource> inner = room("Inner", { { "again", "Inner" } });
	loop->set("sub_states", Array());
	// The empty group and the empty state are to be passed over without a word; only the loop is
	// worth a report.
	loop->set("parallel_states", Array::make(Variant(), group(Array::make(Variant(), inner))));
	machine = play(test::design(Array::make(loop)));
	// Closes the circle while the machine is already in it, so the check made at the start can't
	// have seen it.
	inner->set("sub_states", Array::make(loop));
	machine->call("send_event", "again");
	// Inner is entered anew, but not the Loop that lies in it now, for Loop is already active
	// around it.
	CHECK_EQ(take_told(), "+Loop +Inner -Inner +Inner");
	machine->call("start");
	CHECK_EQ(take_told(), "-Inner -Loop +Loop +Inner");
	CHECK_EQ(reports.take(), "The state Loop lies inside itself, so the machine leaves it out there.");
	// They would never be freed.
	inner->set("sub_states", Array());

	// The first way leads to a state that doesn't exist, so the second one for the same event is
	// tried, and it leads back to Odd itself.
	const Ref<Resource> odd = test::state("Odd", { { "go", "Nowhere" }, { "go", "Odd" } });
	odd->set("actions", Array::make(Variant(), action("one", stays())));
	odd->set("transitions", Array(odd->get("transitions")) + Array::make(Variant()));
	machine = play(test::design(Array::make(odd, Variant())));
	machine->call("send_event", "go");
	CHECK_EQ(take_told(), "+one -one +one");

	// Never begun, but told to go on.
	machine = test::in_tree(test::node("TWMachine", "Machine", { { "autostart", false } }));
	// Nothing has been started yet and there is no object to count for, but the call has to be
	// borne.
	machine->call("progress_made", Variant(), 3);
	machine->call("_core_resume", Array::make(room("A")));
	CHECK_EQ(take_told(), "+A");

	// The design goes while its machine runs on.
	machine = play(test::design(Array::make(room("A", { { "go", "B" } }), room("B"))));
	// All three places that the states could be read from are emptied. The change to B still
	// works, as the machine goes by what it took over when it began.
	machine->set("template", Variant());
	machine->set("states", Array());
	machine->set("initial_state", Variant());
	machine->call("send_event", "go");
	CHECK_EQ(take_told(), "+A -A +B");

	// A start state that was pasted stands for the listed one of its name.
	const Ref<Resource> design = test::design(Array::make(room("A"), room("B")));
	// This B is another resource with no actions, so "+B" can only come from the listed room of
	// that name.
	design->set("initial_state", test::state("B"));
	play(design);
	CHECK_EQ(take_told(), "+B");
}

TEST("A transition that is changed while its machine runs counts at once") {
	const Ref<Resource> start = room("A", { { "go", "B" } });
	Node *machine =
			play(test::design(Array::make(start, room("B", { { "back", "A" } }), room("C", { { "back", "A" } }))));
	Node *sender = test::in_tree(test::machine(test::design(Array::make(test::state("Only")))));
	// The transition itself and not a copy, so what is set on it below changes the way that the
	// running machine uses.
	Object *way = Array(start->get("transitions"))[0];
	machine->call("send_event", "go");
	machine->call("send_event", "back");
	// The way has been taken once by now, so whatever the machine has remembered of it must give
	// way to the new target.
	way->set("to_state", "C");
	machine->call("send_event", "go");
	machine->call("send_event", "back");
	CHECK_EQ(take_told(), "+A -A +B -B +A -A +C -C +A");

	way->set("event", "leap");
	// The old name leads nowhere any more, while the new one has to be found even by a broadcast
	// from another machine.
	machine->call("send_event", "go");
	CHECK_EQ(take_told(), "");
	test::play();
	take_told();
	sender->call("broadcast_everywhere", "leap");
	CHECK_EQ(take_told(), "-A +C");
}

TEST("A slot is finished by what it was given last, and by nothing once its state was left") {
	const Ref<Resource> state = test::state("A", { { "FINISHED", "B" } });
	state->set("actions", Array::make(action("one", stays()), action("two", stays())));
	const Ref<Resource> design = test::design(Array::make(state, room("B", { { "back", "A" } })));
	String called;
	// Gives a callable that adds its name to the list, which shows whose wait really came to its
	// end.
	const auto note = [&](const char *name) {
		return test::callable([&called, name](const Array &) {
			called += name;
			return Variant();
		});
	};
	Callable late;
	when_entered = [&](const String &name, Object *entered, int64_t) {
		if (name == "one") {
			// Both waits are for slot 0, and the second takes the place of the first.
			entered->call("finish_after", 0, 0.15, note("first "));
			entered->call("finish_after", 0, 0.35, note("second "));
		} else if (name == "two") {
			late = entered->call("finisher", 1);
		}
	};
	Node *machine = play(design);
	// The finisher takes any arguments and ignores them, so it can be connected to any signal. It
	// finishes slot 1 and leaves only the wait in slot 0.
	late.call("any", "arguments");
	// After 0.3 seconds the first wait of 0.15 would be long over, but it was replaced. After 0.5
	// the second one of 0.35 is over too, and the state moves on.
	play_frames(3);
	CHECK_EQ(test::state_of(machine), "A");
	play_frames(2);
	CHECK_EQ(test::state_of(machine), "B");
	CHECK_EQ(called, "second ");

	machine->call("send_event", "back");
	// Keeps the finisher of this visit, since the next entry puts a new one into late. Called
	// after A was left and entered again, it must not touch the same slot of the new visit.
	const Callable of_last_time = late;
	machine->call("go_to", "B");
	machine->call("send_event", "back");
	of_last_time.call();
	CHECK(!bool(machine->call("is_finished", 1)));
	// The callable says yes to whatever it is asked about. One wait is counted and not two, as the
	// second had replaced the first, and being ended early still finishes its slot.
	CHECK_EQ(machine->call("cancel_timeouts", test::callable([](const Array &) { return Variant(true); })), Variant(1));
	CHECK(bool(machine->call("is_finished", 0)));
	when_entered = nullptr;
	take_told();
}

TEST("A slot's tweens stand still with the machine and end with the state, and the last it was given finishes it") {
	Node *machine = play(test::design(Array::make(room("A", { { "FINISHED", "B" } }), room("B"))));
	const Ref<Tween> stray = tween_of(9.0);
	// The room has a single action, so there is no slot 1 to hold the tween, and it is ended at
	// once.
	machine->call("keep_tween", 1, stray);
	CHECK(!stray->is_valid());

	const Ref<Tween> kept = tween_of(9.0);
	machine->call("keep_tween", 0, kept);
	// Of the two tweens for one slot the later one counts, as with finish_after. The first alone
	// would have finished the slot within the first three frames.
	machine->call("finish_with_tween", 0, tween_of(0.15));
	machine->call("finish_with_tween", 0, tween_of(0.35));
	play_frames(3);
	machine->call("set_paused", true);
	// These frames must not count: 0.3 seconds before the pause and 0.1 after it make the 0.4 that
	// passes 0.35, so the state is left in the very last frame.
	play_frames(3);
	machine->call("set_paused", false);
	CHECK(test::state_of(machine) == "A" && kept->is_running());
	play_frames(1);
	CHECK(test::state_of(machine) == "B" && !kept->is_valid());
}

TEST("A wait that is asked for outside the tree takes its whole time inside") {
	Node *machine = test::machine(test::design(Array::make(room("A", { { "FINISHED", "B" } }), room("B"))));
	machine->call("start");
	machine->call("finish_after", 0, 0.25);
	// Half a second outside the tree is twice the wait, and yet none of it counts. Inside, 0.2 is
	// too little and the third frame makes it 0.3.
	play_frames(5);
	test::in_tree(machine);
	play_frames(2);
	CHECK_EQ(test::state_of(machine), "A");
	play_frames(1);
	CHECK_EQ(test::state_of(machine), "B");
}

TEST("A resting slot costs no frames, and lets go of whatever it waited for") {
	Node *bell = test::in_tree(test::node("Node", "Bell"));
	Node *gone = test::node("Node", "Gone");
	// Each waker is an object and the name of a signal. One of the objects is freed before the
	// machine sees the list and the last entry is empty; both have to be passed over.
	const Array wakers = Array::make(
			Array::make(bell, "renamed"), Array::make(bell, "tree_exited"), Array::make(gone, "renamed"), Variant());
	memdelete(gone);
	const Ref<Resource> design = test::design(Array::make(room("A")));
	when_entered = [&](const String &, Object *resting, int64_t index) { resting->call("rest_until", index, wakers); };
	Node *machine = play(design);
	CHECK(bool(machine->call("is_resting", 0)) && !machine->is_processing());
	// One signal is enough to wake the slot, and then the connections to the others have to go as
	// well.
	bell->emit_signal("renamed");
	CHECK(!bell->has_connections("renamed") && !bell->has_connections("tree_exited"));
	play_frames(1);
	// Once awake, the slot is updated again with the next frame.
	CHECK_EQ(take_told(), "+A A");
	machine->call("start");
	machine->call("stop");
	// The second start let the slot rest anew, so the stop must cut those connections too, though
	// nothing has rung.
	CHECK(!bell->has_connections("renamed"));
	take_told();

	const Ref<Resource> lane = foreign("res://test/foreign_lane.gd", {});
	// With a lane and job 4 the slot rests, so there is no update, and the job is taken from the
	// lane before the exit. A job of -1 is none: the slot doesn't rest and is updated as usual.
	// With no lane it rests all the same, and there is nothing to take the job from.
	struct {
		Variant lane;
		int job;
		const char *told;
	} const cases[] = { { lane, 4, "+A job4 -A" }, { lane, -1, "+A A -A" }, { Variant(), 4, "+A -A" } };
	for (const auto &wanted : cases) {
		when_entered = [&](const String &, Object *resting, int64_t index) {
			resting->call("rest_in_lane", index, wanted.lane, wanted.job);
		};
		machine->call("start");
		play_frames(1);
		machine->call("stop");
		CHECK_EQ(take_told(), wanted.told);
	}
	when_entered = nullptr;
}

TEST("A press isn't taken again by the state that it led to") {
	Node *machine = play(test::design(Array::make(room("A"), room("B"))));
	machine->call("use_press", "jump");
	// The state that used the press may go on asking for it; it counts as used up only for the
	// state that follows.
	CHECK(!bool(machine->call("press_already_used", "jump")));
	machine->call("go_to", "B");
	CHECK(bool(machine->call("press_already_used", "jump")) && !bool(machine->call("press_already_used", "fire")));
	// The mark lasts no longer than the frame, so the next real press of the same name is heard.
	play_frames(1);
	CHECK(!bool(machine->call("press_already_used", "jump")));
}

TEST("A condition is asked with the memory of the slot, or with the one that is brought") {
	Node *machine = play(test::design(Array::make(room("A"))));
	const Ref<Resource> asked_before = foreign("res://test/foreign_condition.gd", {});
	CHECK(!bool(machine->call("ask", asked_before, 0)));
	// The first question left its mark in the memory of the slot, and this one finds it.
	CHECK(bool(machine->call("ask", asked_before, 0)));
	CHECK(Dictionary(machine->call("slot", 0)).has("asked"));
	// While a question is asked, condition_slot gives the memory that goes with it; at other times
	// what it gives is empty, even though the slot itself holds "asked".
	CHECK(Dictionary(machine->call("condition_slot", 0)).is_empty());
	// A memory that is brought along stands in for that of the slot, and a new one has not seen
	// the question yet.
	CHECK(!bool(machine->call("ask", asked_before, 0, Dictionary())));
	asked_before->set("invert", true);
	// The script's check doesn't look at invert, so it is the machine's ask that turns its yes
	// into a no.
	CHECK(!bool(machine->call("ask", asked_before, 0)));

	const Ref<Resource> has_changed = test::resource("TWVariableChangedCondition", { { "variable_name", "step" } });
	// A Dictionary is shared and not copied when it is passed, so the condition can write into
	// this one although the variable is constant.
	const Dictionary record;
	// The first question only notes the value and so answers no, once for each of the two
	// memories.
	CHECK(!bool(machine->call("ask", has_changed, 0, record)) && !bool(machine->call("ask", has_changed, 0)));
	machine->call("set_value", "step", 1);
	CHECK(!bool(machine->call("ask", has_changed, 0, Dictionary())));
	// Each memory compares for itself, so the answer to the first doesn't use up the change for
	// the second.
	CHECK(bool(machine->call("ask", has_changed, 0, record)) && bool(machine->call("ask", has_changed, 0)));
}

TEST("The time that machines take is added up, work within work once") {
	Node *machine = play(test::design(Array::make(room("A", { { "go", "A" } }))));
	Time *time = Time::get_singleton();
	machine->call("set_measuring", true);
	// Sends the event from within an update, so the change and its slow entry are work inside work
	// that is already being measured.
	when_updated = [](const String &, Object *measured, int64_t) { measured->call("send_event", "go"); };
	when_entered = [&](const String &, Object *, int64_t) {
		// Uses up two milliseconds by the clock. The hook is set after the machine was started, so
		// the first entry isn't slowed.
		for (const uint64_t until = time->get_ticks_usec() + 2000; time->get_ticks_usec() < until;) {
		}
	};
	const uint64_t began = time->get_ticks_usec();
	play_frames(1);
	machine->set("physics_tick", true);
	play_frames(1);
	const int64_t passed = time->get_ticks_usec() - began;
	const int64_t all = machine->call("get_measured_usec");
	const int64_t in_physics = machine->call("get_measured_physics_usec");
	// Each of the two frames holds one slow entry, so the physics part has at least 2000 and the
	// whole at least 2000 more. If the inner work were added to the outer again, the sum would
	// come out greater than the time that passed.
	CHECK(in_physics >= 2000 && all >= in_physics + 2000 && all <= passed);
	when_updated = when_entered = nullptr;
}

TEST("Whoever finishes a slot, its state goes on") {
	// The second action waits for the first, so the state can finish only when something finishes
	// slot 0.
	const auto state = [](const char *name) {
		const Ref<Resource> made = test::state(name, { { "FINISHED", "B" } });
		made->set("actions", Array::make(action("one", stays()), action("two", { { "wait_for_previous", true } })));
		return made;
	};
	const Ref<Resource> by_another = state("A");
	by_another->set("actions", Array(by_another->get("actions")) + Array::make(action("other")));
	when_entered = [](const String &name, Object *machine, int64_t) {
		if (name == "other") {
			machine->call("finish", 0);
		}
	};
	Node *machine = play(test::design(Array::make(by_another, room("B"))));
	play_frames(1);
	// The last action finishes the first, which lets "two" begin. With that everything has
	// finished, and the exits go by the order of the slots and not by that of the entries.
	CHECK_EQ(take_told(), "+one +other +two -one -two -other +B");

	// By a script's own action that has waited for something, in a state within one whose own first action goes on.
	when_entered = nullptr;
	const Ref<Resource> inner = test::state("Inner", { { "FINISHED", "Next" } });
	inner->set("actions", Array::make(action("patient", stays())));
	const Ref<Resource> outer = test::state("Outer");
	outer->set("actions", Array::make(test::resource("TWWaitAction", { { "seconds", 10.0 } })));
	outer->set("sub_states", Array::make(inner, test::state("Next")));
	machine = play(test::design(Array::make(outer)));
	// Both Outer and Inner have a first action. The call comes from outside any action and has to
	// mean that of Inner, while Outer's wait goes on.
	machine->call("finish", 0);
	CHECK_EQ(test::state_of(machine), "Next");
	take_told();

	// By what it is told as its time is up.
	when_entered = [](const String &name, Object *waiting, int64_t index) {
		if (name == "one") {
			const uint64_t id = waiting->get_instance_id();
			// The callable finishes the slot itself, just before the wait would do so. The state
			// must go on to "two" and then to B all the same.
			waiting->call("finish_after", index, 0.05, test::callable([id](const Array &) {
				ObjectDB::get_instance(id)->call("finish", 0);
				return Variant();
			}));
		}
	};
	machine = play(test::design(Array::make(state("A"), room("B"))));
	play_frames(3);
	CHECK_EQ(test::state_of(machine), "B");
	take_told();
	when_entered = nullptr;

	// A wait of no time belongs to the state that it was asked in.
	machine = play(test::design(Array::make(room("A", { { "go", "B" } }), room("B", { { "FINISHED", "A" } }))));
	// The callable runs within this call and moves the machine to B. What the wait finishes
	// afterwards must not be the first slot of B, or its FINISHED would lead back to A.
	machine->call("finish_after", 0, 0.0, test::callable([&](const Array &) {
		machine->call("send_event", "go");
		return Variant();
	}));
	CHECK_EQ(test::state_of(machine), "B");
	take_told();
}

TEST("Variables stay within their limits, whole numbers whole, and so do those they limit") {
	// The third part of the way names the variable that the event's data is stored in. Limits are
	// given as text, either a number or the name of another variable.
	Node *machine = play(test::design(Array::make(room("A", { { "set", "A", "most" } })),
			{ { "variables",
					Array::make(test::variable("whole", 4, { { "never_below", "1.5" }, { "never_above", "7.5" } }),
							test::variable("number", 4.0, { { "never_below", "0" }, { "never_above", "10" } }),
							test::variable("most", 10.0), test::variable("level", 8.0, { { "never_above", "most" } }),
							test::variable("crossed", 6.0, { { "never_below", "8" }, { "never_above", "5" } }),
							test::variable("rich", 0, { { "never_above", "1000000" } })) } }));
	// A whole number is kept to whole limits: between 1.5 and 7.5 that means 2 to 7, so 9 becomes
	// 7 and -3 becomes 2. A fraction that fits, such as 5.5, is kept as it is. Where the limits
	// cross, at 8 and 5, the upper one wins. Text has no limits, and a variable that wasn't
	// declared takes what it is given.
	struct {
		const char *name;
		Variant value;
		Variant becomes;
	} const cases[] = {
		{ "whole", 9, 7 },
		{ "whole", -3, 2 },
		{ "whole", 9.0, 7 },
		{ "whole", 5.0, 5 },
		{ "whole", 5.5, 5.5 },
		{ "number", 10.4, 10.0 },
		{ "number", 5.5, 5.5 },
		{ "number", "text", "text" },
		{ "number", 7, 7.0 },
		{ "crossed", 7, 5.0 },
		{ "rich", 1000005, 1000000 },
		{ "new", 3, 3 },
	};
	for (const auto &wanted : cases) {
		machine->call("set_value", wanted.name, wanted.value);
		const Variant value = machine->call("get_value", wanted.name);
		CHECK_EQ(value, wanted.becomes);
		// Compared separately because 7 and 7.0 count as equal, so a wrong type would go
		// unnoticed.
		CHECK_EQ(value.get_type(), wanted.becomes.get_type());
	}
	// Writing the limit pulls down what it limits: level goes from 8 to 5 without being written
	// itself, and to 3 when the event's data lands in most.
	machine->call("set_value", "most", 5.0);
	CHECK_EQ(machine->call("get_value", "level"), Variant(5.0));
	machine->call("send_event", "set", 3.0);
	CHECK_EQ(machine->call("get_value", "level"), Variant(3.0));
	CHECK_EQ(machine->call("limits_of", "level"), Variant(Array::make(Variant(), 3.0)));
	// What is no number is no limit.
	for (const Variant &most : { Variant("text"), Variant(NAN) }) {
		// Neither text nor NaN can be compared as a limit, so level keeps its 3 and isn't changed
		// along with most.
		machine->call("set_value", "most", most);
		CHECK_EQ(machine->call("get_value", "level"), Variant(3.0));
	}
	take_told();
}

TEST("Actions that watch a variable are updated when it changes, and at no other time") {
	const Ref<Resource> state = test::state("A", { { "FINISHED", "B" } });
	state->set("actions", Array::make(action("watcher", { { "stays", true }, { "watches", "x" } })));
	Node *machine =
			play(test::design(Array::make(state, room("B")), { { "variables", Array::make(test::variable("x", 1)) } }));
	CHECK(!machine->is_processing());
	take_told();
	// Writing the same value again is no change, and nobody watches y.
	machine->call("set_value", "x", 1);
	machine->call("set_value", "y", 2);
	CHECK_EQ(take_told(), "");
	machine->call("set_value", "x", 2);
	// Here 2.0 counts as the same value as 2, so the two writes make one update.
	machine->call("set_value", "x", 2.0);
	CHECK_EQ(take_told(), "watcher");

	machine->call("set_paused", true);
	machine->call("set_value", "x", 3);
	machine->call("set_value", "x", 4);
	CHECK_EQ(take_told(), "");
	// The two writes during the pause come to a single update in the step, and the end of the
	// pause brings one more.
	machine->call("step_once");
	CHECK_EQ(take_told(), "watcher");
	machine->call("set_paused", false);
	CHECK_EQ(take_told(), "watcher");

	// It watches what it writes, which must end.
	when_updated = [](const String &, Object *watching, int64_t index) {
		// Each update changes the variable that it is updated for, which would call it again.
		// Since it finishes as well, that comes to an end and the state moves on.
		watching->call("set_value", "x", int64_t(watching->call("get_value", "x")) + 1);
		watching->call("finish", index);
	};
	machine->call("set_value", "x", 5);
	CHECK_EQ(test::state_of(machine), "B");
	take_told();

	// Also when there are two of them. Once they have finished, they hear no more.
	const test::Properties watches = { { "stays", true }, { "watches", "x" } };
	machine = play(test::design(Array::make(
			room("A", {}, { { "actions", Array::make(action("one", watches), action("two", watches)) } }))));
	when_updated = [](const String &, Object *watching, int64_t) {
		watching->call("set_value", "x", int64_t(watching->call("get_value", "x")) + 1);
	};
	machine->call("set_value", "x", 0);
	// Neither of the two ever finishes, and each write wakes them again. The machine breaks this
	// off when the count has come to 50.
	CHECK_EQ(machine->call("get_value", "x"), Variant(50));
	when_updated = nullptr;
	take_told();
	machine->call("finish", 0);
	// Only the second action is left to hear of the change.
	machine->call("set_value", "x", 0);
	CHECK_EQ(take_told(), "two");
}

TEST("Machines agree on a shared variable, whatever the watchers of the one that wrote it do") {
	const Ref<Resource> state = test::state("A");
	state->set("actions", Array::make(action("watcher", { { "stays", true }, { "watches", "gold" } })));
	const Array variables = Array::make(test::variable("gold", 0, { { "is_global", true } }));
	Node *other = play(test::design(Array::make(test::state("A")), { { "variables", variables } }));
	Node *writer = play(test::design(Array::make(state), { { "variables", variables } }));
	// Reads the value twice, as the other machine sees it and as it is shared, since the two could
	// differ if a write were passed on late or out of order.
	const auto gold = [&]() { return Array::make(test::value_in(other, "gold"), other->call("global_value", "gold")); };

	// The watcher writes 1 while the 100 is still being handed round. The later write has to win
	// everywhere, and the 100 must not arrive after it.
	when_updated = [](const String &, Object *spending, int64_t) { spending->call("set_value", "gold", 1); };
	writer->call("set_value", "gold", 100);
	CHECK_EQ(gold(), Array::make(1, 1));
	when_updated = [](const String &, Object *restarted, int64_t) { restarted->call("start"); };
	writer->call("set_value", "gold", 2);
	CHECK_EQ(test::value_in(writer, "gold"), Variant(2));
	// The machine is freed by its own watcher in the middle of set_value. The 3 must reach the
	// others nonetheless, and the writer can't be used after this.
	when_updated = [](const String &, Object *ended, int64_t) { memdelete(ended); };
	writer->call("set_value", "gold", 3);
	CHECK_EQ(gold(), Array::make(3, 3));
	when_updated = nullptr;
}

TEST("A state is entered by its own event, whatever storing that event's data sets off") {
	const Ref<Resource> side = test::state("Side", { { "other", "Side" } });
	side->set("actions", Array::make(action("watcher", { { "stays", true }, { "watches", "level" } })));
	const Array regions =
			Array::make(group(Array::make(room("A", { { "set", "B", "most" } }), room("B"))), group(Array::make(side)));
	Node *machine = play(test::design(Array::make(test::state("Out", {}, { { "parallel_states", regions } })),
			{ { "variables",
					Array::make(test::variable("most", 10),
							test::variable("level", 8, { { "never_above", "most" } })) } }));
	// The data 5 goes into most, which pulls level down from 8. That wakes the watcher, which
	// sends "other" while "set" is still being worked on.
	when_updated = [](const String &, Object *watching, int64_t) { watching->call("send_event", "other"); };
	machine->call("send_event", "set", 5);
	// The event in between must neither replace "set" nor its data.
	CHECK_EQ(machine->call("event_data", "set"), Variant(5));
	when_updated = nullptr;
}

TEST("A machine that has warmed up needs no more memory to change states and to play frames") {
	const auto setting = [](const char *name, double value, int run_mode) {
		return test::resource(
				"TWSetVariableAction", { { "variable_name", name }, { "value", value }, { "run_mode", run_mode } });
	};
	const auto busy = [&](const char *name, double value, std::initializer_list<test::Way> ways) {
		const Ref<Resource> state = test::state(name, ways);
		state->set("actions", Array::make(setting("once", value, 0), setting("always", value, 1)));
		return state;
	};
	const Ref<Resource> deep = busy("Deep", 2.0, { { "go", "Flat" } });
	deep->set("parallel_states",
			Array::make(group(Array::make(busy("In", 3.0, { { "turn", "Out" } }), test::state("Out"))),
					group(Array::make(test::state("Side", { { "turn", "Side" } })))));
	// One variable limits another, which is shared with a second machine.
	const Array variables = Array::make(test::variable("once", 0.0),
			test::variable(
					"always", 0.0, { { "never_below", "0" }, { "never_above", "once" }, { "is_global", true } }));
	play(test::design(Array::make(test::state("Idle")), { { "variables", variables } }));
	Node *machine = play(
			test::design(Array::make(busy("Flat", 1.0, { { "go", "Deep" } }), deep), { { "variables", variables } }));
	// The names are made beforehand, so that making them isn't counted as memory that the machine
	// needed.
	const StringName send_event = "send_event";
	const StringName go = "go";
	const StringName turn = "turn";
	// Plays 51 rounds of an event, a frame and another event. It holds the machine by reference,
	// so after the variable has been given another machine below, it plays that one. The
	// notification stands for an ordinary frame without the engine around it.
	const auto work = [&]() {
		for (int i = 0; i < 51; i++) {
			machine->call(send_event, go);
			machine->notification(Node::NOTIFICATION_PROCESS);
			machine->call(send_event, turn);
		}
	};
	// The first run may take what memory it needs, and only the second is counted.
	work();
	CHECK_EQ(test::allocations_in(work), 0);
	// Two runs make 102 changes, an even number, so the machine is back in Flat, which sets both
	// variables to 1.
	CHECK_EQ(machine->call("get_value", "always"), Variant(1.0));

	// An action's memory is made once in a visit. After that a question costs none, be it asked every frame or by a
	// write.
	const auto check = [](bool only_when_it_changes) {
		return test::resource("TWCheckAction",
				{ { "run_mode", 1 }, { "only_when_it_changes", only_when_it_changes }, { "true_event", "yes" },
						{ "condition", test::resource("TWVariableCondition", { { "variable_name", "once" } }) } });
	};
	const Ref<Resource> asking = test::state("Asking");
	// The two writes change the variable twice in every frame, so the check that waits for a
	// change is woken each time, while the other one is asked frame by frame.
	asking->set("actions", Array::make(setting("once", 1.0, 1), setting("once", 2.0, 1), check(false), check(true)));
	machine = play(test::design(Array::make(asking), { { "variables", variables } }));
	CHECK(bool(machine->get("_watching")));
	work();
	CHECK_EQ(test::allocations_in(work), 0);
}

TEST("Scripts are told which of a machine's methods are constant") {
	PackedStringArray constant;
	// Asks for the methods of this class alone, without those that it inherits.
	const Array methods = ClassDBSingleton::get_singleton()->class_get_method_list("TWMachineBase", true);
	for (int64_t i = 0; i < methods.size(); i++) {
		const Dictionary method = methods[i];
		if (int64_t(method["flags"]) & METHOD_FLAG_CONST) {
			constant.push_back(method["name"]);
		}
	}
	// The names are compared as one string, so their order counts too, and a method that becomes
	// constant or stops being so shows up here.
	CHECK_EQ(String(" ").join(constant),
			"is_running _core_leaving _core_has_resume_states _core_listening_for get_current_state still_here "
			"last_event_sender event_data last_event_data _core_last_event_name is_paused _core_is_part _core_watches "
			"_core_holding_writes _is_running_now _core_is_watching");
}

TEST("Whatever answers the names of a state or an action can stand in for one") {
	const Ref<Resource> inner = foreign("res://test/foreign_state.gd", { { "state_name", "Inner" } });
	const Ref<Resource> state = foreign("res://test/foreign_state.gd",
			{ { "state_name", "A" }, { "sub_states", Array::make(inner) },
					{ "actions", Array::make(foreign("res://test/foreign_action.gd", {})) },
					{ "transitions",
							Array::make(test::resource(
									"TWMachineTransition", { { "event", "go" }, { "to_state", "B" } })) } });
	const Ref<Resource> other = foreign("res://test/foreign_state.gd", { { "state_name", "B" } });
	// Kept from starting by itself, since its states are handed over directly in the next call and
	// not by a design.
	Node *machine = test::in_tree(test::node("TWMachine", "Machine", { { "autostart", false } }));
	machine->call("_core_begin", Array::make(state, inner, other), false, false, 50, Dictionary());
	machine->call("go_to_state", state);
	// Going to A leads on to Inner, because the script's inner_starts names the first of its
	// sub-states.
	CHECK_EQ(test::state_of(machine), "Inner");
	play_frames(1);
	machine->call("send_event", "go");
	// Inner has no transitions, so "go" is taken by the state around it.
	CHECK_EQ(test::state_of(machine), "B");
	CHECK_EQ(take_told(), "+foreign foreign -foreign");
}
