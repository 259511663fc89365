// What the node actions read as, and what they say when they are set wrongly.

#include "stage.hpp"

using namespace godot;
using namespace test;

// Checks the words of the node actions: their captions, the warnings they give in a running
// machine, and the problems they report to the editor. Most of it is tables, where a row names an
// action, its settings and the text expected for them; expect_captions() and expect_warnings() go
// through the rows. The editor's checks are called directly on a resource, without a machine. The
// last case turns to the helpers behind the actions and hands them too few arguments.
TEST("Node actions have captions") {
	const Ref<PackedScene> arrow = packed(node("Node2D", "Arrow"));
	// The captions take the scene's name from its file, so they say "arrow" and not "Arrow", the
	// name of the root. The path is only set on the resource and nothing is saved there.
	arrow->set_path("res://shots/arrow.tscn");
	// Captions show just the last name of a path, here Crate.
	const NodePath crate("../../Crate");
	// Besides plain settings, the rows cover half-filled ones. A blank name reads as "(pick one)",
	// a group without an event gets a question mark, and an Enable Node choice of 2, which is
	// neither of the two, reads as "Enable or disable". Blanks around a name are dropped, as in "
	// Fuse ". A spread of -360 is a full circle just like 360, so it is called a ring. Rows with a
	// degree sign or an arrow are U literals, so that those characters arrive as code points and
	// not as bytes of some encoding.
	expect_captions({
			{ "TWAddNodeAction", {}, "Pick a kind of node to add under Self" },
			{ "TWAddNodeAction", { { "type", "Timer" }, { "node_name", " Fuse " }, { "store_in", "fuse" } },
					"fuse = a new Timer under Self, called Fuse" },
			{ "TWBulletPatternAction", { { "scene", arrow }, { "aim", 1 } }, "Fire an arrow at nothing yet" },
			{ "TWBulletPatternAction",
					{ { "scene", arrow }, { "count", 3 }, { "spread", 30 }, { "aim", 3 }, { "angle", 45 } },
					U"Fire 3 arrow across 30° at 45°" },
			{ "TWBulletPatternAction",
					{ { "scene", arrow }, { "count", 9 }, { "spread", -360 }, { "gap", 2 }, { "turn_each_shot", 10 },
							{ "every_seconds", 0.5 } },
					U"Fire a ring of 9 arrow with a gap of 2, turning 10° a shot every 0.5 s" },
			{ "TWCallMethodAction", {}, "Pick something to call" },
			{ "TWCallStaticMethodAction",
					{ { "class_or_singleton", "OS" }, { "method_name", "get_name" }, { "store_result_in", "system" } },
					"system = OS.get_name" },
			{ "TWCarryAction", { { "change", 1 }, { "node_path", crate } }, "Put down Crate" },
			{ "TWDuplicateAction", {}, "Copy Self" },
			{ "TWEmitSignalAction", { { "signal_name", "hit" }, { "argument_count", 3 }, { "argument_2", 1.5 } },
					"Self emits hit with nothing, 1.5" },
			{ "TWEnableNodeAction", { { "what", 2 } }, "Enable or disable Self" },
			{ "TWFindChildAction", { { "store_in", "door" }, { "node_name", " " } },
					"door = the node called (pick one)" },
			{ "TWGetChildrenAction", { { "store_child_in", "last" }, { "index", -1 }, { "store_count_in", "n" } },
					"last = child -1 of Self, n = how many children Self has" },
			{ "TWGetParentAction", { { "store_in", "shelf" } }, "shelf = the parent of Self" },
			{ "TWGroupAction",
					{ { "change", 3 }, { "group", "coins" }, { "store_list_in", "all" }, { "only_under_path", crate } },
					"all = everyone in coins inside Crate" },
			{ "TWGroupSwitchAction",
					{ { "groups", Array::make("enemy", "wall") }, { "events", Array::make("HIT") },
							{ "otherwise_event", "MISS" } },
					U"Switch on the groups of Self: enemy → HIT, wall → ?, else → MISS" },
			{ "TWInstantiateAction", { { "scene_path", "res://boom.tscn" }, { "every_seconds", 2 } },
					"Spawn boom every 2 s" },
			{ "TWQueueFreeAction", { { "group", "coins" }, { "delay", 0.5 } },
					"Destroy every node in coins after 0.5 s" },
			{ "TWReparentAction", { { "keep_global_transform", false } },
					"Move Self under the scene, in the same place relative to it" },
			{ "TWSetProcessModeAction", { { "process_mode", 2 } }, "Set Self's Process Mode to When Paused" },
	});
}

