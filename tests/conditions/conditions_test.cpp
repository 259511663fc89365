// Questions about a machine's variables, its states, chance and time, and about nodes of the scene.

#include "support/allocations.hpp"
#include "support/asking.hpp"
#include "support/scripts.hpp"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

namespace {

// Puts conditions into small machines, changes variables, states, nodes or time around them, and
// checks that the answer follows. An answer is got in three ways: from a Question or an Asker that
// runs the condition in a machine, from a worker machine whose check action stores it in a
// variable, or by calling the condition itself. The steps of a test build on each other, because
// the same machines are asked again after something has changed. Some of the later tests take the
// kinds of condition from the class database, so a new kind is covered there without being named.
test::Asker every_frame(const char *kind, const test::Properties &settings, const Array &variables = Array()) {
	return test::Asker(nullptr, test::resource(kind, settings), true, variables);
}

Array it(const Variant &value) {
	return Array::make(test::variable("it", value));
}

// Handed to the conditions as plain numbers in "test", so the order must be that of their own
// choices. TWVariableCondition, TWCompareCondition and TWDataCondition are all asked with these.
enum Test { EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL, IS_TRUE, IS_FALSE };
enum TextTest { TEXT_EQUALS, TEXT_DIFFERS, CONTAINS, STARTS_WITH, ENDS_WITH, IS_EMPTY };

} // namespace

TEST("Values, numbers and texts compare as the question says") {
	// A Variant that still refers to a freed node is neither null nor usable. The rows below want
	// it to count as nothing: not true, and empty as a text.
	Node *gone = memnew(Node);
	const Variant freed = gone;
	memdelete(gone);
	// The rows hold these same pointers, which is why the kinds can be told apart further down by
	// comparing pointers instead of text.
	const char *variable = "TWVariableCondition";
	const char *number = "TWCompareCondition";
	const char *text = "TWStringCompareCondition";
	// The number rows pin down the tolerance: 200 takes 200.0019 but not 200.003, and 0 takes
	// 0.000009 but not 0.00002, while whole numbers that are five apart stay different even at a
	// million. Tests 9 and 7 lie outside the enums. With equal values, the number question then
	// still says yes and the text question says no.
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
		{ number, 1000000, EQUALS, 1000005, false },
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
		// The three kinds name their two sides differently, so the same row is put into different
		// settings.
		const Ref<Resource> condition = test::resource(one.kind,
				{ { is_number ? "first_variable" : "variable_name", "it" }, { "test", one.test },
						{ is_number						   ? "second"
										: one.kind == text ? "text"
														   : "value",
								one.with } });
		const test::Asker asker(nullptr, condition, false, it(one.held));
		// The answer, however one gets it.
		const bool asked = asker.answer() == "yes";
		// This has to come before invert is set. The plain answer of check must be the row's
		// answer, and evaluate, which heeds invert, must then give the opposite.
		const bool plain = condition->call("check", asker.machine, -1);
		condition->set("invert", true);
		const bool turned = condition->call("evaluate", asker.machine, -1);
		if (asked != one.answer || plain != one.answer || turned == one.answer) {
			test::fail(__FILE__, __LINE__,
					vformat("%s of %s with %s, test %d: %s", one.kind, one.held, one.with, one.test, asked));
		}
		memdelete(asker.machine);
	}
	// The rows above leave ignore_case alone and find "Door" equal to "door". Switched off, the
	// same pair must differ.
	const Ref<Resource> exact =
			test::resource(text, { { "variable_name", "it" }, { "text", "door" }, { "ignore_case", false } });
	CHECK_EQ(test::Asker(nullptr, exact, false, it("Door")).answer(), "no");
}

