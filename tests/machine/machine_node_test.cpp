// A machine's life in the tree, what its variables start with, and the signals that it turns into events.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/scripts.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

namespace {

// Puts machines through what can happen to a node in a scene and checks the state, values and
// events that come out. The first tests take machines out of the tree, move them and bring them
// back; the next deal with groups, paths and starting values; the last with signals of the target,
// navigation agents and scripts. Designs are built first and given to a machine, which starts by
// itself on entering the tree unless autostart is off. A test that changes something before the
// start must therefore do it before that point.
Variant nobody() {
	return static_cast<Object *>(nullptr);
}

// The machine starts in A, the first state. With go it is in B, so a test can tell a machine that
// went on from one that started over.
Ref<Resource> two_states() {
	return test::design(Array::make(test::state("A", { { "go", "B" } }), test::state("B", { { "back", "A" } })));
}

// Removes the node without freeing it, so it can be put back later. The node must have a parent.
void leave(Node *p_node) {
	p_node->get_parent()->remove_child(p_node);
}

// By default a left click at (1, 1), which lies inside the 10 by 10 panel used below.
Ref<InputEvent> click(
		bool p_pressed, const Vector2 &p_position = Vector2(1, 1), MouseButton p_button = MOUSE_BUTTON_LEFT) {
	Ref<InputEventMouseButton> event;
	event.instantiate();
	event->set_button_index(p_button);
	event->set_pressed(p_pressed);
	event->set_position(p_position);
	return event;
}

} // namespace

TEST("A machine that leaves the tree goes on where it was when it comes back") {
	Node *door = test::in_tree(test::node("Node", "Door"));
	Node *machine = test::in_tree(test::machine(two_states()), door);
	machine->call("send_event", "go");
	// The door leaves and takes its machine along as a child, so the machine is removed without
	// being named itself.
	leave(door);
	CHECK(!bool(machine->call("is_running")));
	test::in_tree(door);
	// B shows that it resumed; a fresh start would have led to A.
	CHECK_EQ(test::state_of(machine), "B");
	machine->call("send_event", "back");
	CHECK_EQ(test::state_of(machine), "A");

	// One that was stopped stays stopped.
	machine->call("stop");
	// The same round trip as before. Coming back resumes only what was running when it left, and
	// this machine was stopped by hand.
	leave(door);
	test::in_tree(door);
	CHECK(!bool(machine->call("is_running")));
}

TEST("What ends for a machine that came back after a pause is heard") {
	// Pausable, so that pausing the tree really holds the door and the machine below it.
	Node *door = test::in_tree(test::node("Node", "Door", { { "process_mode", Node::PROCESS_MODE_PAUSABLE } }));
	// No frames are played in this test, so the nine seconds never pass and only the finisher can
	// end the action.
	const Ref<Resource> waits = test::state("Waits", { { "FINISHED", "Done" } },
			{ { "actions", Array::make(test::resource("TWWaitAction", { { "seconds", 9.0 } })) } });
	Node *machine = test::in_tree(test::machine(test::design(Array::make(waits, test::state("Done")))), door);
	test::tree()->set_pause(true);
	// The order matters: the door leaves during the pause and the pause is lifted while it is
	// outside, so the machine isn't told that it ended. It must not believe on its return that it
	// is still paused.
	leave(door);
	test::tree()->set_pause(false);
	test::in_tree(door);
	const Callable finisher = machine->call("finisher", 0);
	machine->call("set_paused", true);
	// The end comes during the machine's own pause. It is held back, not lost, and takes effect
	// once that pause is lifted.
	finisher.call();
	CHECK_EQ(test::state_of(machine), "Waits");
	machine->call("set_paused", false);
	CHECK_EQ(test::state_of(machine), "Done");
	// Frees the machine too, as it is a child of the door.
	memdelete(door);
}

