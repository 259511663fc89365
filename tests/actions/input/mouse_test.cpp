/*
 * Moves, presses and turns the mouse for the actions that read, pick, drag, warp and walk by it,
 * and checks which variables and events come of that. A test puts an action on a machine, often
 * below the body it works on, then feeds the input in order and reads the variables by name and
 * the events through sent(), which empties itself. Points in 3D are turned into places on screen
 * by the camera, so it has to exist before the pointer is moved. Where several things must happen
 * within one frame, the events are fed without playing a frame in between.
 */
#include "playing.hpp"

using namespace godot;
using test::Actor;

// The type is checked first, because an empty Variant would turn into the zero vector and pass for
// a place near the origin. The tolerance allows for the way through the screen's pixels.
static bool is_near(const Variant &p_place, const Vector3 &p_wanted) {
	return p_place.get_type() == Variant::VECTOR3 && Vector3(p_place).distance_to(p_wanted) < 0.05;
}

TEST("The pointer's place, its movement and the wheel are there for every reader") {
	// The window is 1152 by 648, so a camera at (1576, 324) shows the world moved by 1000 to the
	// right. The screen's (30, 40) is the world's (1030, 40).
	test::in_tree(test::node("Camera2D", "Camera", { { "position", Vector2(1576, 324) } }));
	const test::Properties stores = { { "store_on_screen_in", "screen" }, { "store_wheel_in", "wheel" } };
	const Actor one("TWMousePositionAction", stores);
	// A second reader of the same wheel, since the first one must not use the turn up.
	const Actor other("TWMousePositionAction", stores);
	const Actor plain("TWMouseMotionAction", {});
	// Half of (10, -4) is (5, -2), and turning up and down around makes it (5, 2). The variable is
	// a Vector3, so z is filled with 0.
	const Actor aim("TWMouseMotionAction", { { "sensitivity", 0.5 }, { "invert_up_and_down", true } },
			{ { "motion", Vector3() } });
	test::play(2);
	test::input("InputEventMouseMotion", { { "global_position", Vector2(30, 40) }, { "relative", Vector2(10, -4) } });
	CHECK_EQ(Array::make(one["screen"], one["pointer"], plain["motion"], aim["motion"]),
			Array::make(Vector2(30, 40), Vector2(1030, 40), Vector2(10, -4), Vector3(5, 2, 0)));
	test::mouse_button(Vector2(), true, MOUSE_BUTTON_WHEEL_DOWN);
	// The movement belongs to its own frame and is back at zero in the next.
	CHECK_EQ(Array::make(one["wheel"], other["wheel"], plain["motion"]), Array::make(-1.0, -1.0, Vector2()));

	const Actor solid("TWMousePositionAction", { { "ground_height", 2 } }, { { "pointer", Vector3(9, 9, 9) } },
			test::in_tree(test::node("Node3D", "World")));
	// Without a 3D camera there is no place to work out, so the variable is left alone.
	CHECK_EQ(solid["pointer"], Variant(Vector3(9, 9, 9)));
	// The ground lies at height 2, and so does the point that is aimed at.
	test::point_at(test::seen_by(test::camera_from_above(), Vector3(3, 2, 1)));
	CHECK(is_near(solid["pointer"], Vector3(3, 2, 1)));
}

TEST("The mouse moves by pixels of the screen, however large the player has the interface") {
	const Actor turret("TWMouseMotionAction", {});
	// Twice the size halves the interface's own units. An aim measured in those would turn at half
	// the speed.
	test::tree()->get_root()->set("content_scale_factor", 2.0);
	test::play(2);
	test::input("InputEventMouseMotion", { { "relative", Vector2(10, -4) } });
	CHECK_EQ(turret["motion"], Variant(Vector2(10, -4)));
}