TEST("A question about variables costs nothing until one is written, and misses no change") {
	// The values go to and fro across the limit of 3, from 5 to 2 to 4, so an answer that was kept
	// from before would be found out in either direction.
	test::Question asking(
			nullptr, "TWVariableCondition", { { "variable_name", "it" }, { "test", LESS }, { "value", 3 } }, it(5));
	asking.expect("no", "it is 5");
	asking.set_value("it", 2);
	asking.expect("yes", "it is 2");
	asking.set_value("it", 4);
	asking.expect("no", "it is 4");
	test::Question text(nullptr, "TWStringCompareCondition", { { "variable_name", "it" }, { "text", "open" } }, it(""));
	text.expect("no", "it is empty");
	text.set_value("it", "Open");
	text.expect("yes", "it is Open");
	text.set_value("it", "shut");
	text.expect("no", "it is shut");
	// No test is picked, so the default is at work: 3 against 3 is no, 3.5 is yes and 0 is no,
	// which is "greater than".
	test::Question number(nullptr, "TWCompareCondition", { { "first_variable", "it" }, { "second", 3 } }, it(3));
	number.expect("no", "it is 3");
	number.set_value("it", 3.5);
	number.expect("yes", "it is 3.5");
	number.set_value("it", 0);
	number.expect("no", "it is 0");

	// The other side may be a variable too.
	const test::Asker least = every_frame("TWVariableCondition",
			{ { "variable_name", "it" }, { "test", GREATER_OR_EQUAL }, { "value_variable", "least" } },
			Array::make(test::variable("it", 5), test::variable("least", 6)));
	// The machine sleeps although it asks every frame. It is the write to the other variable that
	// has to bring the new answer: 5 is not at least 6, but it is at least 4.
	CHECK(least.says("no") && !least.machine->is_processing());
	least.set_value("least", 4);
	CHECK(least.says("yes"));
	const test::Asker less = every_frame("TWCompareCondition",
			{ { "first_variable", "it" }, { "test", LESS }, { "second_variable", "most" } },
			Array::make(test::variable("it", 5), test::variable("most", 3)));
	CHECK(!less.machine->is_processing() && !less.machine->is_physics_processing());
	CHECK(less.says("no"));
	less.machine->call("set_value", "most", 6);
	CHECK(less.says("yes"));
	// A write during a pause must not be answered yet, so 5 < 6 still stands. It must not be
	// forgotten either: once the machine goes on, 9 < 6 is no.
	less.machine->call("set_paused", true);
	less.set_value("it", 9);
	CHECK(less.says("yes"));
	less.machine->call("set_paused", false);
	CHECK(less.says("no"));

	// A node that is freed writes nothing, and one outside the tree tells nobody at all.
	for (const bool is_inside : { true, false }) {
		Node *foe = test::in_tree(test::node("Node", "Foe"));
		const test::Asker alive =
				every_frame("TWVariableCondition", { { "variable_name", "it" }, { "test", IS_TRUE } }, it(foe));
		// This machine starts with an empty variable and gets the node by a write, while the other
		// one has it from the start. Both ways have to notice when the node is freed.
		const test::Asker nobody = every_frame(
				"TWStringCompareCondition", { { "variable_name", "it" }, { "test", IS_EMPTY } }, it(Variant()));
		nobody.set_value("it", foe);
		CHECK(alive.says("yes") && nobody.says("no"));
		// Leaving the tree is not the same as being freed. In the first round the node comes back
		// and in the second it stays outside, and in both it must still count as there.
		foe->get_parent()->remove_child(foe);
		if (is_inside) {
			test::in_tree(foe);
		}
		test::play(3);
		// Waiting for the node to be freed must not keep the machine awake.
		CHECK(alive.says("yes") && nobody.says("no") && !alive.machine->is_processing());
		memdelete(foe);
		// No variable was written, yet both answers have to turn, because what the variables hold
		// no longer exists.
		test::play(2);
		CHECK(alive.says("no") && nobody.says("yes"));
	}
}

TEST("A changed variable is noticed once, while its state runs") {
	const test::Asker changed = every_frame("TWVariableChangedCondition", { { "variable_name", "it" } }, it(1));
	// Lets the game go on before it asks, so that a change made just before has been seen and an
	// older one is past.
	const auto next = [&] {
		test::play();
		return changed.says("yes");
	};
	CHECK(changed.says("no"));
	// The value found on entry is where the comparison starts and is no change itself.
	CHECK(!next());
	changed.set_value("it", 2);
	CHECK(next());
	CHECK(!next());
	// 2 and 2.0 are equal, so writing another type with the same value is no change.
	changed.set_value("it", 2.0);
	CHECK(!next());
	// A list within a list, so that the next change can happen deep inside, where no variable is
	// written.
	const Array list = Array::make(Array::make(1));
	changed.set_value("it", list);
	CHECK(next());
	CHECK(!next());
	// The inner list is changed through the reference that get_value hands out. Only a comparison
	// of the contents, against a copy taken earlier, can notice this.
	Array(Array(changed.machine->call("get_value", "it"))[0]).push_back(2);
	CHECK(next());
	CHECK(!next());

	// The change happens while another state runs. Coming back starts afresh from 3, so the change
	// must not be reported late.
	changed.machine->call("send_event", "rest");
	changed.set_value("it", 3);
	test::play();
	changed.machine->call("send_event", "ask");
	CHECK(!next());
	// This machine is given no variable called it, and what isn't there doesn't change.
	test::Question(nullptr, "TWVariableChangedCondition", { { "variable_name", "it" } })
			.expect("no", "nothing changes");
	// Turned round, the answer is yes for as long as nothing happens and no just after a change.
	const test::Asker same =
			every_frame("TWVariableChangedCondition", { { "variable_name", "it" }, { "invert", true } }, it(1));
	CHECK(same.says("yes"));
	same.set_value("it", 2);
	test::play();
	CHECK(same.says("no"));
}