TEST("A machine that is moved before it was ever ready still starts by itself") {
	// The whole branch is built outside the tree, so nothing in it is ready until the level enters
	// at the end.
	Node *level = test::node("Node", "Level");
	Node *first = test::in_tree(test::node("Node", "First"), level);
	Node *crate = test::in_tree(test::node("Node", "Crate"), test::in_tree(test::node("Node", "Shelf"), level));
	Node *machine = test::in_tree(test::machine(two_states()), crate);
	// Nodes enter the tree first and become ready afterwards, in the order of the children. When
	// First is ready, the machine has entered but isn't ready yet, and reparenting takes it out
	// and in again at that moment.
	first->connect("ready", Callable(crate, "reparent").bind(first));
	test::in_tree(level);
	CHECK_EQ(crate->get_parent(), first);
	CHECK_EQ(test::state_of(machine), "A");
}

TEST("A start asked outside the tree isn't forgotten") {
	Node *target = test::in_tree(test::node("Node", "Target"));
	// Covers a machine that has never been in the tree and one that has been there and left.
	for (bool was_inside : { false, true }) {
		Node *machine = test::machine(two_states());
		// With autostart off, only the start asked for below can set the machine running.
		machine->set("autostart", false);
		machine->set("target_path", NodePath("/root/Target"));
		if (was_inside) {
			test::in_tree(machine);
			leave(machine);
			// Clears the target found on the first visit, so the one checked at the end must have
			// been looked up again by its path.
			machine->set("target", Variant());
		}
		machine->call("start");
		// The start is only remembered here; it happens when the machine enters the tree.
		CHECK(!bool(machine->call("is_running")));
		test::in_tree(machine);
		CHECK_EQ(test::state_of(machine), "A");
		CHECK_EQ(machine->get("target"), Variant(target));
		memdelete(machine);
	}
}

TEST("Moving a node doesn't disturb the machine that drives it") {
	Node *left = test::in_tree(test::node("Node", "Left"));
	Node *right = test::in_tree(test::node("Node", "Right"));
	Node *cart = test::in_tree(test::node("Node2D", "Cart"), left);
	Node *machine = test::in_tree(test::machine(two_states()), cart);
	Node *wheel = test::in_tree(test::node("Node", "Wheel"), cart);
	machine->call("send_event", "go");
	int changes = 0;
	// Connected after the move to B, so the count stays at zero unless moving the cart causes a
	// change.
	machine->connect("state_changed", test::callable([&](const Array &) { return Variant(++changes); }));

	ClassDBSingleton::get_singleton()->class_call_static("TWMachine", "move_node", cart, right);
	CHECK_EQ(cart->get_parent(), right);
	CHECK_EQ(test::state_of(machine), "B");
	CHECK_EQ(changes, 0);
	// Cart and wheel moved together, so the relative path must still lead to the same wheel.
	CHECK_EQ(machine->call("node_at", NodePath("../Wheel")), Variant(wheel));
	machine->call("send_event", "back");
	CHECK_EQ(test::state_of(machine), "A");

	// Its time is that of the branch it stands in now.
	left->set_process_mode(Node::PROCESS_MODE_DISABLED);
	ClassDBSingleton::get_singleton()->class_call_static("TWMachine", "move_node", cart, left);
	test::play(10);
	// The state was entered just before, and no frame was played in between. If the time still
	// followed the branch on the right, ten frames would have added to it.
	CHECK_EQ(machine->call("state_time"), Variant(0.0));
}

TEST("A machine that has left its parent keeps it as the target for as long as it is there") {
	Node *door = test::in_tree(test::node("Node", "Door"));
	Node *machine = test::in_tree(test::machine(two_states()), door);
	leave(machine);
	// The machine has no parent any more, so the target can't be read from the tree. It must be
	// remembered.
	CHECK_EQ(machine->get("target"), Variant(door));
	memdelete(door);
	// The door is freed now, and reading the target must give nothing instead of a pointer to a
	// deleted node.
	CHECK(!machine->get("target").booleanize());
	// The machine was outside when the door was freed, so it didn't go with it.
	memdelete(machine);
}

