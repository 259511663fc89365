// Nodes that are found, grouped, moved, switched off and removed.

#include "stage.hpp"

#include <memory>

using namespace godot;
using namespace test;

namespace {

// Runs the actions that look up, group, carry, reparent, disable and remove nodes, and checks the
// tree after each. Most cases build a small scene, let once() run an action from a chosen node,
// and read the nodes back. Since once() deletes its machine straight away, whatever has to be
// undone or finished later must be kept somewhere else. Several cases depend on this: a node is
// switched off by one machine and on by another, carried from hand to hand, or removed after a
// delay.
enum { DISABLE, ENABLE };
// The values of the Carry action's "change", in its own order. Picking up is 0 and is what happens
// when nothing is set.
enum { PICK_UP, PUT_DOWN, THROW };

// The events that a machine sends from now on.
std::shared_ptr<String> events_of(Node *machine) {
	// Shared with the callback, which holds its own reference and goes on writing after this
	// function has returned.
	const auto heard = std::make_shared<String>();
	machine->connect("event_sent", callable([heard](const Array &event) {
		*heard += String(event[0]) + " ";
		return Variant();
	}));
	return heard;
}

} // namespace

TEST("Children, parents and names are read into the kind of value that a variable holds") {
	Node *shelf = stage();
	// This machine is a child of the shelf as well, and so is the one that once() adds. Neither
	// may turn up in the list or the count.
	doing("TWWaitAction", {}, {}, shelf);
	Node *jar = under(shelf, "Node3D", "Jar", { { "position", Vector3(1, 2, 3) } });
	Node *cup = under(shelf, "Node3D", "Cup");
	Node *spoon = under(cup, "Node", "Spoon");
	CHECK_EQ(once(shelf, "TWGetChildrenAction", { { "store_in", "it" } }), Variant(Array::make(jar, cup)));
	// The variable starts as a float, so the count is stored as 2.0 and not as the int 2.
	CHECK_EQ(once(shelf, "TWGetChildrenAction", { { "store_count_in", "it" } }, 0.5), Variant(2.0));
	// Counted from the end, -2 is the jar. The variable holds a Vector3, so it gets the jar's
	// position instead of the node.
	CHECK_EQ(once(shelf, "TWGetChildrenAction", { { "store_child_in", "it" }, { "index", -2 } }, Vector3()),
			Variant(Vector3(1, 2, 3)));
	// A variable that holds a String gets the parent's name.
	CHECK_EQ(once(spoon, "TWGetParentAction", { { "store_in", "it" } }, ""), Variant("Cup"));
	// The root has no parent to give, and the 7 is left as it was.
	CHECK_EQ(once(spoon, "TWGetParentAction", { { "store_in", "it" }, { "node_path", NodePath("/root") } }, 7),
			Variant(7));

	const auto find = [&](const char *name, int where) {
		return node_in(
				once(cup, "TWFindChildAction", { { "node_name", name }, { "where", where }, { "store_in", "it" } }));
	};
	// Blanks around the name are ignored, but upper and lower case are not. With 0 the search
	// covers the whole scene and begins with its root, so "S*" meets Stage before Spoon. With 1 it
	// stays below the cup and doesn't count the cup itself.
	CHECK_EQ(find(" Jar ", 0), jar);
	CHECK_EQ(find("S*", 0), shelf);
	CHECK_EQ(find("S*", 1), spoon);
	CHECK(!find("Cup", 1) && !find("jar", 0));
}

TEST("Groups are joined, counted and told apart") {
	Node *world = stage();
	Node *room = under(world, "Node", "Room");
	Node *lamp = under(room, "Node", "Lamp");
	Node *candle = under(room, "Node", "Candle");
	// With 4 the children of the room join, with 0 the room itself. The list further down holds
	// only what is under the room, so the room is missing from it.
	once(room, "TWGroupAction", { { "group", "lit" }, { "change", 4 } });
	once(room, "TWGroupAction", { { "group", "lit" }, { "change", 0 } });
	const Properties inside = { { "group", "lit" }, { "change", 3 }, { "store_list_in", "it" },
		{ "only_under_path", NodePath("..") } };
	CHECK_EQ(once(room, "TWGroupAction", inside), Variant(Array::make(lamp, candle)));
	// Three nodes are in the group by now. No frame is played before the count, so nodes that are
	// only waiting to be freed must already be left out of it. The room goes on being used
	// afterwards.
	once(room, "TWQueueFreeAction", { { "group", "lit" } });
	CHECK_EQ(once(world, "TWGroupAction", { { "group", "lit" }, { "store_count_in", "it" } }), Variant(1));

	// The listener is connected after the machine has started, so its first answer is not heard.
	// The blank group matches nothing, and " hot " is read without its blanks.
	const auto heard = events_of(doing("TWGroupSwitchAction",
			{ { "groups", Array::make(" ", " hot ", "lit") }, { "events", Array::make("NEVER", "HOT", "LIT") },
					{ "otherwise_event", "DARK" }, { "run_mode", EVERY_FRAME } },
			{}, room));
	// Joining hot gives HOT, because it stands before lit in the list. Leaving lit changes nothing
	// while hot still matches. Leaving hot gives DARK, leaving it again gives nothing new, and
	// joining lit gives LIT.
	for (const auto &[group, change] :
			{ std::pair("hot", 0), { "lit", 1 }, { "hot", 1 }, { "hot", 1 }, { "lit", 0 } }) {
		once(room, "TWGroupAction", { { "group", group }, { "change", change } });
		play(2);
	}
	CHECK_EQ(*heard, "HOT DARK LIT ");
}

