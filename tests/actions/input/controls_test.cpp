// What the player does, as actions and conditions hear of it.

#include "support/asking.hpp"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_motion.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_map.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

namespace {

// Hands the engine a key change as a keyboard would. The actions hear of it in the next frame that
// is played, so callers play one or ask something that does.
void key(Key p_key, bool p_pressed) {
	Ref<InputEventKey> event;
	event.instantiate();
	event->set_keycode(p_key);
	event->set_pressed(p_pressed);
	Input::get_singleton()->parse_input_event(event);
}

// Held for so many frames, then let go for one.
void tap(Key p_key, int p_frames = 1) {
	key(p_key, true);
	test::play(p_frames);
	key(p_key, false);
	test::play();
}

// A stick reports only its changes, so the axis stays at p_far, from -1 to 1, until another push
// is sent. Both axes of a stick need a call each.
void push_stick(JoyAxis p_axis, double p_far) {
	Ref<InputEventJoypadMotion> event;
	event.instantiate();
	event->set_axis(p_axis);
	event->set_axis_value(p_far);
	Input::get_singleton()->parse_input_event(event);
}

// Sets the static reason on the runtime script and then calls the native base class. A null
// Variant lets input through again. Both are shared by all machines, so a test that holds input
// back has to lift it itself.
void hold_input_back(const Variant &p_why) {
	const Ref<Script> script = ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/tarnwick_input.gd");
	script->set("_swallowed", p_why);
	ClassDBSingleton::get_singleton()->class_call_static("TWMachineBase", "input_swallowed");
}

// Counts the events that the action sends.
Node *counting(const test::Properties &p_settings) {
	// No measured time is negative, so -1 shows that nothing has been stored in held yet.
	Node *machine = test::doing("TWEventOnInputAction", p_settings, { { "held", -1.0 } });
	machine->connect("event_sent", test::callable([machine](const Array &) {
		// The tally lives on the machine as metadata, so it needs no counter in the test and goes
		// when the machine goes. The default of 0 covers the first event.
		machine->set_meta("heard", int64_t(machine->get_meta("heard", 0)) + 1);
		return Variant();
	}));
	return machine;
}

int64_t count_of(Node *p_machine) {
	return p_machine->get_meta("heard", 0);
}

} // namespace

// Five actions watch the same key, each for another moment of it, so that one tap shows what each
// of them makes of it. Frames are a 60th of a second here.
TEST("Event On Input tells presses, releases, holds and double taps apart") {
	// The order is that of the action's When setting, whose numbers other tests write out: 2 is
	// held down and 3 is tapped twice.
	enum { JUST_PRESSED, JUST_RELEASED, PRESSED, DOUBLE_TAPPED, HELD_FOR };
	Node *pressed = counting({ { "event_name", "heard" }, { "input_action", "Key: E" }, { "when", JUST_PRESSED } });
	Node *released = counting({ { "event_name", "heard" }, { "input_action", "Key: E" }, { "when", JUST_RELEASED } });
	Node *down = counting({ { "event_name", "heard" }, { "input_action", "Key: E" }, { "when", PRESSED },
			{ "store_held_seconds_in", "held" } });
	Node *tapped = counting(
			{ { "event_name", "heard" }, { "input_action", "Key: E" }, { "when", DOUBLE_TAPPED }, { "seconds", 0.1 } });
	Node *held = counting(
			{ { "event_name", "heard" }, { "input_action", "Key: E" }, { "when", HELD_FOR }, { "seconds", 0.1 } });
	// The actions have to run with the key up first, because a key that is already down when they
	// start doesn't count as pressed.
	test::play(2);

	tap(KEY_E, 12);
	CHECK_EQ(count_of(pressed), 1);
	CHECK_EQ(count_of(released), 1);
	// One event for each frame that the key is down, where the press, the release and the hold
	// send one for the whole tap.
	CHECK_EQ(count_of(down), 12);
	CHECK_EQ(count_of(tapped), 0);
	// 0.1 seconds are 6 frames, which the 12 frames pass once. A hold counts once, however long it
	// goes on.
	CHECK_EQ(count_of(held), 1);
	// The time runs from the frame of the press, which reads 0, so the twelfth frame reads 11/60.
	CHECK(Math::is_equal_approx(double(test::value_in(down, "held")), 11 / 60.0));

	// A third of a second is far more than the 0.1 seconds allowed, so the long tap can't be the
	// first half of the next pair.
	test::play(20);
	// A tap takes 2 frames down and 1 up, so two presses in a row lie 3 frames apart, or 0.05
	// seconds.
	tap(KEY_E, 2);
	CHECK_EQ(count_of(tapped), 0);
	tap(KEY_E, 2);
	CHECK_EQ(count_of(tapped), 1);
	// The third tap is the first of the next pair.
	tap(KEY_E, 2);
	CHECK_EQ(count_of(tapped), 1);
	tap(KEY_E, 2);
	CHECK_EQ(count_of(tapped), 2);
	// Taps of 2 frames never reach the 6 frames of a hold.
	CHECK_EQ(count_of(held), 1);

	// The player's hand is no quicker in fast forward.
	Engine::get_singleton()->set_time_scale(4);
	test::play();
	// Presses 3 frames apart are 0.2 seconds of game time at four times the speed, too long for a
	// pair, but still 0.05 seconds of the player's time.
	tap(KEY_E, 2);
	tap(KEY_E, 2);
	// The scale belongs to the whole engine, so it is set back as soon as the taps are done.
	Engine::get_singleton()->set_time_scale(1);
	CHECK_EQ(count_of(tapped), 3);
}