TEST("A variable is shared just while its machine is in the scene, whenever it was first written") {
	const Ref<Resource> design = test::design(Array::make(test::state("Only")),
			{ { "variables", Array::make(test::variable("coins", 0, { { "is_global", true } })) } });
	Node *writer = test::in_tree(test::machine(design, "Writer"));
	Node *reader = test::in_tree(test::machine(design, "Reader"));
	// Writes through one machine and reads through the other, so the result shows whether the two
	// share the variable at that moment.
	const auto shared_after = [&](int coins) {
		writer->call("set_value", "coins", coins);
		return test::value_in(reader, "coins");
	};
	CHECK_EQ(shared_after(1), Variant(1));
	leave(writer);
	// The writer is outside, so its 2 stays its own and the reader keeps the 1 written before.
	CHECK_EQ(shared_after(2), Variant(1));
	test::in_tree(writer);
	CHECK_EQ(shared_after(3), Variant(3));
}

TEST("An event for a group reaches those who are left of it") {
	std::vector<Node *> members;
	Array heard;
	for (int i = 0; i < 4; i++) {
		Node *member = test::in_tree(test::node("Node", "Member"));
		member->add_to_group("crew");
		members.push_back(member);
		// The index is captured by value, as it differs for each member; members and heard are
		// shared by reference.
		test::in_tree(test::machine(two_states()), member)->connect("event_sent", test::callable([&, i](const Array &) {
			heard.push_back(i);
			// True once, when the second member hears the event. It frees member 0, which holds
			// the sender, and member 2, whose turn is still to come, so the broadcast has to
			// survive both losses in the middle of its round.
			if (heard.size() == 2) {
				memdelete(members[0]);
				memdelete(members[2]);
			}
			return Variant();
		}));
	}
	Node *outsider = test::in_tree(test::machine(two_states()));
	Node *sender = members[0]->get_child(0);
	sender->call("broadcast_event", "crew", "");
	// An event without a name reaches nobody.
	CHECK(heard.is_empty());
	sender->call("broadcast_event", "crew", "go");
	// Member 0 heard it before it was freed, 1 did the freeing, 2 was gone by its turn and 3 was
	// still reached.
	CHECK_EQ(heard, Array::make(0, 1, 3));
	CHECK_EQ(test::state_of(outsider), "A");

	// All the machines of a member hear it, and one that is a member itself not twice.
	Node *second = test::in_tree(test::machine(two_states()), members[1]);
	// This machine is now reached in two ways, as a member and as the child of one, yet must hear
	// the event once.
	second->add_to_group("crew");
	Node *third = test::in_tree(test::machine(two_states()), members[1]);
	int count = 0;
	second->connect("event_sent", test::callable([&](const Array &) { return ++count; }));
	// The first sender was freed along with member 0, so another takes its place.
	sender = members[1]->get_child(0);
	sender->call("broadcast_event", "crew", "go");
	CHECK_EQ(test::state_of(third), "B");
	CHECK_EQ(count, 1);

	// A global event knows no groups.
	const Ref<Resource> design = two_states();
	design->set(
			"events", Array::make(test::resource("TWMachineEvent", { { "event_name", "go" }, { "is_global", true } })));
	test::in_tree(test::machine(design))->call("broadcast_event", "crew", "go");
	// The outsider belongs to no group and ignored the same event before; being marked global in
	// the sender's design is what makes it arrive.
	CHECK_EQ(test::state_of(outsider), "B");
}

TEST("What is read from a machine can be changed or put back without harm") {
	const Ref<Resource> design = two_states();
	design->set("variables", Array::make(test::variable("coins", 1)));
	Node *machine = test::in_tree(test::machine(design));
	machine->set("template", two_states());
	// Godot arrays are shared by reference. If the machine handed out the design's own list,
	// clearing it here would empty the design.
	Array(machine->get("states")).clear();
	Array(machine->get("variables")).clear();
	CHECK_EQ(Array(design->get("states")).size(), 2);
	CHECK_EQ(Array(design->get("variables")).size(), 1);

	test::Reports reports;
	machine->set("template", design);
	machine->call("set_value", "coins", 5);
	// Dictionaries are shared as well, so this must be a copy, or the 9 written next would change
	// what was saved.
	const Dictionary saved = machine->get("values");
	machine->call("set_value", "coins", 9);
	machine->set("values", saved);
	CHECK_EQ(test::value_in(machine, "coins"), Variant(5));
	// A new start brings back the design's 1. The saved 5 must stay, so putting the values back
	// may not tie the machine to this dictionary either.
	machine->call("start");
	CHECK_EQ(test::value_in(machine, "coins"), Variant(1));
	CHECK_EQ(saved["coins"], Variant(5));
	CHECK_EQ(reports.take(), "");
}

