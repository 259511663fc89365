// The add-on's scripts that a machine calls, at work with it.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

namespace {

// The loader hands out the script it already has in its cache while that is in use, so static
// state set through one call is seen by the machines and by later calls.
Ref<Resource> script(const char *p_name) {
	return ResourceLoader::get_singleton()->load(vformat("res://addons/tarnwick/runtime/%s.gd", p_name));
}

// The script has to be set before the properties, since names such as steps and reward exist on a
// plain Resource just through it.
Ref<Resource> scripted(const char *p_name, test::Properties p_properties) {
	const Ref<Resource> made = test::resource("Resource");
	made->set_script(script(p_name));
	test::with(made.ptr(), p_properties);
	return made;
}

} // namespace

// The second round repeats the calls of the first, and say alone is heard again, as it keeps no
// memory. The other two remember the machine together with the index or the key: slot is told for
// 0 and for 1, while other text is dropped because its key was used. Calls without a machine are
// remembered as well.
TEST("Each cause is told once for each machine") {
	test::Reports reports;
	const Ref<Resource> warnings = script("tarnwick_warnings");
	Node *first = test::node("TWMachine", "First");
	Node *second = test::node("TWMachine", "Second");
	for (int round = 0; round < 2; round++) {
		warnings->call("say", "said");
		warnings->call("once", first, 0, "slot");
		warnings->call("once", first, 1, "slot");
		warnings->call("once_for", first, "key", "first text");
		warnings->call("once_for", first, "key", "other text");
		warnings->call("once_for", second, "key", "second text");
		warnings->call("once_for", Variant(), "key", "nobody's text");
	}
	CHECK_EQ(reports.take(), "said\nslot\nslot\nfirst text\nsecond text\nnobody's text\nsaid");
	// The machines were never put into the tree, so nothing else frees them.
	memdelete(first);
	memdelete(second);
}

TEST("A design that carries over begins in the next scene with its values") {
	const Ref<Resource> design =
			test::design(Array::make(test::state("Standing", { { "go", "Walking" } }), test::state("Walking")),
					{ { "carries_over", true },
							{ "variables",
									Array::make(test::variable("coins", 0, { { "never_above", "50" } }),
											test::variable("friend", Variant())) } });
	// Each call stands for coming into a scene: a new Player with a new machine in it, on the same
	// design.
	const auto enter_scene = [&]() {
		Node *player = test::in_tree(test::node("Node", "Player"));
		return test::in_tree(test::machine(design), player);
	};
	Node *machine = enter_scene();
	machine->call("send_event", "go");
	machine->call("set_value", "coins", 30);
	machine->call("set_value", "friend", machine->get_parent());
	const Ref<Resource> carry_over = script("tarnwick_carry_over");
	// What is carried is gathered while the machine is still there. Freeing its parent on the next
	// line takes the machine and its values along.
	carry_over->call("go_through_a_door", carry_over->call("carried_by_now"));
	memdelete(machine->get_parent());

	machine = enter_scene();
	// The old machine had gone on to Walking, but the new one begins at the start: values are
	// carried and the state is not. The 30 coins arrive, and friend comes back empty, as the node
	// it held went with the old scene.
	CHECK_EQ(test::state_of(machine), "Standing");
	CHECK_EQ(machine->call("get_value", "coins"), Variant(30));
	CHECK_EQ(machine->call("get_value", "friend"), Variant());
	CHECK(machine->has_meta("_tarnwick_arrived_with"));

	// Once only: the next one starts afresh.
	CHECK_EQ(enter_scene()->call("get_value", "coins"), Variant(0));
}