TEST("A stick that trembles half way out isn't tapped twice") {
	Node *tapped = counting({ { "event_name", "heard" }, { "input_action", "Pad: Left Stick Right" }, { "when", 3 } });
	// Pushes the stick to each place for a frame and gives the count since the test began, not the
	// count of this call.
	const auto taps_after = [&](std::initializer_list<double> pushes) {
		for (const double far : pushes) {
			push_stick(JOY_AXIS_LEFT_X, far);
			test::play();
		}
		return count_of(tapped);
	};
	// Falling from 0.6 to 0.4 isn't letting go, so the second 0.6 is still the first press.
	CHECK_EQ(taps_after({ 0.0, 0.6, 0.4, 0.6 }), 0);
	// Only the way back to 0 ends that press, and the next push makes the pair.
	CHECK_EQ(taps_after({ 0.0, 0.6 }), 1);
}

// All three states wait for the same key. The state that is entered while the key is still down
// must not take it for a press of its own, or one tap of 3 frames would run on through the others.
TEST("One press takes a machine one state further") {
	// Builds a state that goes on to p_next as soon as ui_accept is pressed.
	const auto waiting = [](const char *p_name, const char *p_next) {
		const Ref<Resource> watch =
				test::resource("TWEventOnInputAction", { { "input_action", "ui_accept" }, { "event_name", "next" } });
		return test::state(p_name, { { "next", p_next } }, { { "actions", Array::make(watch) } });
	};
	Node *machine = test::in_tree(test::machine(
			test::design(Array::make(waiting("One", "Two"), waiting("Two", "Three"), waiting("Three", "One")))));
	test::play();
	tap(KEY_ENTER, 3);
	CHECK_EQ(test::state_of(machine), "Two");
	tap(KEY_ENTER, 3);
	CHECK_EQ(test::state_of(machine), "Three");
}

TEST("While input is held back nobody hears of it") {
	// With no settings the action reads the arrow keys, as the right one shows below.
	Node *vector = test::doing("TWGetInputVectorAction", {}, { { "move", Vector2() } });
	Node *pressed = counting({ { "event_name", "heard" }, { "input_action", "ui_right" } });
	Node *down = counting({ { "event_name", "heard" }, { "input_action", "Any Key or Button" }, { "when", 2 } });
	test::play();
	key(KEY_RIGHT, true);
	test::play();
	CHECK_EQ(test::value_in(vector, "move"), Variant(Vector2(1, 0)));
	CHECK_EQ(count_of(pressed), 1);
	CHECK_EQ(count_of(down), 1);

	hold_input_back("a menu");
	// Let go and pressed again behind the menu, so that the key is down both before and after,
	// with a press in between that nobody may hear.
	key(KEY_RIGHT, false);
	key(KEY_RIGHT, true);
	test::play(2);
	// The vector falls to zero although the key is down, so nobody walks on behind a menu.
	CHECK_EQ(test::value_in(vector, "move"), Variant(Vector2()));
	CHECK_EQ(count_of(pressed), 1);
	CHECK_EQ(count_of(down), 1);

	hold_input_back(Variant());
	test::play();
	// The key is still down and is read again at once.
	CHECK_EQ(test::value_in(vector, "move"), Variant(Vector2(1, 0)));
	// The press from behind the menu isn't told afterwards, but the key counts as held for the one
	// frame since, which takes down from 1 to 2.
	CHECK_EQ(count_of(pressed), 1);
	CHECK_EQ(count_of(down), 2);
}