TEST("What comes under the pointer is picked once, in 2D and in 3D") {
	// Takes the pointer over a body, an area and empty space, in 2D as in 3D, and gives back the
	// point that was last hit.
	const auto pass_over = [](Node *body, Node *area, const Vector2 &on_body, const Vector2 &on_area) {
		const Actor pick("TWMousePickAction", { { "hit_event", "hit" }, { "store_point_in", "point" } }, {}, body);
		// Its key is never pressed, so this one has to stay silent throughout.
		const Actor held("TWMousePickAction", { { "hit_event", "hit" }, { "only_while_held", "Key: E" } }, {}, body);
		test::point_at(on_body);
		test::play(3);
		CHECK_EQ(Array::make(pick.sent(), pick["picked"]), Array::make("hit", body));
		test::point_at(on_area);
		CHECK_EQ(Array::make(pick.sent(), pick["picked"]), Array::make("hit", area));
		test::point_at(Vector2());
		// Empty space clears what was picked and sends nothing.
		CHECK_EQ(Array::make(pick.sent(), pick["picked"]), Array::make("", Variant()));
		const Variant last_point = pick["point"];
		test::point_at(on_area);
		CHECK_EQ(pick.sent(), "hit");
		// A state that is entered again within the frame still rests on it.
		pick.leave();
		// Left and entered within one frame, so the pointer never went away and there is no second
		// hit.
		pick.come_back();
		CHECK_EQ(pick.sent(), "");
		pick.leave();
		// With a frame in between the visit is a new one, and the same thing is picked again.
		test::play();
		pick.come_back();
		CHECK_EQ(pick.sent(), "hit");
		CHECK_EQ(held.sent(), "");
		test::point_at(Vector2());
		return last_point;
	};
	// In 2D the point is where the pointer is, (205, 95), and not the middle of the area at (200,
	// 100).
	CHECK_EQ(pass_over(test::round_body("StaticBody2D", 20, { { "position", Vector2(100, 100) } }),
					 test::round_body("Area2D", 20, { { "position", Vector2(200, 100) } }), Vector2(100, 100),
					 Vector2(205, 95)),
			Variant(Vector2(205, 95)));

	Node *camera = test::camera_from_above();
	Node *ball = test::round_body("StaticBody3D", 1, { { "position", Vector3(5, 0, 0) } });
	// In 3D the point lies on the surface: the ball of radius 1 at the origin is met from above at
	// (0, 1, 0).
	CHECK(is_near(pass_over(ball, test::round_body("Area3D", 1, {}), test::seen_by(camera, Vector3(5, 0, 0)),
						  test::seen_by(camera, Vector3())),
			Vector3(0, 1, 0)));
	// The ray ends after 18 units, before it gets to the ball.
	const Actor short_sighted("TWMousePickAction", { { "distance", 18 }, { "hit_event", "hit" } }, {}, ball);
	test::point_at(test::seen_by(camera, Vector3()));
	CHECK_EQ(short_sighted.sent(), "");
}

TEST("A click on a lamp counts each time, also one within a single frame") {
	Node *lamp = test::round_body("StaticBody2D", 20, { { "position", Vector2(100, 100) } });
	const Actor pick(
			"TWMousePickAction", { { "hit_event", "lit" }, { "only_while_held", "Mouse: Left Button" } }, {}, lamp);
	test::play();
	// The pointer comes, clicks and goes. Leaving in between must not be needed for the button to
	// count, nor spoil the next round.
	for (int i = 0; i < 2; i++) {
		test::point_at(Vector2(100, 100));
		test::click(Vector2(100, 100));
		test::point_at(Vector2());
	}
	test::point_at(Vector2(100, 100));
	// Pressed and let go before a frame is played. By the time the action looks, the button is up
	// again, and the click still has to count as the third.
	for (const bool is_pressed : { true, false }) {
		test::feed("InputEventMouseButton",
				{ { "position", Vector2(100, 100) }, { "global_position", Vector2(100, 100) },
						{ "button_index", MOUSE_BUTTON_LEFT }, { "pressed", is_pressed } });
	}
	test::play(2);
	CHECK_EQ(pick.sent(), "lit lit lit");
}

