// Actions that change a value: a variable of the machine, the velocity of a body.

#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/scripts.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

namespace {

// Checks actions that write values, and what becomes of an action when its own write or event ends
// the machine. A machine from running has one state with one action, which has started by the time
// the function returns, so what is done at once can be read without playing a frame. Tables then
// compare variables or velocities with what is wanted. The last test plants the scripted fuse in a
// machine: it ends the machine when the variable it changes or when Blown is entered, and
// is_in_a_frame tells it how to free the machine.
Node *running(const test::Properties &settings, const char *kind, const Array &variables = Array()) {
	const Ref<Resource> action = test::resource(kind, settings);
	const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(action) } });
	return test::in_tree(test::machine(test::design(Array::make(state), { { "variables", variables } })));
}

// The first value decides between 2D and 3D, and the second is converted to match.
double distance(const Variant &a, const Variant &b) {
	return a.get_type() == Variant::VECTOR2 ? Vector2(a).distance_to(b) : Vector3(a).distance_to(b);
}

// These go into the action's operation setting as plain numbers, so their order matters: SUBTRACT
// is 4, after TOGGLE.
enum Operation { SET, ADD, MULTIPLY, TOGGLE, SUBTRACT };

// Set by the last test around its calls of test::play, and read when the fuse goes off.
bool is_in_a_frame = false;

// Ends its machine as soon as the variable "it" changes, or at once.
const test::Script fuse("res://test/fuse.gd", R"(
	extends TWMachineAction
	@export var at_once := false
	func _enter(m, _index):
		if at_once:
			end.call(m)
	func _update(m, _index, _delta):
		end.call(m)
	func _needs_every_tick():
		return false
	func _variables_to_watch():
		return PackedStringArray(["it"])
)",
		{ { "end", [](const Array &arguments) {
			   Node *machine = Object::cast_to<Node>(arguments[0]);
			   // The engine still needs it then.
			   if (is_in_a_frame) {
				   // Leaving the tree ends the machine at once, while its memory lasts until the
				   // engine gets round to the queue.
				   machine->get_parent()->remove_child(machine);
				   machine->queue_free();
			   } else {
				   // Here the machine is gone before the write or event that set the fuse off has
				   // returned, so an action that touches it afterwards uses freed memory.
				   memdelete(machine);
			   }
			   return Variant();
		   } } });

} // namespace

TEST("Set Variable works by the kind of what the variable holds") {
	test::Reports reports;
	// Set may change the type, but counting keeps an int an int: 3 + 0.5 is 3.5, which becomes 4
	// with a warning, while 3 - 5.0 is exactly -2 and passes without one. Vectors of unlike size
	// lose or lack a side: (1, 2, 3) times (2, 3) has nothing for z, so it becomes 0. A color
	// keeps its alpha when a number is added. Toggle goes by whether the value counts as true, so
	// "x" becomes false and null becomes true.
	const struct {
		Variant held;
		Operation operation;
		Variant value;
		Variant wanted;
		const char *warning = "";
	} cases[] = {
		{ 3, SET, "a", "a" },
		{ 3, ADD, 1, 4 },
		{ 3, ADD, 0.5, 4, "it on Machine is an int, so 3.5 was rounded to 4." },
		{ 3, SUBTRACT, 5.0, -2 },
		{ 1.5, MULTIPLY, 3, 4.5 },
		{ "12", ADD, 1, 13.0 },
		{ Array::make(1), ADD, 2, Array::make(1),
				"Set Variable on Machine: it holds an Array, which can't be counted with, so it was left as it is." },
		{ Rect2(1, 2, 3, 4), MULTIPLY, 2, Rect2(1, 2, 3, 4),
				"Set Variable on Machine: it holds a Rect2, which can't be counted with" },
		{ 3, MULTIPLY, INFINITY, INT64_MAX, "it on Machine is an int, so inf was rounded to 9223372036854775807." },
		{ 3, ADD, NAN, 0, "it on Machine is an int, so nan was rounded to 0." },
		{ Vector2(1, 2), ADD, Vector3(3, 4, 5), Vector2(4, 6) },
		{ Vector3(1, 2, 3), MULTIPLY, Vector2(2, 3), Vector3(2, 6, 0) },
		{ Vector2i(2, 3), MULTIPLY, 2, Vector2(4, 6) },
		{ Color(0.25, 0, 0, 0.5), ADD, 0.5, Color(0.75, 0.5, 0.5, 0.5) },
		{ 0, TOGGLE, Variant(), true },
		{ "x", TOGGLE, Variant(), false },
		{ Variant(), TOGGLE, Variant(), true },
	};
	for (const auto &row : cases) {
		Node *machine = running({ { "variable_name", "it" }, { "operation", row.operation }, { "value", row.value } },
				"TWSetVariableAction", Array::make(test::variable("it", row.held)));
		CHECK_EQ(machine->call("get_value", "it"), row.wanted);
		const String told = reports.take();
		// Every text begins with an empty one, so the second half is what catches a warning in a
		// row that wants none. Comparing only the beginning lets a row leave out the end of a long
		// message.
		CHECK(told.begins_with(row.warning) && told.is_empty() == String(row.warning).is_empty());
		memdelete(machine);
	}

	memdelete(running({ { "run_mode", 1 } }, "TWSetVariableAction"));
	CHECK(reports.take().begins_with("Set Variable on Machine has no variable picked to change"));
}