TEST("A path leads to the node that stands there now") {
	Node *machine = test::in_tree(test::machine(two_states()));
	Node *old_room = test::in_tree(test::node("Node", "Room"));
	Node *old_lamp = test::in_tree(test::node("Node", "Lamp"), old_room);
	const NodePath path("../Room/Lamp");
	CHECK_EQ(machine->call("node_at", path), Variant(old_lamp));
	old_room->set_name("Attic");
	// The old lamp still exists under Attic, so a node remembered from the first lookup would
	// wrongly be found here.
	CHECK_EQ(machine->call("node_at", path), nobody());
	// The inner call makes the new Room, since arguments are evaluated before the call that needs
	// them, and the lamp is put under it.
	Node *lamp = test::in_tree(test::node("Node", "Lamp"), test::in_tree(test::node("Node", "Room")));
	CHECK_EQ(machine->call("node_at", path), Variant(lamp));
}

TEST("The machine of a node is its own, else the nearest above") {
	const auto find = [](const char *function, Node *node) {
		return ClassDBSingleton::get_singleton()->class_call_static("TWMachine", function, node);
	};
	Node *body = test::in_tree(test::node("Node", "Body"));
	Node *hand = test::in_tree(test::node("Node", "Hand"), body);
	CHECK_EQ(find("machine_of_or_above", hand), nobody());
	Node *extra = test::in_tree(test::machine(two_states(), "Extra"), body);
	// Any name will do while this is the only machine of the node.
	CHECK_EQ(find("machine_of", body), Variant(extra));
	Node *machine = test::in_tree(test::machine(two_states(), "Machine"), body);
	// A child called Machine takes precedence, although Extra was there first.
	CHECK_EQ(find("machine_of", body), Variant(machine));
	// This function looks only at the node itself; the other one climbs to Body and finds its
	// machine.
	CHECK_EQ(find("machine_of", hand), nobody());
	CHECK_EQ(find("machine_of_or_above", hand), Variant(machine));
}

