/*
 * Drives the actions that turn or move a view with made-up mouse, stick and key input and with a
 * walking body, then compares positions and angles with worked numbers. Machines hang under the
 * node they act on and run until a test cuts or deletes them, while play() moves time on by frames
 * of a sixtieth of a second. Much of it is about endings: whatever an action adds to a node has to
 * be gone afterwards, also when several act on the same node and stop in either order.
 */
#include "stage.hpp"

#include <godot_cpp/classes/character_body3d.hpp>

using namespace godot;
using namespace test;

TEST("Mouse and stick turn the body and tilt the head") {
	Node3D *body = placed<Node3D>("Body");
	Camera3D *head = placed<Camera3D>("Head", {}, body);
	// Turning belongs to the body and tilting to the head, so the two angles are read from
	// different nodes.
	const auto view = [&] { return Vector2(body->get_rotation_degrees().y, head->get_rotation_degrees().x); };
	Node *looker = until_cut("TWMouseLookAction", { { "head_path", NodePath("../Head") } }, body);
	play(2);
	// A pixel is worth 0.15 degrees: 100 to the right turn by -15, and 200 upwards tilt by 30. The
	// 5000 downwards that follow would be 750 degrees, and stop at -85.
	move_mouse(Vector2(100, -200));
	CHECK_NEAR(view(), Vector2(-15, 30));
	move_mouse(Vector2(0, 5000));
	CHECK_NEAR(view(), Vector2(-15, -85));
	cut(looker);

	looker = until_cut("TWMouseLookAction",
			{ { "head_path", NodePath("../Head") }, { "smoothing", 0.05 }, { "invert_up_and_down", true } }, body);
	// The aim is now 15 degrees further, at -30, but smoothing lets the first step cover only 3 to
	// 5 of them. Inverted, 100 pixels down raise the head from -85 to -70.
	move_mouse(Vector2(100, 100));
	CHECK(view().x < -18 && view().x > -20);
	play(60);
	CHECK_NEAR(view(), Vector2(-30, -70));

	input("InputEventKey", { { "keycode", KEY_ESCAPE }, { "pressed", true } });
	move_mouse(Vector2(100, 0));
	// The mouse move after Escape and the stick held right have to turn the body by 30 degrees
	// together, from -30 to -60.
	input("InputEventJoypadMotion", { { "axis", JOY_AXIS_RIGHT_X }, { "axis_value", 1 } });
	play(11);
	// The stick comes to rest at 0.15 rather than 0. If it kept turning the body during the next
	// 60 frames, the yaw would run past -60.
	input("InputEventJoypadMotion", { { "axis", JOY_AXIS_RIGHT_X }, { "axis_value", 0.15 } });
	play(60);
	CHECK_NEAR(view(), Vector2(-60, -70));
	cut(looker);
}