TEST("The pointer would be warped to the middle, a place, a control and a 3D node") {
	test::in_tree(test::node("Camera3D", "Camera", { { "position", Vector3(0, 0, 10) } }));
	// Where 2 is the middle of the window and 1 is the given place. With 0 it is the node itself:
	// a control by its centre, 50 + 200 / 2 and 50 + 100 / 2, and a 3D node by where the camera
	// sees it. At 10 units and the default angle of 75 degrees one unit is about 42.22 pixels,
	// which gives 576 + 42.22 and 324 - 42.22.
	const struct {
		int where;
		Node *self;
		Vector2 place;
	} cases[] = {
		{ 2, nullptr, { 576, 324 } },
		{ 1, nullptr, { 10, 20 } },
		{ 0, test::node("Control", "Button", { { "position", Vector2(50, 50) }, { "size", Vector2(200, 100) } }),
				{ 150, 100 } },
		{ 0, test::node("Node3D", "Enemy", { { "position", Vector3(1, 1, 0) } }), { 618.22, 281.78 } },
	};
	for (const auto &row : cases) {
		const Actor warp("TWWarpMouseAction", { { "where", row.where }, { "position", Vector2(10, 20) } }, {},
				row.self ? test::in_tree(row.self) : nullptr);
		// Asks for the place only, so that no real pointer has to be moved.
		CHECK(Vector2(warp.action->call("place_on_screen", warp.machine, 0)).distance_to(row.place) < 0.01);
		CHECK_EQ(warp.action->call("place_on_screen", Variant(), 0), Variant());
	}
}

static test::Properties drag_events() {
	return { { "picked_up_event", "up" }, { "dropped_event", "down" } };
}

TEST("A 2D body is dragged by where it was pressed, and gets its freeze back however the drag ends") {
	// Without gravity the body stays where the drag leaves it.
	Node *body = test::round_body("RigidBody2D", 20, { { "position", Vector2(100, 100) }, { "gravity_scale", 0 } });
	const Actor drag("TWDragAction", drag_events(), {}, body);
	test::play(2);
	// A click beside the body picks nothing up, so the only event below is that of the real press.
	test::click(Vector2(300, 300));
	// Pressed 10 to the right of the middle and 5 above it. The body keeps that distance: with the
	// pointer at (200, 200) it lies at (190, 205). It is frozen meanwhile, so that the physics
	// don't pull against the hand.
	test::mouse_button(Vector2(110, 95), true);
	test::point_at(Vector2(200, 200));
	CHECK_EQ(Array::make(drag.sent(), body->get("position"), body->get("freeze")),
			Array::make("up", Vector2(190, 205), true));
	test::mouse_button(Vector2(200, 200), false);
	CHECK_EQ(Array::make(drag.sent(), body->get("freeze")), Array::make("down", false));

	test::mouse_button(Vector2(200, 200), true);
	// Leaving in the middle of a drag isn't a drop, so no such event is sent, but the freeze has
	// to be undone.
	drag.leave();
	CHECK_EQ(Array::make(drag.sent(), body->get("freeze")), Array::make("up", false));
	test::mouse_button(Vector2(200, 200), false);

	// The setting names another node by the time it is dropped.
	drag.come_back();
	test::mouse_button(Vector2(200, 200), true);
	test::in_tree(test::node("Node2D", "Other"));
	// The freeze goes back to the body that was picked up, not to the node that the setting names
	// now.
	drag.action->set("node_path", NodePath("/root/Other"));
	test::mouse_button(Vector2(200, 200), false);
	CHECK_EQ(Array::make(drag.sent(), body->get("freeze")), Array::make("up down", false));
}