TEST("A class, a method, a signal or a scene that isn't there is told of, and the state goes on") {
	// Paths start at the machine, so this is a sibling that doesn't exist, and ".." below is the
	// node that owns the machine.
	const NodePath nobody("../Nobody");
	const NodePath self("..");
	// The root is a plain Node and has no place in 2D or 3D, which makes the scene unusable as a
	// bullet. The Node2D after it is the usable one.
	const Ref<PackedScene> plain = packed(node("Node", "Plain"));
	const Ref<PackedScene> flat = packed(node("Node2D", "Flat"));
	// The calls below differ only in the class, the method and the count, so each of them becomes
	// a table with a single row.
	const auto call_static = [](const char *named, const char *method, int count, const char *warning) {
		expect_warnings({ { "TWCallStaticMethodAction",
				{ { "class_or_singleton", named }, { "method_name", method }, { "argument_count", count } },
				warning } });
	};
	call_static("OS", "", 0, "Call Static Method on Machine has no method picked");
	// The method exists but takes no values, so a count of 3 is too many.
	call_static("OS", "get_name", 3, "Call Static Method on Machine: Argument Count is 3");
	call_static("OS", "fly", 0, "Call Static Method on Machine: OS can do nothing called \"fly\"");
	// The method is there but needs an instance. For this class the warning says that it is not a
	// static func, while for the engine's Node in the next call it says that there is no static
	// method of that name.
	call_static("TWDialogueBox", "is_talking", 1,
			"Call Static Method on Machine: TWDialogueBox's is_talking is not a static func");
	call_static("Node", "get_name", 0, "Call Static Method on Machine: Node has no static method called \"get_name\"");
	// The name differs from FileAccess only in its capitals, and that is enough not to be found.
	call_static("fileaccess", "file_exists", 1,
			"Call Static Method on Machine: there is no class, singleton or autoload called fileaccess");
	// Here class and method are both right. What is wrong is the count: one value is needed and
	// none is handed over.
	call_static("FileAccess", "file_exists", 0,
			"Call Static Method on Machine: FileAccess.file_exists takes 1 value, and Argument Count hands it 0");
	// A fourth entry is the class of the machine's owner, a plain Node if left out, and a fifth
	// gives the machine's variables. The Bullet Pattern rows fill in the scene, the count, an
	// owner with a place and the group one after another, so that each gets as far as the mistake
	// it is about. A gap of 5 in a pattern of 5 would fire nothing, so 4 is used and one bullet is
	// left. A Dragon with a missing parent is told about the parent first. An argument count of -1
	// counts as 0 for Call Method, but Emit Signal names it as it is.
	expect_warnings({
			{ "TWCallStaticMethodAction",
					{ { "class_or_singleton", "Engine" }, { "method_name", "set_time_scale" }, { "argument_count", 1 },
							{ "argument_1", "fast" } },
					"Call Static Method on Machine: Engine.set_time_scale takes a float for Argument 1, which is a String" },
			{ "TWAddNodeAction", { { "type", " " } }, "Add Node on Machine has no kind of node picked" },
			{ "TWAddNodeAction", { { "type", "Dragon" }, { "parent_path", nobody } },
					"Add Node on Machine: Parent points at nothing, so there is nowhere to add the Dragon." },
			{ "TWAddNodeAction", { { "type", "Dragon" } },
					"Add Node on Machine: there is no kind of node called Dragon" },
			{ "TWAddNodeAction", { { "type", "CanvasItem" } },
					"Add Node on Machine: CanvasItem cannot be added as a node of its own. It is only a base" },
			{ "TWBulletPatternAction", { { "every_seconds", 0.01 } },
					"Bullet Pattern on Machine has no bullet scene picked" },
			{ "TWBulletPatternAction", { { "scene", flat }, { "count", 0 } },
					"Bullet Pattern on Machine has a Count of 0" },
			{ "TWBulletPatternAction", { { "scene", flat } },
					"Bullet Pattern on Machine: From, Owner, is a Node, which has no place" },
			{ "TWBulletPatternAction", { { "scene", flat } },
					"Bullet Pattern on Machine has nothing picked beside Hits Group", "Node2D" },
			{ "TWBulletPatternAction", { { "scene", flat }, { "hits_group", "foes" }, { "aim", 1 } },
					"Bullet Pattern on Machine aims At A Node, but no Target is picked", "Node2D" },
			{ "TWBulletPatternAction", { { "scene", flat }, { "hits_group", "foes" }, { "count", 5 }, { "gap", 5 } },
					"Bullet Pattern on Machine has a Gap of 5 in a pattern of 5, which would leave nothing to fire, so 4 is",
					"Node2D" },
			{ "TWBulletPatternAction", { { "scene", plain }, { "hits_group", "foes" } },
					"Bullet Pattern on Machine: the bullet scene", "Node2D" },
			{ "TWBulletPatternAction", { { "scene", flat }, { "hits_group", "foes" } },
					"Bullet Pattern on Machine fires 2D bullets from Owner, a 3D node", "Node3D" },
			{ "TWCallMethodAction", { { "node_path", nobody } }, "Call Method on Machine: Nobody points at nothing" },
			{ "TWCallMethodAction", { { "method", "fly" }, { "run_mode", EVERY_FRAME } },
					"Call Method on Machine: Owner can do nothing called \"fly\"", "Node", {}, false },
			{ "TWCallMethodAction", { { "method", "add_to_group" }, { "argument_count", -1 } },
					"Call Method on Machine: Owner's add_to_group takes 1 or 2 values, and Argument Count hands it 0, so nothing is called. Set Argument Count to 1 or 2." },
			{ "TWCallMethodAction",
					{ { "method", "move_child" }, { "argument_count", 2 }, { "argument_1", self },
							{ "argument_2", 0 } },
					"Call Method on Machine: Owner's move_child takes a Node for Argument 1, which is a NodePath, so nothing is called. Give it a Node." },
			{ "TWCallMethodAction", { { "method", "set_rotation" }, { "argument_count", 1 }, { "argument_1", "left" } },
					"Call Method on Machine: Owner's set_rotation takes a float for Argument 1, which is a String",
					"Node2D" },
			{ "TWCarryAction", { { "change", 1 } },
					"Carry on Machine: no node is picked, so there is nothing to put down." },
			{ "TWCarryAction", { { "node_path", self }, { "carried_by_path", nobody } },
					"Carry on Machine: there is no node at ../Nobody to carry Owner" },
			{ "TWCarryAction", { { "node_path", self } }, "Carry on Machine: Owner cannot carry itself" },
			{ "TWDuplicateAction", { { "node_path", nobody } }, "Duplicate on Machine: Nobody points at nothing" },
			{ "TWDuplicateAction", { { "node_path", NodePath("/root") } },
					"Duplicate on Machine: root is the top of the scene" },
			{ "TWEmitSignalAction", { { "signal_name", "died" } },
					"Emit Signal on Machine: Owner has no signal called died" },
			{ "TWEmitSignalAction", { { "signal_name", "renamed" }, { "argument_count", -1 } },
					"Emit Signal on Machine: Argument Count is -1" },
			{ "TWEmitSignalAction", { { "signal_name", "child_entered_tree" }, { "argument_count", 2 } },
					"Emit Signal on Machine: Owner's child_entered_tree hands over 1 value, and Argument Count is 2" },
			{ "TWEnableNodeAction", { { "node_path", nobody } }, "Enable Node on Machine: there is no node here" },
			{ "TWFindChildAction", { { "node_name", "  " } }, "Find Child on Machine has no name to look for" },
			{ "TWGetChildrenAction", {}, "Get Children on Machine has no variable" },
			{ "TWGetChildrenAction", { { "store_child_in", "it" } },
					"Get Children on Machine: Owner has 0 children, counted from 0, so there is no child 0. it is emptied.",
					"Node", { { "it", Variant() } } },
			{ "TWGetChildrenAction", { { "store_in", "it" } },
					"Get Children on Machine: it holds a bool, and this is an Array", "Node", { { "it", true } } },
			{ "TWGetParentAction", { { "store_in", "it" } },
					"Get Parent on Machine: it holds an int, and a parent is a Node", "Node", { { "it", 1 } } },
			{ "TWGroupAction", {}, "Group on Machine has no group named" },
			{ "TWGroupAction",
					{ { "group", "lit" }, { "change", 5 }, { "node_path", nobody }, { "run_mode", EVERY_FRAME } },
					"Group on Machine: there is no node here whose children to take out of lit." },
			{ "TWGroupAction", { { "group", "lit" }, { "only_under_path", nobody } },
					"Group on Machine: the node named in Only Under was not found, so there is nowhere to count" },
			{ "TWGroupSwitchAction", {}, "Group Switch on Machine has no groups" },
			{ "TWInstantiateAction", {}, "Instantiate on Machine has no scene picked" },
			{ "TWInstantiateAction", { { "scene_path", "res://gone.tscn" } },
					"Instantiate on Machine could not load res://gone.tscn" },
			{ "TWInstantiateAction", { { "scene", flat }, { "parent_path", nobody } },
					"Instantiate on Machine: Parent points at nothing" },
			{ "TWInstantiateAction", { { "scene", flat }, { "at", 1 } },
					"Instantiate on Machine is set to A Node, but At Node points at nothing" },
			{ "TWInstantiateAction", { { "scene", flat }, { "at", 4 }, { "at_node_path", self } },
					"Instantiate on Machine is set to One Of The Nodes Under, but Owner has no nodes under it" },
			{ "TWInstantiateAction", { { "scene", flat }, { "at", 5 } },
					"Instantiate on Machine is set to Somewhere Inside, but no node has no box" },
			{ "TWQueueFreeAction", { { "node_path", nobody } }, "Queue Free on Machine: Nobody points at nothing" },
			{ "TWQueueFreeAction", { { "node_path", NodePath("/root") } },
					"Queue Free on Machine: root is the game's own window" },
			{ "TWReparentAction", { { "new_parent_path", nobody } },
					"Reparent on Machine: New Parent points at nothing, so Owner stays" },
			{ "TWReparentAction", { { "new_parent_path", NodePath(".") } },
					"Reparent on Machine: Owner cannot go under Machine, which is inside it." },
			{ "TWReparentAction", { { "node_path", NodePath("/root") } },
					"Reparent on Machine: root is the top of the scene" },
			{ "TWSetProcessModeAction", { { "node_path", nobody } },
					"Set Process Mode on Machine: there is no node here" },
	});
}