TEST("An orbit starts from where the camera sits, and turns and zooms within its limits") {
	placed<Node3D>("Hero");
	Camera3D *camera = placed<Camera3D>("Camera", { { "position", Vector3(3, 1.5, 0) } });
	Node *orbit =
			until_cut("TWOrbitCameraAction", { { "around_path", NodePath("/root/Hero") }, { "highest", 30 } }, camera);
	play(2);
	// The side the camera sits on is kept, here +x, but its distance of 3 becomes the default 5,
	// measured from 1.5 above the hero.
	CHECK_NEAR(camera->get_position(), Vector3(5, 1.5, 0));
	// A pixel is a quarter of a degree here, so 360 make a quarter circle, from +x to +z.
	move_mouse(Vector2(360, 0));
	CHECK_NEAR(camera->get_position(), Vector3(0, 1.5, 5));
	// A notch of the wheel brings the camera 0.75 nearer. The last value comes twice, as 2 is the
	// nearest it may go.
	for (const real_t distance : { 4.25, 3.5, 2.75, 2.0, 2.0 }) {
		input("InputEventMouseButton", { { "button_index", MOUSE_BUTTON_WHEEL_UP }, { "pressed", true } });
		CHECK_NEAR(camera->get_position(), Vector3(0, 1.5, distance));
	}
	move_mouse(Vector2(0, 900));
	// The tilt stops at the 30 degrees set as highest: at distance 2 that is 2 × sin 30° = 1 above
	// the 1.5, and 2 × cos 30° = 1.732 away.
	CHECK_NEAR(camera->get_position(), Vector3(0, 2.5, 1.732));
	CHECK_NEAR(camera->get_rotation_degrees(), Vector3(-30, 0, 0));
	// Another camera takes over before the first has let go.
	Node *looker = until_cut("TWMouseLookAction", {}, camera);
	memdelete(orbit);
	cut(looker);

	until_cut("TWOrbitCameraAction",
			{ { "around_path", NodePath("/root/Hero") }, { "highest", 0 }, { "over_the_shoulder", 0.5 },
					{ "only_while_held", "ui_accept" } },
			camera);
	move_mouse(Vector2(360, 0));
	// The button is not held, so the move turns nothing. The 0.5 is the shift over the shoulder,
	// to the camera's own right, which is why it moves from x to z after the quarter turn below.
	CHECK_NEAR(camera->get_position(), Vector3(0.5, 1.5, 5));
	Input::get_singleton()->action_press("ui_accept");
	move_mouse(Vector2(360, 0));
	CHECK_NEAR(camera->get_position(), Vector3(-5, 1.5, 0.5));
}

TEST("A head bobs with the steps, dips on landing, and is put back however its bobs end") {
	solid_box("StaticBody3D", Vector3(0, -1, 0), Vector3(200, 1, 200));
	CharacterBody3D *body =
			Object::cast_to<CharacterBody3D>(solid_box("CharacterBody3D", Vector3(0, 3, 0), Vector3(1, 1, 1)));
	const Vector3 rest(0, 1.6, 0);
	Node3D *head = placed<Node3D>("Head", { { "position", rest } }, body);
	real_t speed = 0, lowest = 0;
	// Walks at the current speed with a fall of 0.5 added per frame, and leaves in lowest the
	// deepest dip of this walk alone, as a number below zero.
	const auto walk = [&](int frames) {
		for (lowest = 0; frames > 0; frames--) {
			body->set_velocity(Vector3(speed, body->get_velocity().y - 0.5, 0));
			body->move_and_slide();
			play();
			lowest = MIN(lowest, head->get_position().y - rest.y);
		}
	};
	Node *first = until_cut("TWHeadBobAction", { { "step_event", "step" }, { "landed_event", "thud" } }, head);
	Array heard;
	first->connect(
			"event_sent", callable([&](const Array &event) { return heard.append(String(event[0])), Variant(); }));
	// Speed is still 0, so the body only drops from its height of 3 and lands: one thud, a dip of
	// about 0.1, and no step.
	walk(100);
	CHECK(heard.count("thud") == 1 && heard.count("step") == 0);
	CHECK(lowest < -0.095 && lowest > -0.101);
	CHECK_NEAR(head->get_position(), Vector3(rest));
	speed = 5;
	// 192 frames are 3.2 seconds, which at speed 5 make 16 metres: ten steps of 1.6 each.
	walk(192);
	CHECK_EQ(heard.count("step"), int64_t(10));
	CHECK(lowest < -0.049 && lowest > -0.051);

	// Two bobs share one head, and the one that began first ends first, then last. Either way the
	// head must come back to rest, not to a height the other bob had given it.
	for (const bool in_order : { true, false }) {
		Node *second = until_cut("TWHeadBobAction", { { "height", 0.2 } }, head);
		walk(7);
		cut(in_order ? first : second);
		walk(7);
		cut(in_order ? second : first);
		walk(1);
		CHECK_NEAR(head->get_position(), Vector3(rest));
		// Its step event is the very word that ends its state, so the action is stopped from
		// within its own update. The 30 frames below cover 2.5 metres, more than one step.
		first = until_cut("TWHeadBobAction", { { "step_event", "cut" } }, head);
	}
	// Its own event ends the state, at the lowest point of a step.
	walk(30);
	CHECK_EQ(state_of(first), String("Cut"));
	CHECK_NEAR(head->get_position(), Vector3(rest));
}

