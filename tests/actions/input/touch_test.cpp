/*
 * Plays fingers, mouse and keys to the touch actions and compares the events, variables and states
 * that come of it. put_down(), slide() and lift() only queue an event, so what is fed between two
 * calls of play() arrives in the same frame, and several tests depend on that. stroke() spreads a
 * whole touch over frames, and gestures() builds the Actor that names what it recognised. Fingers
 * left down carry over to the next lines of a test, so the order of the calls matters.
 */
#include "playing.hpp"

#include <functional>

using namespace godot;
using test::Actor;

namespace {

// None of these three plays a frame.
void put_down(int p_finger, const Vector2 &p_at) {
	test::feed("InputEventScreenTouch", { { "index", p_finger }, { "position", p_at }, { "pressed", true } });
}

void slide(int p_finger, const Vector2 &p_to) {
	test::feed("InputEventScreenDrag", { { "index", p_finger }, { "position", p_to } });
}

// The place counts, even with no slide before it: a finger put down at 0 and lifted at (200, 0)
// has moved 200 to the right.
void lift(int p_finger, const Vector2 &p_at = Vector2()) {
	test::feed("InputEventScreenTouch", { { "index", p_finger }, { "position", p_at }, { "pressed", false } });
}

// The finger is down for p_frames frames, one before the slide and the rest after it, and one more
// frame takes in the lift. With 12 that is 1 + 11, then 1.
void stroke(const Vector2 &p_from, const Vector2 &p_by = Vector2(), int p_frames = 3, int p_finger = 0) {
	put_down(p_finger, p_from);
	test::play();
	slide(p_finger, p_from + p_by);
	test::play(p_frames - 1);
	lift(p_finger, p_from + p_by);
	test::play();
}

Actor gestures(Node *p_self = nullptr) {
	test::follow_frames();
	const Actor actor("TWTouchGestureAction",
			{ { "tap_event", "tap" }, { "double_tap_event", "double" }, { "long_press_event", "long" },
					{ "swipe_left_event", "left" }, { "swipe_right_event", "right" }, { "swipe_up_event", "up" },
					{ "swipe_down_event", "down" }, { "store_place_in", "place" } },
			{}, p_self);
	test::play();
	return actor;
}

} // namespace

TEST("Fingers are counted, and the mouse among them where it may be") {
	const Actor all("TWTouchCountAction", {});
	// The variable starts as a float, so the count has to arrive as 2.0 and not as 2: storing
	// keeps the kind that was declared.
	const Actor real("TWTouchCountAction", { { "mouse_counts", false } }, { { "fingers", 3.0 } });
	test::play();
	put_down(0, Vector2());
	put_down(1, Vector2());
	test::mouse_button(Vector2(), true);
	CHECK_EQ(vformat("%s %s", all["fingers"], real["fingers"]), "3 2.0");
	lift(0);
	test::mouse_button(Vector2(), false);
	CHECK_EQ(vformat("%s %s", all["fingers"], real["fingers"]), "1 1.0");
}

TEST("Taps, long presses and swipes are told apart") {
	const Actor actor = gestures();
	const Vector2 from(300, 300);
	// The rows stand on both sides of the limits. A drift of 16 is still a long press and 17 is
	// not; a swipe needs 80, and 79 is too short; 47 frames are quick enough for one and 50 are
	// not. (60, 60) is about 85 long, and an even diagonal goes to the horizontal.
	const struct {
		Vector2 by;
		int frames;
		const char *sent;
	} cases[] = {
		{ { 5, 0 }, 12, "tap" },
		{ { 16, 0 }, 90, "long" },
		{ { 17, 0 }, 90, "" },
		{ { 100, 30 }, 18, "right" },
		{ { -80, 0 }, 18, "left" },
		{ { 60, 60 }, 18, "right" },
		{ { 30, -100 }, 18, "up" },
		{ { 0, 100 }, 47, "down" },
		{ { 0, 100 }, 50, "" },
		{ { 79, 0 }, 18, "" },
	};
	for (const auto &row : cases) {
		stroke(from, row.by, row.frames);
		test::play(30);
		CHECK_EQ(actor.sent(), row.sent);
	}
	// The place is where the finger came down, not where the stroke ended.
	CHECK_EQ(actor["place"], Variant(from));

	// The second tap is 48 from the first and makes a double. The third is on the same spot but
	// starts afresh, as the pair is used up. The fourth is 60 away, too far, and the fifth comes
	// too late.
	for (const real_t x : { 0, 48, 48, 108 }) {
		stroke(Vector2(x, 0));
	}
	test::play(24);
	stroke(Vector2(108, 0));
	CHECK_EQ(actor.sent(), "tap tap double tap tap tap");

	// Two that come down in the same instant are still two.
	put_down(0, from);
	put_down(1, from);
	test::play(40);
	CHECK_EQ(actor.sent(), "long long");
	lift(0, from);
	test::play(2);
	lift(1, from);
	test::play(2);
	// A finger that has pressed long gives no tap when it is lifted.
	CHECK_EQ(actor.sent(), "");
}