TEST("Chance is as likely as it says, and may stay the same for a visit") {
	// A fixed seed gives the same rolls in each run, so the limits below can't fail by bad luck
	// now and then.
	UtilityFunctions::seed(1);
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
	// A quarter of 400 is 100. The limits are wide enough for chance and still far from never and
	// from half.
	const int some = yes_of_400(0.25, false);
	CHECK(some > 60 && some < 140);
	// There is a single roll for the whole visit, so all 400 answers are the same, whichever it
	// was.
	const int all_or_none = yes_of_400(0.5, true);
	CHECK(all_or_none == 0 || all_or_none == 400);

	// Chances of 0 and 1 leave nothing to luck, so the answers show whether the variable is read
	// again after it was written.
	test::Question sure(nullptr, "TWChanceCondition", { { "chance_variable", "it" } }, it(0.0));
	sure.expect("no", "there is none");
	sure.set_value("it", 1.0);
	sure.expect("yes", "nothing can go wrong");
	sure.set_value("it", 0.0);
	sure.expect("no", "there is none any more");

	// Each visit rolls again.
	const test::Asker luck = every_frame("TWChanceCondition", { { "once_per_visit", true } });
	int yes = 0;
	for (int i = 0; i < 40; i++) {
		luck.machine->call("send_event", "rest");
		luck.machine->call("send_event", "ask");
		yes += luck.says("yes");
	}
	CHECK(yes > 5 && yes < 35);
}

namespace {

// Works for a while in a state that holds others, and asks all the time, or once when it is done. The answer lies in a
// variable.
Node *add_worker(const char *kind, const test::Properties &settings, double seconds, bool every_frame,
		const Array &sub_states = Array()) {
	const Ref<Resource> condition = test::resource(kind, settings);
	// The two ways of asking exclude each other: either the question is put all the time, or it is
	// held back until the state's actions are done and put once.
	condition->set("wait_for_actions", !every_frame);
	const Ref<Resource> check = test::resource(
			"TWCheckAction", { { "condition", condition }, { "run_mode", every_frame }, { "store_in", "answer" } });
	// This action keeps the state busy for the given time, and with it decides when a question
	// that waits for the actions is put.
	const Ref<Resource> work = test::resource("TWWaitAction", { { "seconds", seconds } });
	// The event leads from the state back into itself, which starts a new visit.
	return test::in_tree(test::machine(test::design(Array::make(test::state("Working", { { "again", "Working" } },
			{ { "actions", Array::make(work, check) }, { "sub_states", sub_states } })))));
}

} // namespace

TEST("A time is up once, after its seconds and a part of the extra") {
	for (const bool invert : { false, true }) {
		const test::Properties settings = { { "seconds", 0.5 }, { "invert", invert } };
		Node *worker = add_worker("TWTimeoutCondition", settings, 0.0, true);
		// Comparing with invert takes the turning out again, so one set of expectations serves
		// both rounds.
		const auto is_over = [&](int frames) {
			test::play(frames);
			return bool(worker->call("get_value", "answer")) != invert;
		};
		// Half a second is 30 frames. After 29 the time isn't up, and two more are enough.
		CHECK(!is_over(29));
		CHECK(is_over(2));
		// A new visit starts its time at zero. An answer kept from the last visit would show here
		// at once.
		worker->call("send_event", "again");
		CHECK(!is_over(0));
		// The question is put once, when the actions are done. At 0.4 s the half second isn't over
		// and the answer stays no, at 0.6 s it is over. 40 frames, about 0.67 s, are enough for
		// both.
		for (const double seconds : { 0.4, 0.6 }) {
			worker = add_worker("TWTimeoutCondition", settings, seconds, false);
			CHECK_EQ(is_over(40), seconds > 0.5);
		}
	}

	int later = 0;
	for (int i = 0; i < 10; i++) {
		const test::Asker loose = every_frame("TWTimeoutCondition", { { "seconds", 0.5 }, { "random_extra", 0.5 } });
		int frames = 0;
		// The limit of 100 frames ends the loop even if the time is never up, and the check below
		// then fails.
		for (; loose.says("no") && frames < 100; frames++) {
			test::play();
		}
		// The whole time lies between 0.5 and 1 s, which is 30 to 60 frames, with one frame to
		// spare on either side.
		CHECK(frames >= 29 && frames <= 61);
		// Counts the runs that clearly took longer than the plain half second. If the extra were
		// never added, none would, and the check after the loop would fail.
		later += frames > 33;
		// Once the time is up it stays up for the rest of the visit.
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
	return test::in_tree(
			test::machine(test::design(Array::make(test::state("Calm", { { "foe", "Combat" } }), combat))), parent);
}

} // namespace