TEST("The editor is told what is wrong before the game runs") {
	// Asks the resource itself, with no machine and no tree around it. The return type is written
	// out so that the Variant becomes a String before it is compared or searched.
	const auto call_problem = [](const char *named, const char *method) -> String {
		return resource("TWCallStaticMethodAction", { { "class_or_singleton", named }, { "method_name", method } })
				->call("call_problem");
	};
	CHECK_EQ(call_problem("Time", "get_ticks_msec"), "");
	// An engine singleton and a class of the add-on word this differently, so both are checked.
	CHECK_EQ(call_problem("Time", "fly"), "Time can do nothing called fly");
	CHECK_EQ(call_problem("TWDialogueBox", "fly"), "TWDialogueBox has nothing called fly");
	CHECK(call_problem("TWDialogueBox", "is_talking").begins_with("TWDialogueBox's is_talking is not a static func"));
	// No count is set, so it is 0, while the method needs one value.
	CHECK_EQ(call_problem("FileAccess", "file_exists"), "FileAccess.file_exists takes 1, and Argument Count is 0");

	// One list with three mistakes at once: three groups for a single event, "a" listed twice, and
	// a group that is only a blank.
	const PackedStringArray problems = resource(
			"TWGroupSwitchAction", { { "groups", Array::make("a", "a", " ") }, { "events", Array::make("x") } })
											   ->call("case_problems");
	// Joined into one text, so the number of problems and their order are checked along with the
	// words.
	CHECK_EQ(String("; ").join(problems),
			"it has 3 groups and 1 events, so give each group its event; a is listed twice, so the second one is never reached; one of its groups is empty, so it never matches");
	// Resource is a real class, so it is refused for not being a Node and not for being unknown.
	// The blanks around it don't get in the way.
	CHECK_EQ(ask("TWAddNodeAction", "type_problem", " Resource "),
			Variant("Resource cannot be added as a node of its own: it is not a kind of node"));
}

TEST("The helpers refuse a list that is too short") {
	Reports reports;
	// Each helper gets an empty list and must refuse it before it reads an argument that isn't
	// there. The text looked for is the size check itself, as the engine prints a failed
	// condition.
	for (const char *helper : { "add_node_class_named", "add_node_is_a_node", "add_node_can_make", "add_node_in_games",
				 "call_static_global_script", "call_static_native_record", "call_static_method_record" }) {
		ask("TWMachineBase", "native_helper", helper, Array());
		CHECK(reports.take().contains("arguments.size()"));
	}
	// The same helper accepts a list that is long enough, so the refusals above come from the
	// length and not from the way the helper is called.
	CHECK(ask("TWMachineBase", "native_helper", "add_node_in_games", Array::make("Timer")));
}