TEST("Kicks add up and settle, also when the gun is gone with its design") {
	CharacterBody3D *body = placed<CharacterBody3D>("Body");
	Camera3D *camera = placed<Camera3D>("Camera", {}, body);
	const auto fire = [&](double comes_back, double sideways) {
		// The machine is deleted as soon as it has fired, so the kick has to live on without it.
		memdelete(doing("TWRecoilAction", { { "climb", 2 }, { "sideways", sideways }, { "comes_back", comes_back } },
				{}, body));
	};
	fire(0.85, 0);
	play(20);
	// Of the 2 degrees, 85% come back and 0.3 stay.
	CHECK_NEAR(camera->get_rotation_degrees(), Vector3(0.3, 0, 0));
	CHECK(!camera->has_meta("tarnwick_recoil") && body->get_rotation() == Vector3());

	// Shots come 3 frames apart, before the last kick has settled, so they pile up on the 0.3
	// degrees to more than 5.
	for (int shot = 0; shot < 3; shot++) {
		fire(1, 1);
		play(3);
	}
	CHECK(camera->get_rotation_degrees().x > 5);
	// Stands for a player looking up in the middle of the kicks. Only the kicks may be taken back,
	// which leaves 0.3 + 10, with nothing left of the sideways part.
	camera->set_rotation_degrees(camera->get_rotation_degrees() + Vector3(10, 0, 0));
	play(20);
	CHECK_NEAR(camera->get_rotation_degrees(), Vector3(10.3, 0, 0));
}

TEST("A weapon lags behind the view, on top of what else moves it") {
	Camera3D *camera = placed<Camera3D>("Camera");
	Node3D *gun = placed<Node3D>("Gun", {}, camera);
	Node *first = until_cut("TWWeaponSwayAction", {}, gun);
	camera->set_rotation_degrees(Vector3(0, 2, 0));
	play();
	// The sway is under a centimetre, so it is multiplied by 100 to make the fixed tolerance of
	// CHECK_NEAR strict enough.
	CHECK_NEAR(gun->get_position() * 100, Vector3(0.677, 0, 0));
	camera->rotate_object_local(Vector3(1, 0, 0), 1);
	// Something else moves the gun while it sways. The sway has to ride on top of the new place
	// and, even after a turn of a whole radian, stay within 0.05 of it.
	gun->set_position(gun->get_position() + Vector3(0, 0, -1));
	play();
	CHECK(gun->get_position().y < -0.04 && gun->get_position().distance_to(Vector3(0, 0, -1)) < 0.05);

	Node *second = until_cut("TWWeaponSwayAction", {}, gun);
	camera->rotate_y(0.1);
	play();
	cut(first);
	cut(second);
	CHECK_NEAR(gun->get_position(), Vector3(0, 0, -1));

	Node *third = until_cut("TWWeaponSwayAction", {}, gun);
	for (int shot = 0; shot < 5; shot++) {
		// A punch lasts 0.1 seconds, or 6 frames, and the next comes after 4, so punches overlap
		// each other as well as the sway. The 10 frames after the cut let the last one finish.
		doing("TWPunchAction",
				{ { "what", 0 }, { "amount", Vector3(0, 0, 0.1) }, { "duration", 0.1 }, { "wait_for_end", false } }, {},
				gun);
		camera->rotate_y(0.1);
		play(4);
	}
	cut(third);
	play(10);
	CHECK_NEAR(gun->get_position(), Vector3(0, 0, -1));
	CHECK(gun->get_meta_list().is_empty());
}
