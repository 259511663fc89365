// Questions about a machine's variables, its states, chance and time, and about nodes of the scene.

#include "asking.hpp"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/variant/utility_functions.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

// The third argument of Asker is true here, where the comparison test passes false and calls the
// condition by hand. Tests keep the result and read it again with says as frames play and events
// arrive.
test::Asker every_frame(const char *kind, const test::Properties &settings, const Array &variables = Array()) {
	return test::Asker(nullptr, test::resource(kind, settings), true, variables);
}

// Wraps one value as the whole variable list of a machine, under the name it. The settings in
// these tests refer to that name, so both must change together.
Array it(const Variant &value) {
	return Array::make(test::variable("it", value));
}

// The conditions take their test as a plain number, so the order here is what gives a row its
// meaning: LESS is 4, and ENDS_WITH is 4 among the text tests. A new entry belongs at the place
// where the condition has it, not simply at the end.
enum Test { EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL, IS_TRUE, IS_FALSE };
enum TextTest { TEXT_EQUALS, TEXT_DIFFERS, CONTAINS, STARTS_WITH, ENDS_WITH, IS_EMPTY };

} // namespace

TEST("Values, numbers and texts compare as the question says") {
	// The Variant has to be made while the node is still alive. After memdelete it holds an object
	// that is gone, which is not the same as an empty Variant, and the rows below expect it to
	// count as false and as empty text.
	Node *gone = memnew(Node);
	const Variant freed = gone;
	memdelete(gone);
	// The rows must use these three pointers and not write the names out again, because the loop
	// tells the kinds apart by comparing pointers, not letters.
	const char *variable = "TWVariableCondition";
	const char *number = "TWCompareCondition";
	const char *text = "TWStringCompareCondition";
	// For numbers, the allowed gap is the first value times 0.00001, but at least 0.00001. With
	// 200 it is 0.002, so 200.0019 is equal and 200.003 is not. With 0 the lower bound counts:
	// 0.000009 passes and 0.00002 fails. Infinity needs an exact comparison first, as infinity
	// minus infinity is no number. Tests 9 and 7 lie outside their lists and pin down what an
	// unknown test answers.
	const struct {
		const char *kind;
		Variant held;
		int test;
		Variant with;
		bool answer;
	} cases[] = {
		{ variable, 5, EQUALS, 5.0, true },
		{ variable, 5, NOT_EQUALS, "5", true },
		{ variable, 5, GREATER, "3", true },
		{ variable, 5, GREATER_OR_EQUAL, 5, true },
		{ variable, 5, LESS, 5, false },
		{ variable, 5, LESS_OR_EQUAL, 5, true },
		{ variable, "door", EQUALS, StringName("door"), true },
		{ variable, freed, IS_TRUE, Variant(), false },
		{ variable, freed, IS_FALSE, Variant(), true },
		{ variable, Variant(), EQUALS, 0.0, false },
		{ variable, Array::make(1), IS_TRUE, Variant(), true },
		// How far apart still counts as equal goes by the first.
		{ number, 200, EQUALS, 200.0019, true },
		{ number, 200, EQUALS, 200.003, false },
		{ number, 200, NOT_EQUALS, 200.003, true },
		{ number, 0, EQUALS, 0.000009, true },
		{ number, 0, NOT_EQUALS, 0.000009, false },
		{ number, 0, EQUALS, 0.00002, false },
		{ number, INFINITY, EQUALS, INFINITY, true },
		{ number, "7", GREATER, 6, true },
		{ number, 3, 9, 3, true },
		{ text, "Door", TEXT_EQUALS, "door", true },
		{ text, 3, TEXT_EQUALS, "3", true },
		{ text, 3.0, TEXT_EQUALS, "3.0", true },
		{ text, "Trapdoor", TEXT_DIFFERS, "door", true },
		{ text, "Trapdoor", CONTAINS, "PDO", true },
		{ text, "Trapdoor", STARTS_WITH, "door", false },
		{ text, "Trapdoor", ENDS_WITH, "door", true },
		{ text, Variant(), CONTAINS, "", true },
		{ text, freed, IS_EMPTY, "", true },
		{ text, "x", 7, "x", false },
	};
	for (const auto &one : cases) {
		const bool is_number = one.kind == number;
		// The three kinds name their settings differently: a number is compared by first_variable
		// and second, a text by variable_name and text, and a plain value by variable_name and
		// value.
		const Ref<Resource> condition = test::resource(one.kind,
				{ { is_number ? "first_variable" : "variable_name", "it" }, { "test", one.test },
						{ is_number						   ? "second"
										: one.kind == text ? "text"
														   : "value",
								one.with } });
		const test::Asker asker(nullptr, condition, false, it(one.held));
		// The answer, however one gets it.
		const bool asked = asker.answer() == "yes";
		// The same condition is asked twice more by hand. The call to check gives the bare answer,
		// while evaluate takes invert into account, so invert is set between the two and after the
		// machine's own answer was read.
		const bool plain = condition->call("check", asker.machine, -1);
		condition->set("invert", true);
		const bool turned = condition->call("evaluate", asker.machine, -1);
		// The inverted answer must be the opposite, so here it is a match that counts as the
		// failure.
		if (asked != one.answer || plain != one.answer || turned == one.answer) {
			// All rows fail at this one line, so the message carries the row's own values to tell
			// which one it was.
			test::fail(__FILE__, __LINE__,
					vformat("%s of %s with %s, test %d: %s", one.kind, one.held, one.with, one.test, asked));
		}
		// Each row builds a machine of its own, which goes once the last call on it is done.
		memdelete(asker.machine);
	}
	// The rows above leave ignore_case alone and find Door equal to door. Switched off, the same
	// pair differs.
	const Ref<Resource> exact =
			test::resource(text, { { "variable_name", "it" }, { "text", "door" }, { "ignore_case", false } });
	CHECK_EQ(test::Asker(nullptr, exact, false, it("Door")).answer(), "no");
}