TEST("A machine is in a state while anything inside it runs") {
	Node *guard = test::in_tree(test::node("Node", "Guard"));
	Node *hurt_box = test::in_tree(test::node("Node", "HurtBox"), guard);
	Node *machine = add_guard(guard);
	Node *player = test::in_tree(test::node("Node", "Player"));
	// As seen from a machine under the player. The path leads to HurtBox, which stands beside the
	// guard's machine and isn't one itself, so the condition has to find the machine from there.
	const NodePath path = "../../Guard/HurtBox";
	test::Question in_combat(player, "TWInStateCondition", { { "machine_path", path }, { "state_name", "Combat" } });
	test::Question striking(player, "TWInStateCondition", { { "machine_path", path }, { "state_name", "Striking" } });
	in_combat.expect("no", "the guard is calm");
	machine->call("send_event", "foe");
	in_combat.expect("yes", "the guard draws");
	striking.expect("no", "the guard draws");
	machine->call("send_event", "drawn");
	// Striking is an end state, but reaching it doesn't leave Combat, so both answers are yes.
	in_combat.expect("yes", "the guard strikes");
	striking.expect("yes", "the guard strikes");
	machine->call("stop");
	in_combat.expect("no", "the guard's machine has stopped");
	// Stopping the machine leaves the nodes around it in the scene, so the no above doesn't come
	// from a path that leads nowhere.
	CHECK(hurt_box->is_inside_tree());

	// Without a path the condition asks its own machine, which is in Asking whenever it asks.
	test::Question(player, "TWInStateCondition", { { "state_name", "Asking" } }).expect("yes", "it asks about itself");
	// Three mistakes have three messages: a path without a machine, a state that the machine found
	// doesn't have, and no state picked at all. The last one is about the asking machine itself,
	// since no path is given there either.
	test::expect_warning(player, "TWInStateCondition", { { "machine_path", "../../Nobody" } },
			"In State on Machine: Machine points at no machine, so the answer is no. Pick a Machine, or a node with one under it.");
	test::expect_warning(player, "TWInStateCondition", { { "machine_path", path }, { "state_name", "Asleep" } },
			"In State on Machine: Guard has no state called Asleep, so the answer is always no. Pick the state from the list beside State Name.");
	test::expect_warning(player, "TWInStateCondition", {},
			"In State on Machine: this machine has no state called (none picked), so the answer is always no. Pick the state from the list beside State Name.");
}

TEST("What runs inside a state is finished when all of it is at an end") {
	// End leads back to Work, so that the test can also see an answer of yes being taken back.
	const Array inside = Array::make(test::state("Work", { { "done", "End" } }),
			test::state("End", { { "back", "Work" } }, { { "is_end_state", true } }));
	for (const bool own_too : { false, true }) {
		for (const bool invert : { false, true }) {
			const test::Properties settings = { { "require_own_actions", own_too }, { "invert", invert } };
			Node *worker = add_worker("TWSubStateFinishedCondition", settings, 0.5, true, inside);
			const auto is_finished = [&](int frames) {
				test::play(frames);
				return bool(worker->call("get_value", "answer")) != invert;
			};
			CHECK(!is_finished(2));
			worker->call("send_event", "done");
			// By now the sub states are at their end, but the state's own wait of 0.5 s is still
			// running. The answer is yes only where the own actions don't matter.
			CHECK_EQ(is_finished(2), !own_too);
			// With these 30 frames, 34 have passed since the start. That is more than half a
			// second, so now the own actions are done too.
			CHECK(is_finished(30));
			// Back in Work the sub states are no longer at an end, though the own actions stay
			// done. The answer has to follow.
			worker->call("send_event", "back");
			CHECK(!is_finished(2));
			// Here the question is put once, when the wait of 0.1 s is over. Only if "done" has
			// moved the sub states to End by then is the answer yes.
			for (const char *event : { "", "done" }) {
				worker = add_worker("TWSubStateFinishedCondition", settings, 0.1, false, inside);
				worker->call("send_event", event);
				CHECK_EQ(is_finished(10), !String(event).is_empty());
			}
		}
	}
	// Nothing runs inside.
	test::Question(nullptr, "TWSubStateFinishedCondition").expect("no", "there is nothing inside");
}