TEST("A gesture counts where it starts, and has its place in a 3D world") {
	Node *camera = test::camera_from_above();
	const Actor actor = gestures(test::round_body("Area3D", 1, { { "position", Vector3(4, 0, 2) } }));
	actor.action->set("must_start_on_it", true);
	const Vector2 on_it = test::seen_by(camera, Vector3(4, 0, 2));
	// Ends on the body but starts 200 beside it, so it sends nothing. The next stroke starts on it
	// and counts, though it ends outside.
	stroke(on_it - Vector2(200, 0), Vector2(200, 0));
	stroke(on_it, Vector2(-200, 0));
	test::click(on_it);
	actor.action->set("mouse_counts", false);
	test::click(on_it);
	CHECK_EQ(actor.sent(), "left tap");
	// The place is level with the body's centre. A point on the surface of the ball would be 1 m
	// off.
	CHECK(Vector3(actor["place"]).distance_to(Vector3(4, 0, 2)) < 0.05);
}

TEST("What is left of a gesture doesn't reach the state that its first event led to") {
	const Actor actor = gestures();
	stroke(Vector2());
	actor.action->set("tap_event", "leave");
	actor.action->set("double_tap_event", "again");
	actor.action->set("swipe_right_event", "again");
	put_down(0, Vector2());
	put_down(1, Vector2());
	test::play();
	// Both lifts arrive in one frame. The first is a tap and sends "leave"; the double tap it
	// completes and the other finger's swipe would both send "again" and must be dropped.
	lift(0);
	lift(1, Vector2(200, 0));
	test::play(2);
	CHECK_EQ(actor.sent(), "tap leave");

	const auto page = [](const char *name, const char *next) {
		const Ref<Resource> turn = test::resource("TWTouchGestureAction", { { "tap_event", "next" } });
		return test::state(name, { { "next", next } }, { { "actions", Array::make(turn) } });
	};
	Node *book =
			test::in_tree(test::machine(test::design(Array::make(page("1", "2"), page("2", "3"), page("3", "1")))));
	test::play();
	stroke(Vector2());
	test::play(2);
	// The lift that turned page 1 must not count as a tap on page 2 as well, or the book would be
	// at "3".
	CHECK_EQ(test::state_of(book), "2");
}