TEST("A question about variables costs nothing until one is written, and misses no change") {
	// The limit is 3, so 5 gives no, 2 gives yes and 4 gives no again. Each write has to turn the
	// answer by itself.
	test::Question asking(
			nullptr, "TWVariableCondition", { { "variable_name", "it" }, { "test", LESS }, { "value", 3 } }, it(5));
	asking.expect("no", "it is 5");
	asking.set_value("it", 2);
	asking.expect("yes", "it is 2");
	asking.set_value("it", 4);
	asking.expect("no", "it is 4");

	// The other side may be a variable too.
	const test::Asker less = every_frame("TWCompareCondition",
			{ { "first_variable", "it" }, { "test", LESS }, { "second_variable", "most" } },
			Array::make(test::variable("it", 5), test::variable("most", 3)));
	// A machine that asked by polling would have one of these switched on. With both off, a new
	// answer can only come from a variable being written.
	CHECK(!less.machine->is_processing() && !less.machine->is_physics_processing());
	CHECK(less.says("no"));
	// This writes the right-hand side: 5 was not below 3 but is below 6. A condition that listened
	// to its first variable alone would miss it.
	less.machine->call("set_value", "most", 6);
	CHECK(less.says("yes"));
	// While the machine is paused the old answer stands, although 9 is not below 6. The write must
	// still be remembered, since nothing writes again after the pause and the answer has to turn
	// to no then.
	less.machine->call("set_paused", true);
	less.set_value("it", 9);
	CHECK(less.says("yes"));
	less.machine->call("set_paused", false);
	CHECK(less.says("no"));

	// A node that is freed writes nothing, and one outside the tree tells nobody at all.
	for (const bool is_inside : { true, false }) {
		Node *foe = test::in_tree(test::node("Node", "Foe"));
		// One machine starts with the node in its variable, the other gets it by a later write.
		// The freeing has to be noticed both ways, and the two ask opposite questions so that both
		// answers must turn.
		const test::Asker alive =
				every_frame("TWVariableCondition", { { "variable_name", "it" }, { "test", IS_TRUE } }, it(foe));
		const test::Asker nobody = every_frame(
				"TWStringCompareCondition", { { "variable_name", "it" }, { "test", IS_EMPTY } }, it(Variant()));
		nobody.set_value("it", foe);
		CHECK(alive.says("yes") && nobody.says("no"));
		// Leaving the tree is not the end of a node: it still exists and may come back, so the
		// answers must hold. The first pass puts it back before it is freed, the second frees it
		// outside.
		foe->get_parent()->remove_child(foe);
		if (is_inside) {
			test::in_tree(foe);
		}
		test::play(3);
		// Even with the node outside the tree, the machine must not fall back on processing to
		// keep watch over it.
		CHECK(alive.says("yes") && nobody.says("no") && !alive.machine->is_processing());
		// Freed at once and without a write to either variable, so both machines have to find out
		// for themselves within the two frames that follow.
		memdelete(foe);
		test::play(2);
		CHECK(alive.says("no") && nobody.says("yes"));
	}
}