TEST("What is switched off comes back as it was, also a copy and after a second switching off") {
	Reports reports;
	Node *world = stage();
	Node *room = under(world, "Node", "Room", { { "process_mode", Node::PROCESS_MODE_PAUSABLE } });
	under(room, "CharacterBody3D", "Guard", { { "disable_mode", 1 } });
	under(room, "Node2D", "Secret", { { "visible", false } });
	// Reads the guard and the secret by their index. The machines that switch the room run under
	// the world, so these indices don't shift.
	const auto how = [](const Node *node) {
		return vformat("%d %s %d %s", node->get("process_mode"), node->get_child(0)->get("visible"),
				node->get_child(0)->get("disable_mode"), node->get_child(1)->get("visible"));
	};
	const auto turn = [&](const Node *node, int what) {
		once(world, "TWEnableNodeAction", { { "node_path", node->get_path() }, { "what", what } });
		return how(node);
	};
	const String on = how(room);
	// 4 is the disabled process mode. The secret was hidden to begin with, so it has to stay
	// hidden when the room comes back.
	const String off = "4 false 0 false";
	CHECK_EQ(turn(room, DISABLE), off);

	const Node *copy =
			node_in(once(world, "TWDuplicateAction", { { "node_path", NodePath("../Room") }, { "store_in", "it" } }));
	play();
	CHECK_EQ(turn(copy, ENABLE), on);
	// Copied by the engine and not by an action, so what is needed to come back has to travel with
	// the node. Switching this copy on must leave the first room off.
	const Node *by_hand = in_tree(room->duplicate());
	CHECK_EQ(how(by_hand), off);
	CHECK_EQ(turn(by_hand, ENABLE), on);
	CHECK_EQ(how(room), off);

	// The mode is changed while the room is off, and then the room is switched off once more. The
	// new mode, 3, is what comes back. The guard still gets its visible true and disable mode 1
	// from before the first switching off, not the values it had in between.
	once(world, "TWSetProcessModeAction", { { "node_path", NodePath("../Room") }, { "process_mode", 3 } });
	CHECK_EQ(turn(room, DISABLE), off);
	once(world, "TWEnableNodeAction", { { "node_path", NodePath("../Room/Guard") }, { "what", ENABLE } });
	CHECK(reports.take().contains("Guard is switched on, but Room above it is switched off"));
	CHECK_EQ(turn(room, ENABLE), "3 true 1 false");
	CHECK(!room->has_meta("tarnwick_enable_node"));
}

TEST("A copy made in a room that is switched off comes back with the room") {
	Node *world = stage();
	Node *room = under(world, "Node", "Room");
	under(room, "CharacterBody3D", "Guard", { { "disable_mode", 1 } });
	// Without "what" the node is disabled.
	once(world, "TWEnableNodeAction", { { "node_path", NodePath("../Room") } });
	const Node *copy = node_in(
			once(world, "TWDuplicateAction", { { "node_path", NodePath("../Room/Guard") }, { "store_in", "it" } }));
	// The copy joins the tree only at the end of the frame.
	play();
	CHECK(!copy->get("visible"));
	once(world, "TWEnableNodeAction", { { "node_path", NodePath("../Room") }, { "what", ENABLE } });
	CHECK_EQ(vformat("%s %d", copy->get("visible"), copy->get("disable_mode")), "true 1");
}