TEST("Variables start with what the design, the node and code say, within their limits") {
	const Ref<Resource> design = two_states();
	// Limits are numbers or names of other variables, and blanks around a name don't count.
	// Bounded thus lies between low, 2, and cap, whose 30 is itself cut to 20. Bounded is listed
	// before cap, so that limit has to be settled first, whatever the order. As the cases below
	// show, starts 1 begins at the upper limit and starts 2 at a share of the range.
	design->set("variables",
			Array::make(test::variable("whole", 4), test::variable("number", 1.5), test::variable("text", "a"),
					test::variable("list", Array::make(1)), test::variable("friend", Variant()),
					test::variable("low", 2.0),
					test::variable("bounded", 50, { { "never_below", " low " }, { "never_above", "cap" } }),
					test::variable("cap", 30.0, { { "never_above", "20" } }),
					test::variable("full", 0, { { "never_below", "10" }, { "never_above", "20" }, { "starts", 1 } }),
					test::variable("odd", 0, { { "never_above", "7.5" }, { "starts", 1 } }),
					test::variable("share", 0,
							{ { "never_below", "10" }, { "never_above", "20" }, { "starts", 2 }, { "share", 25.0 } })));
	// Both sets of values are given before the machine enters the tree, because entering starts
	// it.
	const auto start = [&](const Dictionary &starting, const Dictionary &handed) {
		Node *machine = test::machine(design);
		machine->set("starting_values", starting);
		machine->set("handed_values", handed);
		return test::in_tree(machine);
	};

	// A value of the wrong kind leaves the design's own: 2.5 and "7" don't fit the whole number 4.
	// A whole 7 does fit a number and becomes 7.0. A path becomes the node it leads to, here the
	// root as the machine's parent. Odd ends at 7, the whole number below 7.5. Share begins a
	// quarter of the way from 10 to 20, at 12.5, rounded to 13.
	const struct {
		const char *variable;
		Variant start;
		Variant wanted;
	} cases[] = {
		{ "whole", 7, 7 },
		{ "whole", 2.5, 4 },
		{ "whole", "7", 4 },
		{ "number", 7, 7.0 },
		{ "text", StringName("b"), "a" },
		{ "text", "b", "b" },
		{ "list", Array::make(2, 3), Array::make(2, 3) },
		{ "friend", NodePath(".."), test::tree()->get_root() },
		{ "friend", 3, Variant() },
		{ "unknown", 1, Variant() },
		{ "bounded", 90, 20 },
		{ "bounded", -1, 2 },
		{ "cap", 90.0, 20.0 },
		{ "odd", 3, 7 },
		{ "full", 3, 20 },
		{ "share", 3, 13 },
	};
	for (const auto &[name, given, wanted] : cases) {
		Node *machine = start(test::dictionary({ { StringName(name), given } }), {});
		const Variant value = machine->call("get_value", name);
		CHECK_EQ(value, wanted);
		// The type is compared separately, as 7 and 7.0 count as equal.
		CHECK_EQ(value.get_type(), wanted.get_type());
		memdelete(machine);
	}
	// Handed values go further than starting values: an unknown name is taken on, and 12 replaces
	// the 13 that share would begin with.
	Node *machine = start({}, test::dictionary({ { StringName("unknown"), 1 }, { StringName("share"), 12 } }));
	CHECK_EQ(machine->call("get_value", "unknown"), Variant(1));
	CHECK_EQ(machine->call("get_value", "share"), Variant(12));
}

TEST("Whoever looks at a machine before it starts, or writes its variables, leaves its start as it is") {
	const test::Properties at_most_5 = { { "never_above", "5" } };
	const auto design = [&](int hp) {
		return test::design(Array::make(test::state("A")),
				{ { "variables", Array::make(test::variable("hp", hp), test::variable("keys", 1, at_most_5)) } });
	};
	// Three ways to change hp after the machine has been looked at but before it starts.
	const struct {
		const char *setting;
		Variant value;
		int hp;
	} cases[] = {
		{ "template", design(50), 50 },
		{ "starting_values", test::dictionary({ { StringName("hp"), 4 } }), 4 },
		{ "handed_values", test::dictionary({ { StringName("hp"), 5 } }), 5 },
	};
	for (const auto &[setting, value, hp] : cases) {
		Node *level = test::node("Node", "Level");
		Node *first = test::in_tree(test::node("Node", "First"), level);
		Node *machine = test::in_tree(test::machine(design(3)), level);
		// First stands before the machine, so its ready comes while the machine hasn't started.
		// The setting and value are copied by name because C++17 can't capture structured bindings
		// directly.
		first->connect("ready", test::callable([&, setting = setting, value = value](const Array &) {
			// Looking must not fix the values: 3 is read here, yet the setting made below still
			// decides what hp starts with.
			CHECK_EQ(test::value_in(machine, "hp"), Variant(3));
			machine->call("set_value", "keys", 9);
			// The limit already holds before the start, so 9 becomes 5.
			CHECK_EQ(test::value_in(machine, "keys"), Variant(5));
			machine->set(setting, value);
			return Variant();
		}));
		test::in_tree(level);
		CHECK_EQ(test::value_in(machine, "hp"), Variant(hp));
		// The value written before the start outlives it, even in the case where the whole
		// template was exchanged.
		CHECK_EQ(test::value_in(machine, "keys"), Variant(5));
		// What was written then isn't written again.
		machine->call("start");
		// The second start takes the design's 1 again.
		CHECK_EQ(test::value_in(machine, "keys"), Variant(1));
		memdelete(level);
	}
}