TEST("A node has others under it by their kind, however it is typed") {
	Node *hero = test::in_tree(test::node("Node2D", "Hero"));
	Node *hand = test::in_tree(test::node("Node2D", "Hand"), hero);
	// Case and blanks around the name don't matter, so all three spellings must find the same
	// node.
	for (const char *type : { "Timer", " timer ", "TIMER" }) {
		test::Question has_timer(hero, "TWHasChildOfTypeCondition", { { "type", type } });
		test::Question straight(hero, "TWHasChildOfTypeCondition", { { "type", type }, { "recursive", false } });
		has_timer.expect("no", "there is none");
		Node *timer = test::in_tree(test::node("Timer", "Fuse"), hand);
		has_timer.expect("yes", "the hand has one");
		straight.expect("no", "the hand has one");
		// The timer is now directly under the hero, which is what a question without recursive
		// needs. The deep question would have said yes before and after.
		timer->reparent(hero);
		straight.expect("yes", "the hero has one");
		timer->queue_free();
		has_timer.expect("no", "it is gone");
	}
	// One that is about to be freed doesn't count any more.
	const test::Asker asker(hero, test::resource("TWHasChildOfTypeCondition", { { "type", "Timer" } }), false);
	Node *timer = test::in_tree(test::node("Timer", "Fuse"), hand);
	CHECK_EQ(asker.ask_anew(), "yes");
	// queue_free frees the node only later, so at the next question the timer is still under the
	// hand and must be passed over on purpose.
	timer->queue_free();
	CHECK_EQ(asker.ask_anew(), "no");
	// Written in words, this means PhysicsBody2D. A CharacterBody2D inherits from it, so parent
	// classes have to be looked at too.
	test::Question has_body(hero, "TWHasChildOfTypeCondition", { { "type", "physics body 2d" } });
	test::in_tree(test::node("CharacterBody2D", "Pet"), hero);
	has_body.expect("yes", "a body of another kind is one too");

	Node *torch = test::node("Node2D", "Torch");
	torch->set_script(ResourceLoader::get_singleton()->load("res://torch.gd"));
	test::in_tree(torch, hand);
	// The node's own class is Node2D, so as a kind these names fit only by way of the script on
	// it. They also show that case, blanks and a leading TW may be left to taste.
	for (const char *type : { "Torch", "torch", "Beacon", "TWBeacon", "tw beacon" }) {
		test::Question(hero, "TWHasChildOfTypeCondition", { { "type", type } }).expect("yes", type);
	}

	const char *not_a_kind =
			"Has Child Of Type on Machine: there is no kind of node called %s, so the answer is always no. Pick one from the list beside Type.";
	// The first is no class at all. The second is one, but not a kind of node, and gets the same
	// message.
	for (const char *type : { "Tmier", "Resource" }) {
		test::expect_warning(hero, "TWHasChildOfTypeCondition", { { "type", type } }, vformat(not_a_kind, type));
	}
	// Blanks are cut off before the name is looked at, so this counts as nothing picked and not as
	// an unknown kind.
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
	test::Question seen(crate, "TWNodeCondition", { { "test", 2 } });
	rides.expect("no", "it stands beside the lift");
	// Moving the crate takes it out of the tree and puts it back elsewhere, along with what is
	// under it. The same questions must go on working from the new place.
	crate->reparent(floor);
	rides.expect("yes", "it stands on the lift's floor");
	// The floor is between the crate and the lift, so only the question that looks all the way up
	// says yes.
	straight.expect("no", "it stands on the lift's floor");
	crate->reparent(lift);
	straight.expect("yes", "it hangs on the lift");
	seen.expect("yes", "nothing hides it");
	// Only the lift is hidden. The crate's own visible stays true, so the answer has to take in
	// the nodes above it.
	lift->call("hide");
	seen.expect("no", "the lift is hidden");
	crate->reparent(test::tree()->get_root());
	rides.expect("no", "it was taken off");
	// From the machine, ".." is the crate, so node and parent are the same here. A node isn't
	// under itself.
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
	// The variable goes on holding the freed node and nobody writes to it. The answer must change
	// all the same.
	floor->queue_free();
	exists.expect("no", "that node is gone");

	test::expect_warning(crate, "TWIsChildOfCondition", {},
			"Is Child Of on Machine has no Parent picked, so the answer is no. Pick the node it may be under.");
	// Both paths lead nowhere, and only Node is complained about. The next case has a good Node
	// and gets to hear about Parent.
	test::expect_warning(crate, "TWIsChildOfCondition", { { "node_path", "../No" }, { "parent_path", "../Neither" } },
			"Is Child Of on Machine: Node points at nothing, so the answer is no. Pick a node there.");
	test::expect_warning(crate, "TWIsChildOfCondition", { { "parent_path", "../Neither" } },
			"Is Child Of on Machine: Parent points at nothing, so the answer is no. Pick a node there.");
}