TEST("Get Input Vector leaves out the middle of a stick") {
	test::Reports reports;
	const char *left = "Pad: Left Stick Left";
	const char *right = "Pad: Left Stick Right";
	Node *machine = test::doing("TWGetInputVectorAction",
			{ { "left_action", left }, { "right_action", right }, { "up_action", "Pad: Left Stick Up" },
					{ "down_action", "Pad: Left Stick Down" }, { "store_strength_in", "far" },
					{ "keep_last_direction", true } });
	// No frame has been played yet, so the vector has to be there from the moment the action
	// starts.
	CHECK_EQ(test::value_in(machine, "move"), Variant(Vector2()));
	// The rows build on each other, since the last direction is kept. The first push is about 0.18
	// long and falls into the dead middle of 0.2. What lies beyond is stretched to the full range:
	// (0.6 - 0.2) / 0.8 = 0.5. In the last row the stick is back in the middle, so the strength is
	// 0 while the direction stays (-1, 0).
	const struct {
		Vector2 push;
		Vector2 direction;
		double strength;
	} cases[] = {
		{ { 0.1, 0.15 }, { 0, 0 }, 0 },
		{ { 0, 0.6 }, { 0, 0.5 }, 0.5 },
		{ { -1, 0 }, { -1, 0 }, 1 },
		{ { 0.1, 0 }, { -1, 0 }, 0 },
	};
	for (const auto &row : cases) {
		push_stick(JOY_AXIS_LEFT_X, row.push.x);
		push_stick(JOY_AXIS_LEFT_Y, row.push.y);
		test::play();
		CHECK(Vector2(test::value_in(machine, "move")).is_equal_approx(row.direction));
		CHECK(Math::is_equal_approx(double(test::value_in(machine, "far")), row.strength));
	}
	CHECK_EQ(reports.take(), "");
	// Freed first, so that the report below can only come from the next machine.
	memdelete(machine);
	test::doing("TWGetInputVectorAction", { { "left_action", "" }, { "up_action", "nobody knows this" } });
	// Three frames and still a single report, so it isn't repeated while the action runs.
	test::play(3);
	CHECK_EQ(reports.take(),
			"Get Input Vector on Machine has no directions filled in, so nothing can ever be held. Fill in Left and Right, "
			"or Up and Down, or all four.");
}

TEST("Get Input Vector ends when it is set back to once") {
	// Run mode 1 reads in every frame and so doesn't finish by itself.
	const Ref<Resource> read = test::resource("TWGetInputVectorAction", { { "run_mode", 1 } });
	Node *machine = test::in_tree(test::machine(test::design(
			Array::make(test::state("Reads", { { "FINISHED", "Done" } }, { { "actions", Array::make(read) } }),
					test::state("Done")))));
	test::play(3);
	CHECK_EQ(test::state_of(machine), "Reads");
	// Changed on the resource while the state is at work. The action has to look at its mode as it
	// runs, not only when it starts, to send FINISHED and reach Done.
	read->set("run_mode", 0);
	test::play(2);
	CHECK_EQ(test::state_of(machine), "Done");
}

// Holding and pressing part ways here: the key that is already down is held in all 4 frames, but
// it was pressed in none of them.
TEST("A key that was down before anybody asked for it isn't pressed now") {
	key(KEY_J, true);
	test::play();
	Node *pressed = counting({ { "event_name", "heard" }, { "input_action", "Key: J" } });
	Node *down = counting({ { "event_name", "heard" }, { "input_action", "Key: J" }, { "when", 2 } });
	Node *any = counting({ { "event_name", "heard" }, { "input_action", "Any Key or Button" } });
	test::play(4);
	CHECK_EQ(count_of(pressed), 0);
	CHECK_EQ(count_of(down), 4);
	// With J still down, a new key is a press for Any Key or Button, and J itself adds nothing to
	// the count.
	tap(KEY_K);
	CHECK_EQ(count_of(any), 1);
	key(KEY_J, false);
	test::play();
	// Once it has been let go, the same key counts like any other.
	tap(KEY_J);
	CHECK_EQ(count_of(pressed), 1);
}