TEST("What an event brings is stored where it fits") {
	// Each way leads back to A and stores the event's data in the variable of the same name.
	const Ref<Resource> state = test::state("A",
			{ { "whole", "A", "whole" }, { "number", "A", "number" }, { "text", "A", "text" }, { "any", "A", "any" } });
	const Ref<Resource> design = test::design(Array::make(state),
			{ { "variables",
					Array::make(test::variable("whole", 4, { { "never_above", "9" } }), test::variable("number", 1.5),
							test::variable("text", "a"), test::variable("any", Variant()),
							test::variable("below", 9.0, { { "never_above", "number" } })) } });
	Node *machine = test::in_tree(test::machine(design));
	// The cases run on one machine and build on each other: 2.7 is cut to 2, "7" is refused and
	// leaves that 2, 70 and infinity are held at the limit of 9. Unlike a starting value, a
	// StringName is accepted for text.
	const struct {
		const char *variable;
		Variant data;
		Variant wanted;
	} cases[] = { { "whole", 2.7, 2 }, { "whole", "7", 2 }, { "whole", 70, 9 }, { "whole", 3, 3 },
		{ "whole", INFINITY, 9 }, { "number", 3, 3.0 }, { "number", true, 1.0 }, { "text", StringName("b"), "b" },
		{ "text", 5, "b" }, { "any", 5, 5 } };
	for (const auto &[name, data, wanted] : cases) {
		machine->call("send_event", name, data);
		CHECK_EQ(machine->call("get_value", name), wanted);
	}
	CHECK_EQ(machine->call("_core_store_event_data", "whole", 5), Variant(true));
	// 5.5 gets a false answer because a whole number can't hold it unchanged, just as it can't
	// hold text.
	CHECK_EQ(machine->call("_core_store_event_data", "whole", 5.5), Variant(false));
	CHECK_EQ(machine->call("_core_store_event_data", "whole", "text"), Variant(false));
	// A variable that follows another's value keeps to it.
	CHECK_EQ(machine->call("get_value", "below"), Variant(1.0));
}

TEST("Each system event is heard from whoever sends it") {
	test::Reports reports;
	// The signal may differ from the event: hidden is heard through visibility_changed, which also
	// reports showing, and button_down through gui_input.
	const struct {
		const char *target;
		const char *event;
		// Empty when the target never sends it.
		const char *signal;
	} cases[] = {
		{ "Node", "application_focus_out", "focus_exited" },
		{ "Node", "close_requested", "close_requested" },
		{ "Node", "child_order_changed", "child_order_changed" },
		{ "Node3D", "hidden", "visibility_changed" },
		{ "Node", "hidden", "" },
		{ "RigidBody3D", "body_entered", "body_entered" },
		{ "Area2D", "area_exited", "area_exited" },
		{ "RigidBody2D", "area_exited", "" },
		{ "Control", "focus_entered", "focus_entered" },
		{ "Control", "text_submitted", "" },
		{ "LineEdit", "text_submitted", "text_submitted" },
		{ "Button", "pressed", "pressed" },
		{ "Button", "button_down", "gui_input" },
		{ "Control", "mouse_exited", "mouse_exited" },
		{ "Node2D", "pressed", "" },
	};
	for (const auto &[type, event, signal] : cases) {
		Node *target = test::in_tree(test::node(type, "Target"));
		// The event is named only by a way out of the state. That is enough for the machine to
		// find the signal for it.
		Node *machine =
				test::in_tree(test::machine(test::design(Array::make(test::state("A", { { event, "A" } })))), target);
		const Array connections = machine->get("_system_connections");
		CHECK_EQ(connections.is_empty() ? String() : String(Array(connections[0])[1]), signal);
		// There is either a connection or a report that the target never sends the event, but not
		// both and not neither.
		CHECK_EQ(reports.take().contains("which never sends it"), connections.is_empty());
		if (type == String("RigidBody3D")) {
			// A rigid body emits body_entered only with contact monitoring on and room for at
			// least one contact, so listening has to set both.
			CHECK(bool(target->get("contact_monitor")));
			CHECK_EQ(target->get("max_contacts_reported"), Variant(4));
		}
		// Takes the machine along, so each case begins without the connections of the one before.
		memdelete(target);
	}

	const Ref<Resource> design = test::design(Array::make(test::state("A", { { "text_submitted", "A", "said" } })));
	Node *lost = test::machine(design, "Lost");
	lost->set("target_path", NodePath("../Nobody"));
	// Asked before the machine has entered the tree, it declines without a word: the exact text
	// expected below leaves no room for a second report.
	CHECK(!bool(lost->call("_listen_to_system_event", "close_requested")));
	test::in_tree(lost);
	CHECK_EQ(reports.take(),
			"Machine on Lost waits for text_submitted, but its node is missing, which never sends it. That takes a LineEdit.");

	// Once, however often it started, and with what the signal brought.
	Node *line = test::in_tree(test::node("LineEdit", "Line"));
	Node *machine = test::in_tree(test::machine(design), line);
	// The machine already started on entering the tree, so this is its second start.
	machine->call("start");
	CHECK_EQ(line->get_signal_connection_list("text_submitted").size(), 1);
	line->emit_signal("text_submitted", "open sesame");
	CHECK_EQ(test::value_in(machine, "said"), Variant("open sesame"));
}