TEST("One press is one step, however long it lasts") {
	test::follow_frames();
	const Actor watches("TWTouchCountAction", {});
	test::round_body("Area2D", 20, { { "position", Vector2(100, 100) } });
	test::point_at(Vector2(100, 100));

	// The parameter is the name of the setting to fill; the event sent is "go" in each case.
	const auto gesture = [](const char *event) { return test::resource("TWTouchGestureAction", { { event, "go" } }); };
	const auto key = [](int when, const char *input = "Key: Q") {
		return test::resource(
				"TWEventOnInputAction", { { "input_action", input }, { "when", when }, { "event_name", "go" } });
	};
	const auto lamp = [] {
		return test::resource(
				"TWMousePickAction", { { "only_while_held", "Mouse: Left Button" }, { "hit_event", "go" } });
	};
	const auto touch = [](int frames) { return [=] { stroke(Vector2(100, 100), Vector2(), frames); }; };
	const auto hold_q = [] {
		test::input("InputEventKey", { { "keycode", KEY_Q }, { "pressed", true } });
		test::play(90);
		test::input("InputEventKey", { { "keycode", KEY_Q }, { "pressed", false } });
	};
	const auto click = [] {
		test::mouse_button(Vector2(100, 100), true);
		test::play(10);
		test::mouse_button(Vector2(100, 100), false);
	};
	// These are the numbers that the "when" setting takes, so they can't be renumbered freely.
	enum { JUST_PRESSED, JUST_RELEASED, HELD_FOR = 4 };
	// A press that has already moved the machine on isn't used again by the same kind of action,
	// nor its lift as a tap. The last two rows ask for two different moments of one key, and there
	// a single press may take both steps.
	const struct {
		Ref<Resource> there;
		Ref<Resource> back;
		std::function<void()> deed;
		int steps;
	} cases[] = {
		{ gesture("long_press_event"), gesture("long_press_event"), touch(90), 1 },
		{ key(JUST_PRESSED, "Any Key or Button"), gesture("tap_event"), touch(10), 1 },
		{ key(HELD_FOR), key(HELD_FOR), hold_q, 1 },
		{ lamp(), lamp(), click, 1 },
		// A shot that is charged for as long as the key is down.
		{ key(JUST_PRESSED), key(HELD_FOR), hold_q, 2 },
		{ key(HELD_FOR), key(JUST_RELEASED), hold_q, 2 },
	};
	for (const auto &row : cases) {
		// On its way to the second state the machine passes one that does nothing.
		const Ref<Resource> wait = test::resource("TWWaitAction", { { "seconds", 0.05 } });
		Node *machine = test::in_tree(test::machine(test::design(
				Array::make(test::state("One", { { "go", "Passes" } }, { { "actions", Array::make(row.there) } }),
						test::state("Passes", { { "FINISHED", "Two" } }, { { "actions", Array::make(wait) } }),
						test::state("Two", { { "go", "Three" } }, { { "actions", Array::make(row.back) } }),
						test::state("Three")))));
		test::play(2);
		row.deed();
		test::play(10);
		CHECK_EQ(test::state_of(machine), row.steps == 1 ? "Two" : "Three");
		// Freed at once, so that it doesn't hear the deed of the next row.
		memdelete(machine);
	}
}

TEST("A finger that steers or zooms neither swipes nor presses long, but may tap") {
	Node *camera = test::in_tree(test::node("Camera2D", "Camera"));
	const Actor zoom("TWPinchAction", {}, {}, camera);
	const Actor stick("TWVirtualJoystickAction", {}, { { "move", Vector2() } });
	const Actor actor = gestures();
	stroke(Vector2(100, 300), Vector2(100, 0));
	stroke(Vector2(100, 300), Vector2(), 60);
	CHECK_EQ(actor.sent(), "");
	stroke(Vector2(100, 300));
	CHECK_EQ(actor.sent(), "tap");

	put_down(0, Vector2(700, 300));
	test::play();
	put_down(1, Vector2(800, 300));
	test::play();
	slide(0, Vector2(600, 300));
	slide(1, Vector2(900, 300));
	test::play();
	lift(0, Vector2(600, 300));
	lift(1, Vector2(900, 300));
	test::play(2);
	CHECK_EQ(actor.sent(), "");
	// The distance between the fingers grew from 100 to 300, so the zoom went from 1 to 3. Each
	// finger moved 100, yet neither swiped.
	CHECK_EQ(camera->get("zoom"), Variant(Vector2(3, 3)));

	// A thumb on the stick and a finger beside it are no pinch.
	put_down(0, Vector2(100, 300));
	test::play();
	put_down(1, Vector2(900, 300));
	test::play();
	slide(1, Vector2(700, 300));
	test::play();
	lift(0);
	lift(1, Vector2(700, 300));
	test::play(2);
	// Taken for a pinch, the distance going from 800 to 600 would have brought the zoom down to
	// 2.25.
	CHECK_EQ(Array::make(actor.sent(), camera->get("zoom")), Array::make("left", Vector2(3, 3)));
}