TEST("A press that comes a moment too early counts once") {
	// 0.15 seconds are 9 frames. The press lies about 5 frames back when it is first asked for,
	// and more than 12 at the end, when it is forgotten.
	const Ref<Resource> early =
			test::resource("TWInputCondition", { { "input_action", "Key: X" }, { "remembered_for", 0.15 } });
	const Ref<Resource> now = test::resource("TWInputCondition", { { "input_action", "Key: X" } });
	// The long wait only keeps a machine at work for the conditions to be asked on.
	Node *machine = test::doing("TWWaitAction", { { "seconds", 100 } });
	const auto holds = [&](const Ref<Resource> &condition) { return bool(condition->call("evaluate", machine, 0)); };
	test::play(2);
	tap(KEY_X);
	test::play(4);
	// Neither condition is evaluated before this, so the press has to be remembered without
	// anybody asking at the time.
	CHECK(!holds(now));
	CHECK(holds(early));
	// The first yes uses the press up, or one early tap would make two jumps.
	CHECK(!holds(early));
	tap(KEY_X);
	test::play(12);
	CHECK(!holds(early));
}

TEST("The pointer is over UI where a click would stop") {
	// The values are those of the engine's mouse filter, so they go straight into mouse_filter.
	enum { STOP, PASS, IGNORE };
	// A child that passes the click on leaves it to its parent: over one that stops it the answer
	// is yes. With a parent that ignores the mouse it depends on the kind, so a bare layout
	// container is not UI while a label is.
	const struct {
		const char *kind;
		int filter;
		int parent_filter;
		bool is_over;
	} cases[] = {
		{ "Button", STOP, IGNORE, true },
		{ "Control", IGNORE, IGNORE, false },
		{ "VBoxContainer", PASS, IGNORE, false },
		{ "Control", PASS, STOP, true },
		{ "Label", PASS, IGNORE, true },
	};
	const test::Question over(nullptr, "TWPointerOverUiCondition");
	for (const auto &row : cases) {
		Node *parent = test::in_tree(test::node(
				"Control", "Parent", { { "size", Vector2(100, 100) }, { "mouse_filter", row.parent_filter } }));
		test::in_tree(test::node(row.kind, "Child", { { "size", Vector2(100, 100) }, { "mouse_filter", row.filter } }),
				parent);
		// The pointer goes to the middle of both controls, which are 100 by 100.
		Ref<InputEventMouseMotion> motion;
		motion.instantiate();
		motion->set_position(Vector2(50, 50));
		motion->set_global_position(Vector2(50, 50));
		Input::get_singleton()->parse_input_event(motion);
		over.expect(row.is_over ? "yes" : "no", vformat("it is over a %s", row.kind));
		Node *machine = over.machine_at_work();
		// The native helper has to agree with the condition, as both answer the same question.
		CHECK_EQ(bool(machine->call("native_helper", "pointer_over_ui", Array::make(machine->get_viewport()))),
				row.is_over);
		// Takes the child along, so that nothing of this row lies under the pointer in the next
		// one.
		memdelete(parent);
	}
	// The pointer hasn't moved, so the answer must not be left over from the last control.
	over.expect("no", "nothing is there any more");
}

TEST("A key is held for as long as it is down") {
	// The condition counts its moments otherwise than the action does: 0 is held down, 1 just
	// pressed and 2 just let go.
	const test::Question held(nullptr, "TWInputCondition", { { "input_action", "Key: W" }, { "when", 0 } });
	held.expect("no", "nobody has touched it");
	key(KEY_W, true);
	held.expect("yes", "it is down");
	key(KEY_W, false);
	held.expect("no", "it is up");
}

TEST("A key was pressed or let go for the length of a frame") {
	enum { JUST_PRESSED = 1, JUST_RELEASED };
	// An inverted condition has to give the exact opposite in every frame. Comparing with invert
	// undoes it, so both rounds expect the same words: with no press the inverted one says yes,
	// and true != true is false.
	for (const bool invert : { false, true }) {
		const auto asker = [&](int when) {
			return test::Asker(nullptr,
					test::resource("TWInputCondition",
							{ { "input_action", "Key: H" }, { "when", when }, { "invert", invert } }),
					true);
		};
		const test::Asker pressed = asker(JUST_PRESSED);
		const test::Asker released = asker(JUST_RELEASED);
		// Plays one frame and asks both conditions in it, so each call stands for one frame of the
		// key's story.
		const auto next = [&] {
			test::play();
			return vformat("%s %s", pressed.says("yes") != invert, released.says("yes") != invert);
		};
		CHECK_EQ(next(), "false false");
		key(KEY_H, true);
		CHECK_EQ(next(), "true false");
		CHECK_EQ(next(), "false false");
		key(KEY_H, false);
		CHECK_EQ(next(), "false true");
		CHECK_EQ(next(), "false false");
	}
}