TEST("A changed variable is noticed once, while its state runs") {
	const test::Asker changed = every_frame("TWVariableChangedCondition", { { "variable_name", "it" } }, it(1));
	// Plays on and then reads the answer, so two calls in a row show whether a change is reported
	// once or goes on being reported.
	const auto next = [&] {
		test::play();
		return changed.says("yes");
	};
	CHECK(changed.says("no"));
	CHECK(!next());
	changed.set_value("it", 2);
	CHECK(next());
	CHECK(!next());
	// 2 and 2.0 count as the same value, so a change of type from whole number to float is no
	// change.
	changed.set_value("it", 2.0);
	CHECK(!next());
	const Array list = Array::make(Array::make(1));
	changed.set_value("it", list);
	CHECK(next());
	CHECK(!next());
	// Changes the inner array in place, from [[1]] to [[1, 2]], without set_value. The variable
	// still refers to the same outer array, so this shows only if the contents are compared with a
	// copy that goes all the way down.
	Array(Array(changed.machine->call("get_value", "it"))[0]).push_back(2);
	CHECK(next());
	CHECK(!next());

	// The value changes while the asking state is left. Coming back has to take the 3 as the new
	// starting point, or the change would be reported although it happened outside the visit.
	changed.machine->call("send_event", "rest");
	changed.set_value("it", 3);
	test::play();
	changed.machine->call("send_event", "ask");
	CHECK(!next());
	test::Question(nullptr, "TWVariableChangedCondition", { { "variable_name", "it" } })
			.expect("no", "nothing changes");
}

TEST("Chance is as likely as it says, and may stay the same for a visit") {
	// A fixed seed makes the rolls the same in each run, so the bounds below don't fail now and
	// then by bad luck.
	UtilityFunctions::seed(1);
	// Counts the yes answers over 400 rounds of play within a single visit, as no event is sent in
	// between.
	const auto yes_of_400 = [](double chance, bool once_per_visit) {
		const test::Asker luck =
				every_frame("TWChanceCondition", { { "chance", chance }, { "once_per_visit", once_per_visit } });
		int yes = 0;
		for (int i = 0; i < 400; i++) {
			test::play();
			yes += luck.says("yes");
		}
		memdelete(luck.machine);
		return yes;
	};
	CHECK_EQ(yes_of_400(0, false), 0);
	CHECK_EQ(yes_of_400(1, false), 400);
	// About 100 of 400 are expected at 0.25, with a usual spread of about 9. The bounds lie 40
	// away on either side, wide enough for chance and narrow enough to tell a quarter from a half.
	const int some = yes_of_400(0.25, false);
	CHECK(some > 60 && some < 140);
	// A single roll has to hold for the whole visit, so the sum is all or nothing. Rolling anew
	// each time would give about 200.
	const int all_or_none = yes_of_400(0.5, true);
	CHECK(all_or_none == 0 || all_or_none == 400);

	// Each visit rolls again.
	const test::Asker luck = every_frame("TWChanceCondition", { { "once_per_visit", true } });
	int yes = 0;
	for (int i = 0; i < 40; i++) {
		// Going to rest and back to ask ends one visit and begins another.
		luck.machine->call("send_event", "rest");
		luck.machine->call("send_event", "ask");
		yes += luck.says("yes");
	}
	CHECK(yes > 5 && yes < 35);
}