TEST("A pinch zooms within its limits, without a jump when a finger changes") {
	Node *flat = test::in_tree(test::node("Camera2D", "Flat", { { "zoom", Vector2(2, 2) } }));
	Node *solid = test::in_tree(test::node("Camera3D", "Solid"));
	const Actor in_2d("TWPinchAction", {}, {}, flat);
	const Actor in_3d("TWPinchAction", {}, {}, solid);
	// These limits leave room for the 9 reached below, where the default ones stop the flat camera
	// at 6.
	const Actor alone("TWPinchAction",
			{ { "zoom_the_camera", false }, { "store_zoom_in", "zoom" }, { "most_zoomed_in", 0.1 },
					{ "most_zoomed_out", 10 } },
			{ { "zoom", 2.0 } });
	const auto views = [&] {
		test::play();
		return vformat("%.2f %.1f %.2f", Vector2(flat->get("zoom")).x, solid->get("fov"), alone["zoom"]);
	};
	test::play();
	put_down(0, Vector2(0, 0));
	put_down(1, Vector2(100, 0));
	put_down(2, Vector2(0, 600));
	CHECK_EQ(views(), "2.00 75.0 2.00");
	slide(1, Vector2(150, 0));
	// Only the first two fingers pinch. Their distance grows by 1.5, which multiplies a zoom but
	// divides a field of view: 75 / 1.5 = 50.
	CHECK_EQ(views(), "3.00 50.0 3.00");
	lift(1);
	// Fingers 0 and 2 are now the pair, 600 apart. The new distance is only a new start to measure
	// from.
	CHECK_EQ(views(), "3.00 50.0 3.00");
	lift(2);
	put_down(2, Vector2(0, 100));
	CHECK_EQ(views(), "3.00 50.0 3.00");

	// The limits are those of the first view, in a later visit too.
	in_2d.leave();
	in_2d.come_back();
	test::play();
	slide(2, Vector2(0, 300));
	// The distance triples. The flat camera would reach 9 but stops at 6, three times its first 2,
	// and the field of view stops at 75 / 3 = 25.
	CHECK_EQ(views(), "6.00 25.0 9.00");
	lift(2);
	test::mouse_button(Vector2(50, 0), true);
	test::point_at(Vector2(10, 0));
	test::mouse_button(Vector2(), true, MOUSE_BUTTON_WHEEL_DOWN);
	// The held mouse makes no pair with finger 0, so only the wheel counts, one step of 1.1: 6 /
	// 1.1 = 5.45 and 25 * 1.1 = 27.5.
	CHECK_EQ(views(), "5.45 27.5 8.18");

	Node *mirrored = test::in_tree(test::node("Camera2D", "Mirrored", { { "zoom", Vector2(-2, 2) } }));
	const Actor untouched("TWPinchAction", {}, {}, mirrored);
	test::play(2);
	CHECK_EQ(mirrored->get("zoom"), Variant(Vector2(-2, 2)));
}

TEST("A stick follows its own thumb while another taps, and goes with its state") {
	const Actor left("TWVirtualJoystickAction", {}, { { "move", Vector2() } });
	const Actor any("TWVirtualJoystickAction",
			{ { "area", 2 }, { "show_the_stick", false }, { "mouse_counts", false } }, { { "move", Vector2() } });
	const Actor taps = gestures();
	Node *view = left.machine->get_child(0)->get_child(0);
	CHECK_EQ(any.machine->get_child_count(), 0);

	put_down(0, Vector2(300, 300));
	slide(0, Vector2(345, 300));
	test::play();
	stroke(Vector2(900, 300), Vector2(), 3, 1);
	// A thumb 45 from its start gives 0.5, so 90 is the full tilt, and anything further is cut to
	// length 1. The other stick stays at zero because finger 0 is already taken.
	CHECK_EQ(Array::make(left["move"], any["move"], taps.sent()), Array::make(Vector2(0.5, 0), Vector2(), "tap"));
	CHECK_EQ(Array::make(view->get("visible"), view->get("position")), Array::make(true, Vector2(300, 300)));
	slide(0, Vector2(900, 300));
	put_down(1, Vector2(100, 100));
	slide(1, Vector2(100, 300));
	test::play();
	CHECK_EQ(Array::make(left["move"], any["move"]), Array::make(Vector2(1, 0), Vector2(0, 1)));

	// Its claim outlasts the state.
	left.leave();
	lift(1);
	test::play(2);
	CHECK_EQ(Array::make(left["move"], any["move"], left.machine->get_child_count()),
			Array::make(Vector2(), Vector2(), 0));
	left.come_back();
	test::play();
	// The thumb is still down, 600 from where it started, so the stick takes it up again without a
	// new touch.
	CHECK_EQ(left["move"], Variant(Vector2(1, 0)));

	// Another finger under the same number, in the other half.
	lift(0);
	put_down(0, Vector2(576, 0));
	slide(0, Vector2(576, 90));
	test::play();
	CHECK_EQ(Array::make(left["move"], any["move"]), Array::make(Vector2(), Vector2(0, 1)));
	CHECK(!bool(left.machine->get_child(0)->get_child(0)->get("visible")));
	left.machine->call("set_value", "move", Vector2(-1, 0));
	test::play();
	// With no thumb on it the stick leaves the variable alone, so a value from elsewhere stays.
	CHECK_EQ(left["move"], Variant(Vector2(-1, 0)));
}