// The status goes from 0 before the start to 1 while under way and 2 when done.
TEST("A quest ticks off its steps as machines send the events, and gives its reward") {
	const Ref<Resource> quest = scripted("quest",
			{ { "title", "Mushrooms" }, { "done_event", "thanked" }, { "reward", test::dictionary({ { "gold", 20 } }) },
					{ "steps",
							Array::make(scripted("quest_step",
												{ { "words", "Find two" }, { "event", "found" }, { "times", 2 } }),
									scripted("quest_step", { { "words", "Bring them" }, { "event", "brought" } })) } });
	// This machine sends the quest's events and also hears its done event: thanked takes it from A
	// to B.
	Node *machine = test::in_tree(
			test::machine(test::design(Array::make(test::state("A", { { "thanked", "B" } }), test::state("B")))));
	const Ref<Resource> quests = script("quests");
	const auto status = [&]() { return int(quests->call("status_of", quest)); };

	CHECK_EQ(status(), 0);
	quests->call("start", quest, test::tree());
	// Steps count in their order. This brought comes while the first step is open and is lost, the
	// first found makes one of two, and the second one closes the step. If the early brought had
	// been kept, the quest would be done by then and its status not 1.
	machine->call("send_event", "brought");
	machine->call("send_event", "found");
	CHECK(!bool(quests->call("step_done", quest, 0)));
	machine->call("send_event", "found");
	CHECK(bool(quests->call("step_done", quest, 0)));
	CHECK(bool(quests->call("step_counts_now", quest, 1)));
	CHECK_EQ(status(), 1);
	machine->call("send_event", "brought");
	CHECK_EQ(status(), 2);
	// Finishing does two things that show here: the done event reaches the machine, and the
	// reward's 20 gold ends up in the global values.
	CHECK_EQ(test::state_of(machine), "B");
	CHECK_EQ(ClassDBSingleton::get_singleton()->class_call_static("TWMachine", "global_value", "gold"), Variant(20));
}

TEST("The device used last is known from the first machine on") {
	const Ref<Resource> devices = script("tarnwick_devices");
	test::in_tree(test::machine(test::design(Array::make(test::state("A")))));
	test::play();
	// The node that listens for devices is there as soon as a machine has been in the tree,
	// without anything having asked for a device. The script must know that same node, or a second
	// one could be made beside it.
	REQUIRE(test::tree()->get_root()->has_node(NodePath("TarnwickDevices")));
	CHECK_EQ(devices->get("_known"), Variant(test::tree()->get_root()->get_node_or_null(NodePath("TarnwickDevices"))));

	Array told;
	const Callable listener = test::callable([&](const Array &device) {
		told.push_back(device[0]);
		return Variant();
	});
	devices->call("watch", listener);
	Ref<InputEventJoypadButton> button;
	button.instantiate();
	// A number other than 0, so that the pad's number can be told from a default.
	button->set_device(3);
	button->set_pressed(true);
	// The event is handed to Input, and the frame after it gives it time to reach the nodes.
	Input::get_singleton()->parse_input_event(button);
	test::play();
	CHECK_EQ(devices->call("last_used", test::tree()), Variant("gamepad"));
	CHECK_EQ(devices->call("last_pad", test::tree()), Variant(3));

	// After this the key still changes the device used last, but the listener hears nothing of it,
	// so told keeps its single entry.
	devices->call("unwatch", listener);
	Ref<InputEventKey> key;
	key.instantiate();
	key->set_keycode(KEY_A);
	key->set_pressed(true);
	Input::get_singleton()->parse_input_event(key);
	test::play();
	CHECK_EQ(devices->call("last_used", test::tree()), Variant("keyboard"));
	CHECK_EQ(told, Array::make("gamepad"));
}

TEST("Movers move on by themselves, rest with their machine and step with it") {
	const Ref<Resource> movers = script("tarnwick_movers");
	Node *ship = test::in_tree(test::node("Node2D", "Ship"));
	Node *machine = test::in_tree(test::machine(test::design(Array::make(test::state("A")))), ship);
	// Ten frames at 60 a second move the ship by 10, so the speed is the 60.0 and the vector gives
	// just the direction: its length of 5 doesn't make the ship faster.
	const Variant job = movers->call("add", machine, ship, 60.0, false, Vector2(0, 5));
	// Rounded, because adding up a sixtieth of a second many times doesn't come out at exactly 10.
	const auto travelled = [&]() { return Math::round(Vector2(ship->get("position")).y); };

	test::play(10);
	CHECK_EQ(travelled(), 10);
	machine->call("set_paused", true);
	test::play(10);
	CHECK_EQ(travelled(), 10);
	// One step moves the ship by one frame's worth, from 10 to 11, at once and while the machine
	// is still paused.
	machine->call("step_once");
	CHECK_EQ(travelled(), 11);
	// The machine goes on before the job is removed, so that the ship's rest afterwards comes from
	// the removal and not from the pause.
	machine->call("set_paused", false);
	movers->call("remove", job);
	test::play(10);
	CHECK_EQ(travelled(), 11);
}