TEST("A time is up once, after its seconds and a part of the extra") {
	// Half a second is 30 frames at 60 a second. The test looks after 29 and after 31, one frame
	// to either side, so it does not depend on which exact frame counts as the last.
	const test::Asker over = every_frame("TWTimeoutCondition", { { "seconds", 0.5 } });
	test::play(29);
	CHECK(over.says("no"));
	test::play(2);
	CHECK(over.says("yes"));
	// Leaving the state and coming back must start the time from zero, or the answer would still
	// be yes.
	over.machine->call("send_event", "rest");
	over.machine->call("send_event", "ask");
	CHECK(over.says("no"));

	int later = 0;
	for (int i = 0; i < 10; i++) {
		// The extra lies between 0 and 0.5 s, so the time is up after 30 to 60 frames. The check
		// below allows one frame more at both ends, and the limit of 100 ends the loop if the
		// answer stays no.
		const test::Asker loose = every_frame("TWTimeoutCondition", { { "seconds", 0.5 }, { "random_extra", 0.5 } });
		int frames = 0;
		for (; loose.says("no") && frames < 100; frames++) {
			test::play();
		}
		CHECK(frames >= 29 && frames <= 61);
		// Counts the runs that clearly took longer than the bare 30 frames. If the extra is spread
		// evenly, about nine in ten do, so asking for more than three of ten leaves ample room and
		// still fails when no extra is added.
		later += frames > 33;
		// Once up, the time stays up for as long as the state runs.
		test::play(5);
		CHECK(loose.says("yes"));
		memdelete(loose.machine);
	}
	CHECK(later > 3);
}

namespace {

// A guard who is in Combat, and in there first Drawing and then Striking, which is an end.
Node *add_guard(Node *parent) {
	const Ref<Resource> drawing = test::state("Drawing", { { "drawn", "Striking" } });
	const Ref<Resource> striking = test::state("Striking", {}, { { "is_end_state", true } });
	const Ref<Resource> combat =
			test::state("Combat", { { "won", "Calm" } }, { { "sub_states", Array::make(drawing, striking) } });
	// Calm is listed first and no start is chosen, so the guard begins there. Likewise Drawing
	// comes before Striking inside Combat. The event foe leads into Combat and drawn leads on to
	// Striking.
	return test::in_tree(
			test::machine(test::design(Array::make(test::state("Calm", { { "foe", "Combat" } }), combat))), parent);
}

} // namespace

TEST("A machine is in a state while anything inside it runs") {
	Node *guard = test::in_tree(test::node("Node", "Guard"));
	Node *hurt_box = test::in_tree(test::node("Node", "HurtBox"), guard);
	Node *machine = add_guard(guard);
	Node *player = test::in_tree(test::node("Node", "Player"));
	// The path starts at the asking machine under Player, so two steps up is the root. It leads to
	// the HurtBox, which has no machine of its own: the guard's machine stands beside it, and the
	// condition has to find it from there.
	const NodePath path = "../../Guard/HurtBox";
	test::Question in_combat(player, "TWInStateCondition", { { "machine_path", path }, { "state_name", "Combat" } });
	test::Question striking(player, "TWInStateCondition", { { "machine_path", path }, { "state_name", "Striking" } });
	in_combat.expect("no", "the guard is calm");
	machine->call("send_event", "foe");
	in_combat.expect("yes", "the guard draws");
	striking.expect("no", "the guard draws");
	// Moving on from Drawing to Striking does not leave Combat, so now both questions are answered
	// with yes.
	machine->call("send_event", "drawn");
	in_combat.expect("yes", "the guard strikes");
	striking.expect("yes", "the guard strikes");
	machine->call("stop");
	in_combat.expect("no", "the guard's machine has stopped");
	CHECK(hurt_box->is_inside_tree());

	// Without a machine_path the question goes to the machine that asks.
	test::Question(player, "TWInStateCondition", { { "state_name", "Asking" } }).expect("yes", "it asks about itself");
	test::expect_warning(player, "TWInStateCondition", { { "machine_path", "../../Nobody" } },
			"In State on Machine: Machine points at no machine, so the answer is no. Pick a Machine, or a node with one under it.");
	test::expect_warning(player, "TWInStateCondition", { { "machine_path", path }, { "state_name", "Asleep" } },
			"In State on Machine: Guard has no state called Asleep, so the answer is always no. Pick the state from the list beside State Name.");
	test::expect_warning(player, "TWInStateCondition", {},
			"In State on Machine: this machine has no state called (none picked), so the answer is always no. Pick the state from the list beside State Name.");
}