TEST("A key that nobody has held isn't let go when the question turns to it") {
	// The key's name comes from a variable, so the same condition can turn to another key while it
	// runs.
	const Ref<Resource> let_go = test::resource("TWInputCondition",
			{ { "when", 2 },
					{ "from_variables", test::dictionary({ { StringName("input_action"), StringName("key") } }) } });
	Node *machine = test::doing("TWCheckAction",
			{ { "run_mode", 1 }, { "condition", let_go }, { "true_event", "heard" } }, { { "key", "Key: H" } });
	int heard = 0;
	machine->connect("event_sent", test::callable([&](const Array &) { return heard++, Variant(); }));
	key(KEY_H, true);
	test::play(2);
	// H is down and J is up. Comparing the one with the other would look like a key that was just
	// let go.
	machine->call("set_value", "key", "Key: J");
	test::play(2);
	CHECK_EQ(heard, 0);
	// H has been down all along and is really let go only after this, which is the one event that
	// counts.
	machine->call("set_value", "key", "Key: H");
	test::play();
	key(KEY_H, false);
	test::play();
	CHECK_EQ(heard, 1);
}

TEST("Only While Inside counts a press beside the area's player alone") {
	test::Reports reports;
	Node *room = test::in_tree(test::node("Node2D", "Room"));
	Node *sprite = test::in_tree(test::node("Sprite2D", "Sprite"), room);
	// Asks the check directly on a machine that is put into the room for the purpose, so paths
	// that begin with ../ look among the room's children.
	const auto asked = [&](const char *path) {
		const Ref<Resource> watch = test::resource("TWEventOnInputAction", { { "only_while_inside", NodePath(path) } });
		Node *machine = test::in_tree(test::machine(test::design(Array::make(test::state("Only")))), room);
		const bool answer = watch->call("_inside_check", machine, 0);
		memdelete(machine);
		return answer;
	};
	CHECK(!asked("../Nowhere"));
	CHECK(!asked("../Sprite"));
	CHECK_EQ(reports.take(),
			"Event On Input on Machine: Only While Inside names ../Nowhere, and there is no node there, so the press never "
			"counts. Pick the area again.\n"
			"Event On Input on Machine: Only While Inside names Sprite, a Sprite2D, which nobody can stand inside, so the "
			"press never counts. Pick an Area2D or Area3D.");
	memdelete(sprite);

	const auto round = [] {
		const Ref<Resource> shape = test::resource("CircleShape2D", { { "radius", 10 } });
		return test::node("CollisionShape2D", "Shape", { { "shape", shape } });
	};
	test::in_tree(test::node("Area2D", "Area"), room)->add_child(round());
	Node *body = test::in_tree(test::node("CharacterBody2D", "Body"), room);
	body->add_child(round());
	// The physics need a few frames before the area knows who stands in it.
	test::play(3);
	// The body stands inside but isn't in the group player yet, so it doesn't count.
	CHECK(!asked("../Area"));
	body->add_to_group("player");
	CHECK(asked("../Area"));

	// The area learns of the player's layer, and an action that is run once goes on watching.
	body->set("collision_layer", 4);
	// This machine stands beside the room, hence the longer path. The body is now on layer value
	// 4, which an area's default mask of 1 doesn't see.
	Node *door = counting(
			{ { "event_name", "heard" }, { "only_while_inside", NodePath("../Room/Area") }, { "run_mode", 0 } });
	test::play(3);
	CHECK(door->call("is_finished", 0));
	tap(KEY_ENTER);
	CHECK_EQ(count_of(door), 1);
	// Two circles of radius 10 no longer touch at a distance of 100, so the next press goes
	// unheard.
	body->set("position", Vector2(100, 0));
	test::play(3);
	tap(KEY_ENTER);
	CHECK_EQ(count_of(door), 1);
}