TEST("A quick hand drags by where it pressed and let go, not by where it is when the frame is worked") {
	Node *camera = test::camera_from_above();
	// The pointer is already at beyond whenever a frame is played. Only the events themselves
	// still know from and to.
	const auto drag = [](Node *body, const Vector2 &from, const Vector2 &to, const Vector2 &beyond) {
		const Actor card("TWDragAction", drag_events(), {}, body);
		test::play(2);
		const auto button = [](const Vector2 &at, bool is_pressed) {
			test::feed("InputEventMouseButton",
					{ { "position", at }, { "global_position", at }, { "button_index", MOUSE_BUTTON_LEFT },
							{ "pressed", is_pressed } });
		};
		button(from, true);
		test::point_at(beyond);
		button(to, false);
		test::point_at(beyond);
		CHECK_EQ(card.sent(), "up down");
		return body->get("position");
	};
	// The body was held at (10, -5) from its middle, so letting go at (200, 200) puts it at (190,
	// 205), whatever beyond says.
	CHECK_EQ(drag(test::round_body("StaticBody2D", 20, { { "position", Vector2(100, 100) } }), Vector2(110, 95),
					 Vector2(200, 200), Vector2(400, 300)),
			Variant(Vector2(190, 205)));
	// The same in 3D: held half a unit to the right, so the goal (3, 0, 2) gives (2.5, 0, 2).
	CHECK(is_near(drag(test::round_body("StaticBody3D", 1, {}), test::seen_by(camera, Vector3(0.5, 0, 0)),
						  test::seen_by(camera, Vector3(3, 0, 2)), Vector2(1000, 600)),
			Vector3(2.5, 0, 2)));
}

TEST("A pile gives its topmost card, whichever machine comes first") {
	Node *table = test::in_tree(test::node("Control", "Table"));
	// All three cards lie under (150, 150). The first is on top through its z_index, and among the
	// other two the later child covers the earlier one.
	const struct {
		Vector2 position;
		int z_index;
	} places[] = { { { 100, 100 }, 1 }, { { 120, 100 }, 0 }, { { 140, 100 }, 0 } };
	std::vector<Actor> cards;
	for (const auto &[position, z_index] : places) {
		Node *card = test::node("ColorRect", "Card",
				{ { "position", position }, { "size", Vector2(100, 100) }, { "z_index", z_index } });
		cards.emplace_back("TWDragAction", drag_events(), test::Properties(), test::in_tree(card, table));
	}
	test::play(2);
	// Drags whatever lies on top away to (500, 500) and gives what each machine sent, in the order
	// of the cards. Exactly one may answer.
	const auto drag = [&](const Vector2 &from) {
		test::mouse_button(from, true);
		test::point_at(Vector2(500, 500));
		test::mouse_button(Vector2(500, 500), false);
		String sent;
		for (const Actor &card : cards) {
			sent += "[" + card.sent() + "]";
		}
		return sent;
	};
	// Each drag uncovers the next card: the first by its z_index, then the third, then the second.
	CHECK_EQ(drag(Vector2(150, 150)), "[up down][][]");
	CHECK_EQ(drag(Vector2(150, 150)), "[][][up down]");
	CHECK_EQ(drag(Vector2(150, 150)), "[][up down][]");
}

TEST("A 3D body is dragged at its height, once there is a camera") {
	test::Reports reports;
	Node *body = test::round_body("RigidBody3D", 1, { { "position", Vector3(0, 2, 0) }, { "freeze", true } });
	const Actor drag("TWDragAction", drag_events(), {}, body);
	// Any press takes the body up now, so even a click in the corner needs a camera to measure by,
	// and its absence is reported.
	drag.action->set("from_anywhere", true);
	test::play(2);
	test::click(Vector2(5, 5));
	CHECK(reports.take().begins_with("Drag on Machine: there is no Camera3D showing the game"));

	Node *camera = test::camera_from_above();
	drag.action->set("from_anywhere", false);
	// The camera's points are taken at the body's height of 2. Held half a unit off its middle, it
	// follows to x 4.5 - 0.5 = 4 and stays at 2.
	test::mouse_button(test::seen_by(camera, Vector3(0.5, 2, 0)), true);
	test::point_at(test::seen_by(camera, Vector3(4.5, 2, 3)));
	test::mouse_button(test::seen_by(camera, Vector3(4.5, 2, 3)), false);
	CHECK(is_near(body->get("position"), Vector3(4, 2, 3)));
	// The body was frozen before the drag, so giving it back means leaving it frozen.
	CHECK_EQ(Array::make(drag.sent(), body->get("freeze")), Array::make("up down", true));
}