TEST("What runs inside a state is finished when all of it is at an end") {
	for (const bool own_too : { false, true }) {
		// With require_own_actions the state's own actions have to be done as well, not just the
		// states inside it. Both settings run through the same steps and differ at one check.
		const Ref<Resource> condition =
				test::resource("TWSubStateFinishedCondition", { { "require_own_actions", own_too } });
		// This is one of Outer's own actions and goes on writing the answer into a variable. It
		// must not count itself as unfinished, or with require_own_actions the answer could not
		// become yes.
		const Ref<Resource> check = test::resource(
				"TWCheckAction", { { "condition", condition }, { "run_mode", 1 }, { "store_in", "answer" } });
		const Ref<Resource> wait = test::resource("TWWaitAction", { { "seconds", 0.5 } });
		const Ref<Resource> end = test::state("End", { { "back", "Work" } }, { { "is_end_state", true } });
		const Ref<Resource> outer = test::state("Outer", {},
				{ { "actions", Array::make(wait, check) },
						{ "sub_states", Array::make(test::state("Work", { { "done", "End" } }), end) } });
		Node *machine = test::in_tree(test::machine(test::design(Array::make(outer))));
		const auto answer = [&] {
			test::play(2);
			return bool(machine->call("get_value", "answer"));
		};
		CHECK(!answer());
		machine->call("send_event", "done");
		// Only a few frames have passed here, so the wait of 30 is still running. End alone is
		// enough without own actions, but not with them.
		CHECK_EQ(answer(), !own_too);
		// Now the wait is over too, and both settings agree.
		test::play(30);
		CHECK(answer());
		// An end state can be left again, and the answer has to go back to no with it.
		machine->call("send_event", "back");
		CHECK(!answer());
	}
	// Nothing runs inside.
	test::Question(nullptr, "TWSubStateFinishedCondition").expect("no", "there is nothing inside");
}

namespace {

// Torch extends TWBeacon, which extends Node2D, so Torch is two steps from the engine's own class.
// Objects in one file are built in the order they are written, which puts the base first.
const ScriptFile beacon("res://test/beacon.gd", "TWBeacon", [](ScriptBuilder &script) { script.extends("Node2D"); });
const ScriptFile torch("res://test/torch.gd", "Torch", [](ScriptBuilder &script) { script.extends("TWBeacon"); });

} // namespace

TEST("A node has others under it by their kind, however it is typed") {
	Node *hero = test::in_tree(test::node("Node2D", "Hero"));
	Node *hand = test::in_tree(test::node("Node2D", "Hand"), hero);
	// Neither capitals nor spaces around the name matter. Each pass starts without a timer, so the
	// one it adds has to stop counting by its end.
	for (const char *type : { "Timer", " timer ", "TIMER" }) {
		test::Question has_timer(hero, "TWHasChildOfTypeCondition", { { "type", type } });
		test::Question straight(hero, "TWHasChildOfTypeCondition", { { "type", type }, { "recursive", false } });
		has_timer.expect("no", "there is none");
		// The timer is the hero's grandchild at first. The default looks at any depth and finds
		// it, while recursive set to false looks at direct children and does not, until the timer
		// is moved.
		Node *timer = test::in_tree(test::node("Timer", "Fuse"), hand);
		has_timer.expect("yes", "the hand has one");
		straight.expect("no", "the hand has one");
		timer->reparent(hero);
		straight.expect("yes", "the hero has one");
		timer->queue_free();
		has_timer.expect("no", "it is gone");
	}
	// One that only waits for its end doesn't count any more.
	test::Question has_body(hero, "TWHasChildOfTypeCondition", { { "type", "physics body 2d" } });
	test::in_tree(test::node("CharacterBody2D", "Pet"), hero);
	has_body.expect("yes", "a body of another kind is one too");

	// To the engine this node is a plain Node2D. Its kind comes from the script alone, so the
	// condition must look at class names of scripts and of the scripts they extend.
	Node *torch = test::node("Node2D", "Torch");
	torch->set_script(ResourceLoader::get_singleton()->load("res://test/torch.gd"));
	test::in_tree(torch, hand);
	for (const char *type : { "Torch", "torch", "Beacon", "TWBeacon", "tw beacon" }) {
		test::Question(hero, "TWHasChildOfTypeCondition", { { "type", type } }).expect("yes", type);
	}

	const char *not_a_kind =
			"Has Child Of Type on Machine: there is no kind of node called %s, so the answer is always no. Pick one from the list beside Type.";
	// The first is no class at all. Resource is one, but no node can be of that kind, so it gets
	// the same warning.
	for (const char *type : { "Tmier", "Resource" }) {
		test::expect_warning(hero, "TWHasChildOfTypeCondition", { { "type", type } }, vformat(not_a_kind, type));
	}
	test::expect_warning(hero, "TWHasChildOfTypeCondition", { { "type", "  " } },
			"Has Child Of Type on Machine has no kind of node picked, so the answer is no. Pick one under Type, such as AnimationPlayer.");
	test::expect_warning(hero, "TWHasChildOfTypeCondition", { { "type", "Timer" }, { "node_path", "../Foe" } },
			"Has Child Of Type on Machine: there is no node here to look under, so the answer is no. Pick one under Node.");
}