TEST("Clicks count when they begin and end on the target") {
	const Ref<Resource> design = test::design(
			Array::make(test::state("A", { { "pressed", "A" }, { "right_pressed", "A" }, { "button_up", "A" } })));
	Array heard;
	const auto listen = [&](Node *machine) {
		machine->connect("event_sent", test::callable([&](const Array &event) {
			heard.push_back(String(event[0]));
			return Variant();
		}));
	};

	// Mouse filter 2 ignores the mouse, and such a control gets no clicks. The machine is expected
	// to change it to 1, which lets them through.
	Node *panel = test::in_tree(test::node("Control", "Panel", { { "size", Vector2(10, 10) }, { "mouse_filter", 2 } }));
	listen(test::in_tree(test::machine(design), panel));
	CHECK_EQ(panel->get("mouse_filter"), Variant(1));
	panel->emit_signal("gui_input", click(false));
	panel->emit_signal("gui_input", click(true));
	panel->emit_signal("gui_input", click(false, Vector2(50, 5)));
	panel->emit_signal("gui_input", click(true));
	panel->emit_signal("gui_input", click(false));
	panel->emit_signal("gui_input", click(true, Vector2(), MOUSE_BUTTON_RIGHT));
	panel->emit_signal("gui_input", click(false, Vector2(), MOUSE_BUTTON_RIGHT));
	// The first release had no press and gives nothing. The one at (50, 5) is off the panel and
	// gives only button_up. The full click gives pressed and then button_up. The right button
	// gives right_pressed alone.
	CHECK_EQ(heard, Array::make("button_up", "pressed", "button_up", "right_pressed"));

	heard.clear();
	Node *area = test::in_tree(test::node("Area2D", "Area", { { "input_pickable", false } }));
	Node *machine = test::in_tree(test::machine(design), area);
	listen(machine);
	// An area that isn't pickable gets no input events, so the machine switches this on as it did
	// the panel's filter.
	CHECK(bool(area->get("input_pickable")));
	const auto send = [&](const Ref<InputEvent> &event) {
		area->emit_signal("input_event", area->get_viewport(), event, 0);
	};
	// Pressed on the area and let go beside it; pressed beside it and let go on it.
	send(click(true));
	// An area hears nothing of a release beside it. Leaving it must end the click, so the release
	// that follows doesn't count as pressed.
	area->emit_signal("mouse_exited");
	send(click(false));
	send(click(true));
	send(click(false));
	// The broken click gives one button_up, the whole one pressed and button_up.
	CHECK_EQ(heard, Array::make("button_up", "pressed", "button_up"));

	machine->call("stop");
	CHECK_EQ(machine->get("_system_connections"), Variant(Array()));
	// Stopping must cut the connection at the area too, and not just clear the machine's own list.
	CHECK(!area->has_connections("input_event"));
}

// What a machine asks of a navigation agent.
static const test::Script agent_script("res://agent.gd", R"(
	extends Node
	signal velocity_computed(safe_velocity: Vector3)
	var velocity
)");