namespace {

// In place of Move Character, which the played scenes have.
template <typename Vector>
void walk(const Actor &p_actor, int p_frames, real_t p_step) {
	// The machine hangs below the body that it moves. The way is read anew in each frame, so the
	// body stops as soon as the action sets it to zero.
	Node *body = p_actor.machine->get_parent();
	for (int i = 0; i < p_frames; i++) {
		body->set("position", Vector(body->get("position")) + Vector(p_actor["way"]) * p_step);
		test::play();
	}
}

} // namespace

TEST("A click is walked to until the keys take over, and a held button drags the goal along") {
	Node *body = test::in_tree(test::node("Node2D", "Hero", { { "position", Vector2(100, 100) } }));
	test::in_tree(test::node("Button", "Menu", { { "position", Vector2(500, 500) }, { "size", Vector2(50, 50) } }));
	const Actor hero("TWClickToMoveAction", { { "stop_within", 5 }, { "arrived_event", "there" } }, {}, body);
	test::point_at(Vector2(520, 520));
	// The click belongs to the button on the screen, so the hero stays.
	test::click(Vector2(520, 520));
	CHECK_EQ(hero["way"], Variant(Vector2()));

	test::point_at(Vector2(200, 100));
	test::mouse_button(Vector2(200, 100), true);
	CHECK_EQ(hero["way"], Variant(Vector2(1, 0)));
	// The button is still down, so the goal follows the pointer from (200, 100) to (100, 150).
	test::point_at(Vector2(100, 150));
	test::mouse_button(Vector2(100, 150), false);
	walk<Vector2>(hero, 20, 4);
	// Steps of 4 lead from 100 to 144, still 6 away, and then to 148, which is within the 5
	// allowed. The 20 frames leave steps over, and none of them moves the body.
	CHECK_EQ(Array::make(hero.sent(), hero["way"], body->get("position")),
			Array::make("there", Vector2(), Vector2(100, 148)));

	test::click(Vector2(300, 148));
	// Somebody else writes the way, as keys would. The action has to leave it alone and give its
	// goal up.
	hero.machine->call("set_value", "way", Vector2(0, -1));
	test::play();
	CHECK_EQ(hero["way"], Variant(Vector2(0, -1)));
	hero.machine->call("set_value", "way", Vector2());
	test::play();
	// Letting go of the keys doesn't bring the old goal back, and giving up isn't arriving.
	CHECK_EQ(Array::make(hero.sent(), hero["way"]), Array::make("", Vector2()));

	// The way that an earlier visit has left behind is no key.
	test::click(Vector2(300, 148));
	// Left while the way still points to the right. Coming back has to clear it rather than take
	// it for a key, and the next click has to work.
	hero.leave();
	hero.come_back();
	test::play();
	CHECK_EQ(hero["way"], Variant(Vector2()));
	test::click(Vector2(100, 300));
	CHECK_EQ(hero["way"], Variant(Vector2(0, 1)));

	// A button of the screen that is held down drags nothing.
	walk<Vector2>(hero, 80, 4);
	test::point_at(Vector2(520, 520));
	// The press began on the button, so holding it sets no goal.
	test::mouse_button(Vector2(520, 520), true);
	test::play(3);
	CHECK_EQ(hero["way"], Variant(Vector2()));
	test::mouse_button(Vector2(520, 520), false);
}