TEST("A node is under another one, exists, is in a group and is seen") {
	Node *lift = test::in_tree(test::node("Node2D", "Lift"));
	Node *floor = test::in_tree(test::node("Node2D", "Floor"), lift);
	Node *crate = test::in_tree(test::node("Node2D", "Crate"));
	test::Question rides(crate, "TWIsChildOfCondition", { { "parent_path", "/root/Lift" } });
	test::Question straight(crate, "TWIsChildOfCondition", { { "parent_path", "/root/Lift" }, { "recursive", false } });
	// The test is given as a number: 2 asks whether the node is visible and 1 whether it is in a
	// group.
	test::Question seen(crate, "TWNodeCondition", { { "test", 2 } });
	rides.expect("no", "it stands beside the lift");
	crate->reparent(floor);
	rides.expect("yes", "it stands on the lift's floor");
	straight.expect("no", "it stands on the lift's floor");
	crate->reparent(lift);
	straight.expect("yes", "it hangs on the lift");
	seen.expect("yes", "nothing hides it");
	// This hides the lift and leaves the crate's own setting alone, so the answer has to take the
	// nodes above it into account.
	lift->call("hide");
	seen.expect("no", "the lift is hidden");
	crate->reparent(test::tree()->get_root());
	rides.expect("no", "it was taken off");
	// From the asking machine, two dots lead to the crate itself, and a node is not under itself.
	test::Question(crate, "TWIsChildOfCondition", { { "parent_path", ".." } }).expect("no", "it is asked about itself");

	test::Question heavy(crate, "TWNodeCondition", { { "test", 1 }, { "group", "heavy" } });
	heavy.expect("no", "it is in no group");
	crate->add_to_group("heavy");
	heavy.expect("yes", "it is in the group");
	crate->remove_from_group("heavy");
	heavy.expect("no", "it has left the group");

	// Held in a variable, wherever the path may lead.
	const test::Properties held = { { "node_path", "../../Lift" }, { "node_variable", "it" } };
	test::Question exists(crate, "TWNodeCondition", held, it(Variant()));
	exists.expect("no", "the variable is empty");
	exists.set_value("it", floor);
	exists.expect("yes", "the variable holds a node");
	floor->queue_free();
	exists.expect("no", "that node is gone");

	test::expect_warning(crate, "TWIsChildOfCondition", {},
			"Is Child Of on Machine has no Parent picked, so the answer is no. Pick the node it may be under.");
	// Both paths lead nowhere, and the warning is about Node, which is looked at before Parent.
	test::expect_warning(crate, "TWIsChildOfCondition", { { "node_path", "../No" }, { "parent_path", "../Neither" } },
			"Is Child Of on Machine: Node points at nothing, so the answer is no. Pick a node there.");
	test::expect_warning(crate, "TWIsChildOfCondition", { { "parent_path", "../Neither" } },
			"Is Child Of on Machine: Parent points at nothing, so the answer is no. Pick a node there.");
}

TEST("A comparison without its variable says so once") {
	// The machine has no score, so the typed 4 is compared in its place, and the warning says so.
	test::expect_warning(nullptr, "TWCompareCondition",
			{ { "first", 4 }, { "first_variable", "score" }, { "test", LESS }, { "second", 3 } },
			"Machine reads the variable score, which it does not have, so the value typed in beside that setting is used instead. Add score in its Variables tab, or pick a variable it has.");
	// It compares empty text, as it says.
	test::expect_warning(nullptr, "TWStringCompareCondition", { { "test", TEXT_DIFFERS } },
			"String Compare on Machine has no variable picked, so it compares empty text. Pick the variable holding the text under Variable Name.");
}