TEST("A comparison without its variable says so once") {
	// The machine has no variable called score, so the 4 typed in beside it is compared with 3.
	test::expect_warning(nullptr, "TWCompareCondition",
			{ { "first", 4 }, { "first_variable", "score" }, { "test", LESS }, { "second", 3 } },
			"Machine reads the variable score, which it does not have, so the value typed in beside that setting is used instead. Add score in its Variables tab, or pick a variable it has.");
	// It compares empty text, as it says.
	test::expect_warning(nullptr, "TWStringCompareCondition", { { "test", TEXT_DIFFERS } },
			"String Compare on Machine has no variable picked, so it compares empty text. Pick the variable holding the text under Variable Name.");
}

TEST("A question reads as a sentence in the graph") {
	// The rows also fix how odd settings read. 3.0 is shown as 3, a chance of 0.125 as 13%, an
	// at_least of -5 as 1, and a margin of a millionth isn't mentioned. An unknown test leaves a
	// gap between the two sides. The time for which a key press is remembered is told for a press,
	// but not when the question is about letting go.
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
		{ "TWInputCondition", {}, "ui_accept just pressed" },
		{ "TWInputCondition", { { "input_action", "" } }, "Pick a key or button to watch" },
		{ "TWInputCondition", { { "input_action", "Key: X" }, { "remembered_for", 0.25 } },
				"Key: X just pressed, or in the last 0.25 s" },
		{ "TWInputCondition", { { "when", 2 }, { "remembered_for", 0.25 } }, "ui_accept just released" },
		{ "TWPointerOverUiCondition", {}, "The pointer is over UI" },
		{ "TWPropertyCondition", { { "property", "visible" } }, "visible is true" },
		{ "TWPropertyCondition", { { "property", "hframes" }, { "test", 1 }, { "value", 2 } }, "hframes not equals 2" },
		{ "TWDataCondition", {}, "? == 0" },
		{ "TWDataCondition", { { "field", "Health" }, { "test", LESS }, { "value", 1 } }, "Health < 1" },
		{ "TWDataCondition", { { "field", "Unlocked" }, { "test", IS_FALSE } }, "Unlocked is off" },
		{ "TWTouchingCondition", {}, "Touching something" },
		{ "TWTouchingCondition", { { "test", 4 } }, "At a ledge" },
		{ "TWDistanceCondition", {}, "player within 5" },
		{ "TWInRangeCondition", {}, "Within 2" },
		{ "TWInRangeCondition", { { "but_further_than", 0.5 } }, "Between 0.5 and 2 away" },
		{ "TWCanSeeCondition", { { "group", "thief" } }, "Can see a thief" },
		{ "TWTargetLostCondition", {}, "Lost sight for 0.5 s" },
		{ "TWInWaterCondition", { { "water_path", "../../Lake" } }, "Self has its feet in Lake" },
		{ "TWFileExistsCondition", {}, "Something is at (pick one)" },
		{ "TWFileExistsCondition", { { "path", "{slot}.json" }, { "what", 0 } }, "A file is at {slot}.json" },
	};
	for (const auto &one : cases) {
		// No machine takes part, so a caption has to come from the settings alone.
		CHECK_EQ(String(test::resource(one.kind, one.settings)->call("summary")), String(one.caption));
	}
	// The "Not: " comes from shown_summary, which puts it before the caption. The rows above ask
	// for the bare summary.
	CHECK_EQ(String(test::resource("TWChanceCondition", { { "invert", true } })->call("shown_summary")),
			"Not: 50% chance");
}