TEST("A variable doesn't share a list with the action that set it") {
	const Array list = Array::make(1, 2);
	Node *machine = running({ { "variable_name", "it" }, { "value", list } }, "TWSetVariableAction");
	// Arrays are shared when assigned, so this would lengthen the action's own list too if the
	// variable had not been given a copy.
	Array(machine->call("get_value", "it")).push_back(3);
	CHECK_EQ(list.size(), 2);
}

TEST("Per second, Set Variable goes by the time that passes") {
	Node *machine = running({ { "variable_name", "it" }, { "operation", SUBTRACT }, { "value", 60 }, { "run_mode", 1 },
									{ "per_second", true } },
			"TWSetVariableAction", Array::make(test::variable("it", 100.0)));
	// No time has passed on entering the state, so nothing may be taken off yet. Thirty frames are
	// half a second, which takes off 30 of the 60.
	CHECK_EQ(machine->call("get_value", "it"), Variant(100.0));
	test::play(30);
	CHECK(Math::is_equal_approx(double(machine->call("get_value", "it")), 70.0));
}

TEST("A timer counts exactly, shows whole seconds until they are over, and takes up what others write") {
	// An int shows a second until it is over: after 59 frames 10 - 0.98 is shown as 10, after 61
	// as 9, while counting up shows 0 and then 1. Without restart_each_time the timer goes on from
	// what it finds, so 1.5 leads to 1.0, but a 0 has run out and starts again at 10. Counting up
	// from 12.5 is held to the 10 seconds set, unless seconds is 0, which means no end.
	const struct {
		Variant before;
		test::Properties settings;
		int frames;
		Variant wanted;
	} cases[] = {
		{ 0, {}, 0, 10 },
		{ 0, {}, 59, 10 },
		{ 0, {}, 61, 9 },
		{ 0, {}, 620, 0 },
		{ 0, { { "count_up", true } }, 59, 0 },
		{ 0, { { "count_up", true } }, 61, 1 },
		{ 1.5, {}, 30, 9.5 },
		{ 1.5, { { "restart_each_time", false } }, 30, 1.0 },
		{ 0.0, { { "restart_each_time", false } }, 30, 9.5 },
		{ 12.5, { { "restart_each_time", false }, { "count_up", true } }, 30, 10.0 },
		{ 12.5, { { "restart_each_time", false }, { "count_up", true }, { "seconds", 0 } }, 30, 13.0 },
	};
	for (const auto &row : cases) {
		Node *machine = running(row.settings, "TWTimerAction", Array::make(test::variable("time left", row.before)));
		test::play(row.frames);
		const Variant left = machine->call("get_value", "time left");
		// The timer keeps its fractions elsewhere, so an int variable must still be an int
		// afterwards.
		CHECK_EQ(left.get_type(), row.wanted.get_type());
		CHECK(Math::is_equal_approx(double(left), double(row.wanted)));
		memdelete(machine);
	}

	Node *machine = running({}, "TWTimerAction", Array::make(test::variable("time left", 0)));
	test::play(30);
	// From 20, 61 frames leave 18.98, which an int shows as 19.
	machine->call("set_value", "time left", 20);
	test::play(61);
	CHECK_EQ(machine->call("get_value", "time left"), Variant(19));
}