TEST("A question reads as a sentence in the graph") {
	// The captions come from the settings alone, without a machine. Numbers are tidied: 3.0 reads
	// 3, 0.125 becomes 13%, 0.333 s becomes 0.33 s, and 1.5 with 0.25 extra reads 1.5 to 1.75. An
	// at_least of -5 reads as 1, and a tiny margin as none. The unknown test 9 has no sign, which
	// leaves two spaces in the text.
	const struct {
		const char *kind;
		test::Properties settings;
		const char *caption;
	} cases[] = {
		{ "TWVariableCondition", { { "variable_name", "hp" }, { "test", LESS }, { "value", 3.0 } }, "hp < 3" },
		{ "TWVariableCondition", { { "variable_name", "hp" }, { "value", "" } }, "hp is empty" },
		{ "TWVariableCondition", { { "variable_name", "hp" }, { "test", IS_FALSE } }, "hp is false" },
		{ "TWCompareCondition", { { "first", 30 }, { "test", LESS }, { "second", 2.5 } }, "30 < 2.5" },
		{ "TWCompareCondition", { { "first_variable", "hp" }, { "test", 9 } }, "hp  0" },
		{ "TWVariableChangedCondition", { { "variable_name", "hp" } }, "hp changed in this state" },
		{ "TWStringCompareCondition", { { "variable_name", "who" }, { "test", STARTS_WITH }, { "text", "A" } },
				"who starts with \"A\"" },
		{ "TWStringCompareCondition", { { "variable_name", "who" }, { "test", IS_EMPTY } }, "who is empty" },
		{ "TWChanceCondition", { { "chance", 0.125 } }, "13% chance" },
		{ "TWTimeoutCondition", { { "seconds", 1.5 }, { "random_extra", 0.25 } }, "After 1.5 to 1.75 s" },
		{ "TWTimeoutCondition", { { "seconds", 0.333 } }, "After 0.33 s" },
		{ "TWInStateCondition", { { "state_name", "Calm" } }, "This machine is in Calm" },
		{ "TWSubStateFinishedCondition", {}, "Sub states completed" },
		{ "TWHasChildOfTypeCondition", {}, "Self has a (pick one) under it" },
		{ "TWHasChildOfTypeCondition", { { "type", " Timer " }, { "recursive", false } },
				"Self has a Timer straight under it" },
		{ "TWIsChildOfCondition", {}, "Self is under (pick one)" },
		{ "TWNodeCondition", { { "node_variable", "foe" }, { "test", 1 }, { "group", "mob" } }, "foe is in mob" },
		{ "TWNodeCondition", { { "test", 2 } }, "Self is visible" },
		{ "TWPlayingCondition", {}, "Animation is playing" },
		{ "TWPlayingCondition", { { "test", 2 }, { "fraction", 0.125 } }, "Clip is 13% through" },
		{ "TWPlayingCondition", { { "test", 3 }, { "animation_name", "run" } }, "The sprite is playing run" },
		{ "TWOnScreenCondition", { { "margin", 0.000001 } }, "Self is on the screen" },
		{ "TWOnScreenCondition", { { "margin", 10 } }, "Self is on the screen, give or take 10" },
		{ "TWNavigationReachableCondition", { { "it_has_arrived", true } }, "It has arrived" },
		{ "TWTileCondition", { { "test", 1 }, { "data_name", "ground" }, { "value", "ice" } }, "Tile's ground is ice" },
		{ "TWInventoryHasCondition", { { "at_least", -5 }, { "item_variable", "key" } }, "The inventory has 1 key" },
		{ "TWInventoryHasCondition", { { "test", 1 } }, "The inventory is full" },
		{ "TWQuestIsCondition", {}, "Quest Is" },
		{ "TWQuestStepIsCondition", { { "status", 2 } }, "\"(pick a step)\" is to do now" },
		{ "TWDialogueLineSaidCondition", {}, "\"(pick a line)\" was said" },
		{ "TWFileExistsCondition", {}, "Something is at (pick one)" },
		{ "TWFileExistsCondition", { { "path", "{slot}.json" }, { "what", 0 } }, "A file is at {slot}.json" },
	};
	for (const auto &one : cases) {
		CHECK_EQ(String(test::resource(one.kind, one.settings)->call("summary")), String(one.caption));
	}
	// The word Not is added by shown_summary.
	CHECK_EQ(String(test::resource("TWChanceCondition", { { "invert", true } })->call("shown_summary")),
			"Not: 50% chance");
}