TEST("The inspector shows what the question at hand makes use of") {
	const struct {
		const char *kind;
		int test;
		const char *shown;
	} cases[] = {
		{ "TWNodeCondition", 0, "node_path node_variable test" },
		{ "TWNodeCondition", 1, "node_path node_variable test group" },
		{ "TWPlayingCondition", 0, "test node_path state_machine animation_name" },
		{ "TWPlayingCondition", 1, "test node_path animation_name" },
		{ "TWPlayingCondition", 2, "test node_path animation_name fraction" },
		{ "TWPlayingCondition", 4, "test node_path" },
		{ "TWPlayingCondition", 5, "test" },
		{ "TWTileCondition", 0, "test layer_path at_node_path cell_offset" },
		{ "TWTileCondition", 1, "test layer_path at_node_path cell_offset data_name value" },
		{ "TWInventoryHasCondition", 0, "bag_path test item item_variable at_least" },
		{ "TWInventoryHasCondition", 1, "bag_path test" },
		{ "TWDataCondition", EQUALS, "from node_path field test value" },
		{ "TWDataCondition", IS_TRUE, "from node_path field test" },
	};
	// Each row makes a new resource with its test already set, because the property list depends
	// on it.
	for (const auto &one : cases) {
		PackedStringArray shown;
		for (const Dictionary property : test::resource(one.kind, { { "test", one.test } })->get_property_list()) {
			if (property["name"] == Variant("invert")) {
				// The settings that every question has come after its own.
				break;
			}
			// A setting that isn't used stays in the list but lacks the editor flag, so the flag
			// decides and not whether it is listed.
			if (int64_t(property["usage"]) & PROPERTY_USAGE_EDITOR) {
				shown.push_back(property["name"]);
			}
		}
		// Joined into one text, the order of the settings is compared too.
		CHECK_EQ(String(" ").join(shown), String(one.shown));
	}
}

TEST("Questions come from scripts too, without a machine or by the script that stands for their kind") {
	test::Reports reports;
	for (const String &kind : ClassDBSingleton::get_singleton()->get_inheriters_from_class("TWMachineCondition")) {
		const Ref<Resource> question = test::resource(kind.utf8().get_data());
		// Without a machine there is nothing to ask about, so each kind has to say no and do it
		// without a word.
		CHECK_EQ(question->call("check", Variant(), -1), Variant(false));
		CHECK_EQ(reports.take(), "");
		for (const Dictionary method : question->get_method_list()) {
			const int64_t arguments = Array(method["args"]).size();
			// The name is tested in the loop's own condition, so other methods aren't called at
			// all. The numbers go beyond both ends on purpose: a warning may be called with a
			// choice it doesn't know, and with null for the rest.
			for (int which = -1; which < 8 && String(method["name"]).begins_with("_warn_"); which++) {
				// callv fails on too many arguments, so the list is cut to what the method takes.
				question->callv(method["name"], Array::make(Variant(), which, Variant()).slice(0, arguments));
			}
		}
		// What the warnings said doesn't matter here, only that the calls came back. It is cleared
		// so that the next kind starts with silence.
		reports.take();
	}

	// Designs keep the script's name, which isn't always the class's.
	const std::pair<const char *, const char *> names[] = {
		{ "text", "String Compare" },
		{ "bag_has", "Inventory Has" },
		{ "navmesh_reachable", "Navigation Reachable" },
		{ "in_state", "In State" },
	};
	// A plain TWMachineCondition with the script at this path must act as the kind the script
	// stands for. With condition_bag_has.gd, for instance, the warning has to begin with
	// "Inventory Has". Nothing is set up, so each of the four has something to warn about.
	for (const auto &[name, title] : names) {
		const String path = vformat("res://addons/tarnwick/conditions/condition_%s.gd", name);
		const test::Script front(path.utf8().get_data(), "extends TWMachineCondition");
		const Ref<Resource> question = test::resource("TWMachineCondition");
		question->set_script(ResourceLoader::get_singleton()->load(path));
		const test::Asker asker(nullptr, question, true);
		CHECK(reports.take().begins_with(title));
		// It is turned round once, as the kind's own class is.
		const bool plain = asker.says("yes");
		question->set("invert", true);
		// If both the script's side and the kind's class turned the answer, it would come out the
		// same as before.
		CHECK_EQ(asker.ask_anew(), plain ? "no" : "yes");
		reports.take();
	}
}