TEST("A Switch compares numbers as numbers and everything else as text") {
	enum Test { IS_EQUAL_TO, IS_BELOW };
	// Below takes the first case that is greater: 50 is not below 10 or 50, so it gets the event
	// of 100, which is C. The text "5" is no number, so it is below nothing, and as text "3" is
	// not "3.0". Spaces round a number don't matter. A bool matches by word or by number, and null
	// matches the empty case. In the last row the fourth case matches but has no event, which
	// gives an empty name and not the otherwise event.
	const struct {
		Variant held;
		Test test;
		TypedArray<String> cases;
		const char *wanted;
	} cases[] = {
		{ 50, IS_BELOW, { "10", "50", "100" }, "C" },
		{ "5", IS_BELOW, { "10" }, "none" },
		{ 0.1, IS_EQUAL_TO, { "0.1" }, "A" },
		{ 3, IS_EQUAL_TO, { "x", " 3 " }, "B" },
		{ "3", IS_EQUAL_TO, { "3.0", "3" }, "B" },
		{ true, IS_EQUAL_TO, { "false", "1" }, "B" },
		{ true, IS_EQUAL_TO, { "true" }, "A" },
		{ Variant(), IS_EQUAL_TO, { "0", "" }, "B" },
		{ 4, IS_EQUAL_TO, { "1", "2", "3", "4" }, "" },
	};
	for (const auto &row : cases) {
		const Ref<Resource> choice = test::resource("TWSwitchAction",
				{ { "test", row.test }, { "cases", row.cases }, { "events", Array::make("A", "B", "C") },
						{ "otherwise_event", "none" } });
		CHECK_EQ(choice->call("event_for", row.held), Variant(StringName(row.wanted)));
	}
	// Whatever is below 5 is also below 9, and the 9 stands first, so the case of 5 can't be
	// reached.
	const Ref<Resource> choice = test::resource("TWSwitchAction",
			{ { "test", IS_BELOW }, { "cases", Array::make("9", "low", "5", "9") }, { "events", Array::make("A") } });
	CHECK_EQ(String(" / ").join(choice->call("case_problems")),
			"it has 4 cases and 1 events, so give each case its event / low is not a number, and Is Below compares "
			"numbers / its cases are not from lowest to highest, so 5 is never reached");
}

TEST("Set Velocity changes only the ticked sides, in the body's own directions if asked") {
	test::Reports reports;
	const struct {
		const char *body;
		const char *property;
		Variant before;
		test::Properties settings;
		Variant wanted;
	} cases[] = {
		{ "RigidBody2D", "linear_velocity", Vector2(3, -4), { { "velocity", Vector2(10, 0) }, { "set_y", false } },
				Vector2(10, -4) },
		{ "CharacterBody2D", "velocity", Vector2(), { { "velocity", Vector2(10, 0) }, { "local_space", true } },
				Vector2(0, 10) },
		{ "CharacterBody3D", "velocity", Vector3(7, 7, 7), { { "velocity", Vector2(1, 2) } }, Vector3(1, 2, 0) },
	};
	for (const auto &row : cases) {
		Node *body = test::in_tree(test::node(row.body, "Body", { { row.property, row.before } }));
		if (row.before.get_type() == Variant::VECTOR2) {
			// A quarter turn points the body's own x down the screen, so (10, 0) in local space
			// becomes (0, 10). The rigid body is turned too, but its row doesn't ask for local
			// space, so its x must come out unturned.
			body->set("rotation", Math::PI / 2);
			// Falling for a frame would change the velocity that is compared.
			body->set("gravity_scale", 0);
		}
		const Ref<Resource> action = test::resource("TWSetVelocityAction", row.settings);
		const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(action) } });
		// The machine goes under the body, which makes the body the node whose velocity is set.
		test::in_tree(test::machine(test::design(Array::make(state))), body);
		test::play(1);
		// A rigid body is damped a little.
		CHECK(distance(body->get(row.property), row.wanted) < 0.05);
		memdelete(body);
	}
	CHECK_EQ(reports.take(), "");
	running({ { "run_mode", 1 } }, "TWSetVelocityAction");
	// With the action set to run every frame, three frames would bring more than one warning if it
	// didn't hold back.
	test::play(3);
	CHECK_EQ(reports.take(),
			"Set Velocity on Machine: root is not a RigidBody or a CharacterBody, so it has no velocity to set, so nothing "
			"is moved. Pick a RigidBody or a CharacterBody, 2D or 3D, under Node.");
}