TEST("What is carried keeps its first record from hand to hand, and is thrown the way the hand faces") {
	Reports reports;
	Node *world = stage();
	Node *shelf = under(world, "Node2D", "Shelf");
	Node *ball = under(shelf, "RigidBody2D", "Ball", { { "collision_layer", 6 }, { "position", Vector2(9, 9) } });
	Node *left = under(world, "Node2D", "Left", { { "metadata/tarnwick_faces_left", true } });
	Node *right = under(world, "Node2D", "Right", { { "position", Vector2(50, 0) } });
	once(right, "TWCarryAction", { { "node_path", ball->get_path() } });
	CHECK(ball->get("freeze") && ball->get("global_position") == Variant(Vector2(50, 0)));
	// The ball goes straight from one hand to the other. Without the snap it stays at (50, 0),
	// although the left hand is at the origin.
	once(left, "TWCarryAction", { { "node_path", ball->get_path() }, { "snap_to_the_hand", false } });
	CHECK(ball->get_parent() == left && ball->get("global_position") == Variant(Vector2(50, 0)));
	// The path is the one from before the ball was picked up; by now the ball is under Left. It
	// must go back to the shelf, unfrozen and on layer 6, which is what it had before the first
	// hand. Left faces left, so the throw's x turns from 200 to -200.
	once(world, "TWCarryAction",
			{ { "change", THROW }, { "node_path", NodePath("/root/Stage/Shelf/Ball") },
					{ "throw", Vector2(200, -120) } });
	CHECK(ball->get_parent() == shelf && !ball->get("freeze") && int(ball->get("collision_layer")) == 6);
	CHECK_EQ(ball->get("linear_velocity"), Variant(Vector2(-200, -120)));

	Node *torch = under(shelf, "Area3D", "Torch", { { "scale", Vector3(1, 2, 3) } });
	Node *hand = under(world, "Node3D", "Hand", { { "rotation", Vector3(0.5, 1, 0.2) } });
	once(hand, "TWCarryAction", { { "node_path", torch->get_path() } });
	// The torch is under the hand by now, so it outlives the shelf it came from. Letting go then
	// puts it under the world.
	memdelete(shelf);
	CHECK_EQ(reports.take(), "");
	once(world, "TWCarryAction", { { "change", THROW }, { "node_path", torch->get_path() } });
	CHECK(reports.take().contains("Torch is a Area3D, which has no speed of its own"));
	CHECK_EQ(torch->get_parent(), world);
	// Of the hand's turn only the part about y is kept, so the torch stands upright, at its old
	// scale.
	CHECK_EQ(rounded(torch->get("rotation")), Variant(Vector3(0, 1, 0)));
	CHECK_EQ(rounded(torch->get("scale")), Variant(Vector3(1, 2, 3)));
}

TEST("Moves that have to wait are made in order, and never put a node under itself") {
	Reports reports;
	// Built outside the tree so that all the machines start together in in_tree(). At that moment
	// the parents are still busy adding children and nothing can be moved, so the moves have to
	// wait.
	Node *world = node("Node2D", "World");
	Node *key = under(world, "Node2D", "Key");
	Node *hero = under(world, "Node2D", "Hero");
	doing("TWCarryAction", { { "node_path", NodePath("../../Key") } }, {}, hero);
	Node *hen = under(world, "Node2D", "Hen");
	Node *egg = under(world, "Node2D", "Egg");
	// Either move is possible by itself. The hen asked first and goes under the egg; after that
	// the egg would end up under itself, so it stays where it is, without a report.
	doing("TWReparentAction", { { "new_parent_path", NodePath("../../Egg") } }, {}, hen);
	doing("TWReparentAction", { { "new_parent_path", NodePath("../../Hen") } }, {}, egg);
	in_tree(world);
	play();
	CHECK(key->get_parent() == hero && hen->get_parent() == egg && egg->get_parent() == world);
	CHECK_EQ(reports.take(), "");
}

TEST("What sleeps on a node falls when that is removed, which waits out a pause unless the machine doesn't") {
	Node *world = stage();
	// The top edge at y = 50 is exactly where the box ends, which is 100 high and centred on 0. In
	// 3D the block's top and the cube's bottom meet at -0.5 in the same way.
	const PackedVector2Array outline = { Vector2(-200, 50), Vector2(200, 50), Vector2(200, 90), Vector2(-200, 90) };
	under(under(world, "StaticBody2D", "Ledge"), "CollisionPolygon2D", "Shape", { { "polygon", outline } });
	Node *flat = under(world, "RigidBody2D", "Flat");
	under(flat, "CollisionShape2D", "Shape",
			{ { "shape", resource("RectangleShape2D", { { "size", Vector2(100, 100) } }) } });
	const Ref<Resource> cube = resource("BoxShape3D");
	under(under(world, "StaticBody3D", "Block", { { "position", Vector3(0, -1, 0) } }), "CollisionShape3D", "Shape",
			{ { "shape", cube } });
	Node *solid = under(world, "RigidBody3D", "Solid");
	under(solid, "CollisionShape3D", "Shape", { { "shape", cube } });
	play(120);
	// The case is about bodies that are asleep when their support goes, so it makes no sense to go
	// on if they are still awake.
	REQUIRE(flat->get("sleeping") && solid->get("sleeping"));

	once(world, "TWQueueFreeAction", { { "node_path", NodePath("../Ledge") }, { "delay", 0.1 } });
	// The menu runs during a pause, and the machine under it inherits that. So the block's 0.1 s
	// pass while the game is paused, and the ledge's do not.
	once(under(world, "Node", "Menu", { { "process_mode", Node::PROCESS_MODE_ALWAYS } }), "TWQueueFreeAction",
			{ { "node_path", NodePath("../../Block") }, { "delay", 0.1 } });
	tree()->set_pause(true);
	play(20);
	CHECK(world->has_node("Ledge") && !world->has_node("Block"));
	tree()->set_pause(false);
	play(50);
	// In 2D down is +y, in 3D it is -y. After the ledge's delay there are about 0.7 s left to
	// fall, more than 200 pixels at the default gravity.
	CHECK(Vector2(flat->get("position")).y > 100 && Vector3(solid->get("position")).y < -1);
}