TEST("Whatever a script asks of a machine that was taken out of the scene, it is answered") {
	// The floor is one unit below the hero and the default boxes are one unit high, so they touch.
	// One step downwards then leaves the hero with a floor under it, and the questions have
	// something real to ask about.
	Node *floor = test::in_tree(test::node("StaticBody3D", "Floor", { { "position", Vector3(0, -1, 0) } }));
	Node *hero = test::in_tree(test::node("CharacterBody3D", "Hero", { { "velocity", Vector3(0, -60, 0) } }));
	for (Node *body : { floor, hero }) {
		test::in_tree(test::node("CollisionShape3D", "Shape", { { "shape", test::resource("BoxShape3D") } }), body);
	}
	test::in_tree(test::node("NavigationAgent3D", "Agent"), hero);
	Node *machine = test::in_tree(test::machine(test::design(Array::make(test::state("Only")))), hero);
	hero->call("move_and_slide");
	// If the hero never stood on the floor, the rest would prove little, so the test ends here.
	REQUIRE(hero->call("is_on_floor"));
	// The machine and the agent leave the tree with the hero. Nothing there owns them any more, so
	// the hero is freed by hand at the end.
	hero->get_parent()->remove_child(hero);

	// The engine has its own complaints about nodes outside the scene.
	test::Reports reports;
	for (const String &kind : ClassDBSingleton::get_singleton()->get_inheriters_from_class("TWMachineCondition")) {
		const Ref<Resource> question = test::resource(kind.utf8().get_data());
		// Kinds without such a setting take no notice of it, and the same goes for "test" below.
		question->set("to", Vector3(1, 0, 0));
		// -1 to 8 goes past the choices of a kind, so unknown ones are asked as well.
		for (int what = -1; what < 9; what++) {
			question->set("test", what);
			// Only that an answer comes back is checked. Whether it is yes or no is left open
			// outside the tree.
			CHECK_EQ(question->call("evaluate", machine, -1).get_type(), Variant::BOOL);
		}
	}
	reports.take();
	memdelete(hero);
}

TEST("The questions that games ask all the time ask for no memory") {
	Node *hero = test::in_tree(test::node("CharacterBody2D", "Hero", { { "collision_mask", 3 } }));
	test::in_tree(test::node("AnimationPlayer", "Clips"), hero);
	test::in_tree(test::node("Area2D", "Reach"), hero);
	const struct {
		const char *kind;
		test::Properties settings;
	} cases[] = {
		{ "TWTimeoutCondition", {} },
		{ "TWChanceCondition", { { "once_per_visit", true } } },
		{ "TWVariableCondition", { { "variable_name", "it" } } },
		{ "TWVariableChangedCondition", { { "variable_name", "it" } } },
		{ "TWInStateCondition", { { "state_name", "Asking" } } },
		{ "TWPropertyCondition", { { "property", "visible" } } },
		{ "TWPlayingCondition", {} },
		{ "TWInputCondition", {} },
		{ "TWOnScreenCondition", {} },
		{ "TWTouchingCondition", {} },
		{ "TWTouchingCondition", { { "test", 1 } } },
		{ "TWTouchingCondition", { { "node_path", "../Reach" }, { "include_areas", true } } },
	};
	for (const auto &[kind, settings] : cases) {
		const Ref<Resource> condition = test::resource(kind, settings);
		const test::Asker asker(hero, condition, true, it(Array::make(1, 2)));
		// The name of the method is made once, together with the lambda. Made within the call, it
		// could be counted as memory that the question asked for.
		const auto ask = [&, method = StringName("ask")] { asker.machine->call(method, condition, 0); };
		// The first question may set things up and ask for memory while doing so. Only a later one
		// is counted.
		ask();
		// By then an area knows who is in it.
		test::play(4);
		// The kind stands on both sides, so a failure tells which question asked for memory and
		// how often.
		CHECK_EQ(vformat("%s: %d", kind, test::allocations_in(ask)), vformat("%s: 0", kind));
		// Without this the machine would go on asking while the next kinds are measured.
		memdelete(asker.machine);
	}
}