TEST("An action does no more once what it writes or sends has ended its machine") {
	const Ref<Resource> lends = test::design(
			Array::make(test::state("Inside", {},
					{ { "actions",
							Array::make(test::resource("TWSetVariableAction", { { "variable_name", "it" } })) } })),
			{ { "variables", Array::make(test::variable("it", 0)) } });
	const Ref<Resource> is_nil = test::resource("TWVariableCondition", { { "variable_name", "nothing" } });
	const struct {
		const char *kind;
		test::Properties settings;
		// The write has to change the variable, or the fuse stays unlit. The first index is 0, so
		// the row that stores only an index starts from -1, and the one that stores a state's name
		// starts from a text.
		Variant before = 0;
	} cases[] = {
		{ "TWBoolOperatorAction", { { "first", true }, { "store_in", "it" } } },
		{ "TWCheckAction",
				{ { "condition", is_nil }, { "store_in", "it" }, { "true_event", "Yes" }, { "run_mode", 1 } } },
		{ "TWForEachAction", { { "store_item_in", "it" }, { "store_index_in", "place" } } },
		{ "TWForEachAction", { { "store_index_in", "it" } }, -1 },
		{ "TWGetEventDataAction",
				{ { "store_sender_in", "it" }, { "store_in", "data" }, { "nothing_event", "Nothing" } } },
		{ "TWGetStateAction", { { "store_in", "it" }, { "run_mode", 1 } }, "" },
		{ "TWMachineVariableAction",
				{ { "machine_path", NodePath(".") }, { "their_variable", "list" }, { "my_variable", "it" } } },
		{ "TWRepeatAction", { { "progress_variable", "it" } } },
		{ "TWRunTemplateAction", { { "template", lends }, { "shared_variables", Array::make("it") } } },
		{ "TWSequenceAction", { { "events", Array::make("One") }, { "progress_variable", "it" } } },
		{ "TWSetVariableAction", { { "variable_name", "it" }, { "value", 2 }, { "run_mode", 1 } } },
		{ "TWTimerAction", { { "variable_name", "it" } } },
		{ "TWCheckAction", { { "condition", is_nil }, { "false_event", "Boom" }, { "run_mode", 1 } } },
		{ "TWForEachAction", { { "next_event", "Boom" } } },
		{ "TWGetEventDataAction", { { "nothing_event", "Boom" } } },
		{ "TWGoToStateAction", { { "state_name", "Blown" } } },
		{ "TWNextFrameEventAction", { { "event_name", "Boom" } } },
		{ "TWRandomEventAction", { { "events", Array::make("Boom") } } },
		{ "TWRepeatAction", { { "again_event", "Boom" } } },
		{ "TWSendEventAction", { { "event_name", "Boom" }, { "run_mode", 1 } } },
		{ "TWSendEventAction", { { "event_name", "Boom" }, { "delay", 0.01 } } },
		{ "TWSequenceAction", { { "events", Array::make("Boom") } } },
		{ "TWSwitchAction", { { "variable_name", "it" }, { "otherwise_event", "Boom" }, { "run_mode", 1 } } },
		{ "TWTimerAction", { { "seconds", 0 }, { "finished_event", "Boom" } } },
	};
	// Gives a list with a new fuse in it. One that is not at_once waits for the variable it to
	// change.
	const auto fused = [](bool at_once) {
		const Ref<Resource> action = test::resource("TWMachineAction");
		action->set_script(ResourceLoader::get_singleton()->load("res://test/fuse.gd"));
		action->set("at_once", at_once);
		return Array::make(action);
	};
	for (const auto &row : cases) {
		// Starts in Before, so the action under test only runs at the first Go. Boom leads to
		// Blown, whose fuse ends the machine on entry, for the rows that send events.
		const Array inner = Array::make(test::state("Before", { { "Go", "Inner" } }),
				test::state("Inner", { { "Go", "After" }, { "Boom", "Blown" } },
						{ { "actions", Array::make(test::resource(row.kind, row.settings)) } }),
				test::state("After"), test::state("Blown", {}, { { "actions", fused(true) } }));
		// The waiting fuse sits in the outer state, which stays active while the inner ones
		// change, so it watches before, during and after the action's own state.
		const Ref<Resource> outer = test::state("Outer", {}, { { "actions", fused(false) }, { "sub_states", inner } });
		Node *machine = test::machine(test::design(Array::make(outer),
				{ { "variables",
						Array::make(test::variable("it", row.before), test::variable("list", Array::make(7))) } }));
		// The pointer can't be asked whether the machine still exists, but its id can be looked
		// up.
		const uint64_t id = machine->get_instance_id();
		test::in_tree(machine);
		// The first Go enters the action's state and the second leaves it for After. The frames
		// between them give time to actions that send later: a delay of 0.01 seconds is less than
		// one frame.
		for (int i = 0; i < 2 && ObjectDB::get_instance(id); i++) {
			machine->call("send_event", "Go");
			is_in_a_frame = true;
			test::play(2);
			is_in_a_frame = false;
		}
		if (ObjectDB::get_instance(id)) {
			// Getting here means that the action never set the fuse off and the row proved
			// nothing. The check is bound to fail and names the kind.
			CHECK_EQ(row.kind, "ended");
			memdelete(machine);
		}
	}
}