TEST("A clicked enemy is walked up to, and one that is freed is forgotten") {
	Node *body = test::in_tree(test::node("Node2D", "Hero", { { "position", Vector2(100, 100) } }));
	// Layer value 6 holds the bit 2 that the action uses, so sharing one bit is enough.
	Node *enemy = test::round_body("Area2D", 10, { { "position", Vector2(200, 100) }, { "collision_layer", 6 } });
	const Actor hero("TWClickToMoveAction", { { "reach", 60 }, { "uses", 2 }, { "arrived_event", "there" } }, {}, body);
	test::play();
	// Clicked a little off the middle, yet the hero keeps to y 100, since the goal is the enemy
	// and not the point.
	test::click(Vector2(203, 104));
	CHECK_EQ(hero["target"], Variant(enemy));
	walk<Vector2>(hero, 20, 4);
	// The walk ends at x 140, which is 60 from the enemy, and sends IN_REACH in place of the event
	// for a plain arrival.
	CHECK_EQ(Array::make(hero.sent(), body->get("position")), Array::make("IN_REACH", Vector2(140, 100)));

	body->set("position", Vector2(0, 100));
	test::click(Vector2(200, 100));
	// Freed on the way. The target must not be used any more, and the hero stops without having
	// arrived.
	memdelete(enemy);
	test::play();
	CHECK_EQ(Array::make(hero.sent(), hero["way"]), Array::make("", Vector2()));
}

TEST("A chest that stands off the mesh is walked up to and used, and one too far off is given up") {
	// The mesh ends at x 2, so both chests stand beside it. The one at 3 is in reach from the
	// mesh, and the one at 6 isn't.
	const Ref<Resource> mesh = test::resource("NavigationMesh",
			{ { "vertices", PackedVector3Array{ { -8, 0, -2 }, { 2, 0, -2 }, { 2, 0, 2 }, { -8, 0, 2 } } },
					{ "polygons", Array::make(PackedInt32Array{ 0, 1, 2, 3 }) } });
	test::in_tree(test::node("NavigationRegion3D", "Ground", { { "navigation_mesh", mesh } }));
	Node *camera = test::camera_from_above();
	for (const real_t x : { 3, 6 }) {
		Node *body = test::in_tree(test::node("Node3D", "Hero", { { "position", Vector3(-5, 0, 0) } }));
		Node *box =
				test::round_body("StaticBody3D", 0.5, { { "position", Vector3(x, 0, 0) }, { "collision_layer", 2 } });
		// The chest has a machine of its own, which is where the event for using it goes.
		const Actor chest("TWWaitAction", {}, {}, box);
		const Actor hero("TWClickToMoveAction", { { "uses", 2 }, { "used_event", "leave" } }, {}, body);
		// The navigation map takes some frames to learn of the region, and no way can be found
		// before that.
		test::play(6);
		test::click(test::seen_by(camera, Vector3(x, 0, 0)));
		walk<Vector3>(hero, 40, 0.25);
		// The near chest is in reach at 2 units, so the hero stops at 1. For the far one he goes
		// to the end of the mesh, stops at 1.75 and gives up.
		CHECK(is_near(body->get("position"), Vector3(x == 3 ? 1 : 1.75, 0, 0)));
		// The hero's own machine hears nothing in either case, and way and target are cleared.
		CHECK_EQ(Array::make(hero.sent(), hero["way"], hero["target"]), Array::make("", Vector3(), Variant()));
		CHECK_EQ(chest.sent(), x == 3 ? "leave" : "");
		if (x == 3) {
			// The chest can tell who used it, both by the sender and by what came with the event.
			CHECK_EQ(chest.machine->call("last_event_sender"), Variant(body));
			CHECK_EQ(chest.machine->call("last_event_data"), Variant(body));
		}
		// Cleared away so that the next round has only its own hero and chest.
		memdelete(body);
		memdelete(box);
	}
}