TEST("A body that avoids others keeps its own fall, and goes on when its agent sees no way") {
	Node *machine = test::in_tree(test::machine(two_states()));
	Node *body = test::in_tree(test::node("CharacterBody3D", "Body"));
	Node *agent = test::in_tree(test::node("Node", "Agent"), body);
	// A plain node has neither the signal nor the velocity; the script adds the two things that
	// the machine uses of an agent.
	agent->set_script(ResourceLoader::get_singleton()->load("res://agent.gd"));
	// In the first case the agent decides x and z while y keeps its fall of -5. In the second its
	// answer is almost zero along the ground, which counts as seeing no way, so the wanted
	// velocity stays, and the 2 upwards is ignored.
	const struct {
		Vector3 wanted;
		Vector3 safe;
		Vector3 result;
	} cases[] = {
		{ Vector3(3, -5, 0), Vector3(0, 0, 3), Vector3(0, -5, 3) },
		{ Vector3(3, -5, 0), Vector3(0.001f, 2, 0), Vector3(3, -5, 0) },
	};
	for (const auto &[wanted, safe, result] : cases) {
		body->set("velocity", wanted);
		// Each question is good for one answer, so the agent is asked anew in each case.
		machine->call("_ask_the_agent", agent, body);
		agent->emit_signal("velocity_computed", safe);
		CHECK_EQ(body->get("velocity"), Variant(result));
	}

	// An answer that nobody asked for moves nothing.
	const Variant place = body->get("position");
	agent->emit_signal("velocity_computed", Vector3(3, 0, 0));
	CHECK_EQ(body->get("position"), place);
	memdelete(body);

	// So does one that is seen from the side, though its agent knows nothing of up and down there.
	Node *climber = test::in_tree(test::node("CharacterBody2D", "Climber", { { "velocity", Vector2(30, 400) } }));
	Node *guide = test::in_tree(test::node("Node", "Agent"), climber);
	guide->set_script(ResourceLoader::get_singleton()->load("res://agent.gd"));
	// Marks the body as seen from the side, where y is the fall and not a direction to walk in.
	climber->set_meta("tarnwick_side_on", true);
	machine->call("_ask_the_agent", guide, climber);
	// The agent is asked about the walk alone: 400 of fall is held back, and put together again
	// with the 20 that it answers.
	CHECK_EQ(guide->get("velocity"), Variant(Vector2(30, 0)));
	guide->emit_signal("velocity_computed", Vector2(20, 0));
	CHECK_EQ(climber->get("velocity"), Variant(Vector2(20, 400)));
	memdelete(climber);
}

// The engine's own template for scripts comes with the first two.
static std::string called_back;
// Each callback adds its word to called_back, so the text shows which of them ran and in what
// order. None calls super, so the machine's own work may not depend on these callbacks reaching
// it.
static const test::Script own_script("res://door.gd", R"(
	extends TWMachine
	func _ready():
		told.call("ready ")
	func _process(_delta):
		told.call("frame ")
	func _exit_tree():
		told.call("gone")
)",
		{ { "told", [](const Array &what) {
			   called_back += String(what[0]).utf8().get_data();
			   return Variant();
		   } } });

TEST("A machine runs, and lets go, whatever callbacks a script of its own has") {
	const Ref<Resource> waits = test::resource("TWWaitAction", { { "seconds", 0.15 } });
	const Ref<Resource> shut = test::state("Shut", { { "FINISHED", "Open" } }, { { "actions", Array::make(waits) } });
	Node *machine = test::machine(test::design(Array::make(shut, test::state("Open"))));
	// Set before the machine enters the tree, so the script's own _ready is the one that is
	// called.
	machine->set_script(ResourceLoader::get_singleton()->load("res://door.gd"));
	test::in_tree(machine);
	// Four frames of 0.1 seconds: the wait of 0.15 is over in the second, and each frame adds its
	// word to the text checked below.
	test::play(4, 0.1);
	CHECK_EQ(test::state_of(machine), "Open");
	leave(machine);
	CHECK(!bool(machine->call("is_running")));
	CHECK_EQ(String(called_back.c_str()), "ready frame frame frame frame gone");
	memdelete(machine);
}
