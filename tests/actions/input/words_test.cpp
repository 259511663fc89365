/*
 * Checks the text that input actions give: the caption that describes an action, and the warnings
 * told when settings or surroundings stop it from working. The cases are tables of rows, each
 * naming an action class, the properties to set on it and the expected text, and helpers in the
 * test namespace run through them. A warning row can go on to name the class of the node that owns
 * the machine and the variables the machine starts with. The last test runs its table a second
 * time and wants silence.
 */
#include "playing.hpp"

using namespace godot;

TEST("Input actions say what they wait for") {
	// Empty settings show the caption of an action with its defaults. A sensitivity of 1.000001 is
	// close enough to 1 to leave the multiplier out, while 0.5 adds "times 0.5". The two swipe
	// events of the touch gesture read as a single swipe.
	test::expect_captions({
			{ "TWGetActionStrengthAction", {}, "strength = Pad: Right Trigger, 0 to 1" },
			{ "TWInputComboAction", {}, "Pick the keys or buttons of the combo" },
			{ "TWInputComboAction", { { "inputs", Array::make("Key: S", "Pad: Start", "jump") } },
					"S then Start then jump sends (pick one)" },
			{ "TWJoypadConnectedAction", {}, "gamepads = the number of gamepads connected" },
			{ "TWJoypadConnectedAction", { { "connected_event", "in" }, { "disconnected_event", "out" } },
					"A gamepad connected sends in, disconnected sends out" },
			{ "TWLastDeviceAction", { { "changed_event", "swap" } },
					"device = the device used last, and a change sends swap" },
			{ "TWRebindInputAction", { { "input_action", "jump" }, { "which_inputs", 2 } },
					"Wait for a new gamepad button for jump" },
			{ "TWRebindInputAction", { { "change", 2 } }, "Put every control back" },
			{ "TWVibrateAction", {}, "Buzz the pad used last for 0.3 s" },
			{ "TWVibrateAction", { { "change", 1 }, { "pad", 2 } }, "Stop pad 2 buzzing" },
			{ "TWClickToMoveAction", { { "targets", 0 }, { "uses", 2 } },
					"way = the way to where Mouse: Left Button is clicked, clicking something to use walks up and uses it (USED)" },
			{ "TWMouseMotionAction", { { "sensitivity", 1.000001 } }, "motion = how far the mouse moved" },
			{ "TWMouseMotionAction", { { "sensitivity", 0.5 } }, "motion = how far the mouse moved times 0.5" },
			{ "TWWarpMouseAction", { { "where", 1 }, { "position", Vector2(10, 20) } },
					"Move the mouse pointer to (10, 20)" },
			{ "TWScreenOrientationAction", { { "mode", 1 }, { "orientation", 6 } },
					"Turn the screen to whichever way it is held" },
			{ "TWScreenOrientationAction", { { "store_in", "" }, { "changed_event", "turned" } },
					"turning sends turned" },
			{ "TWDeviceMotionAction", { { "store_gyroscope_in", "spin" } },
					"gravity = the gravity, spin = the gyroscope" },
			{ "TWTouchGestureAction", { { "tap_event", "a" }, { "swipe_up_event", "b" }, { "swipe_left_event", "c" } },
					"Watch for tap, swipe" },
			{ "TWPinchAction", { { "zoom_the_camera", false }, { "store_zoom_in", "zoom" } }, "zoom = the pinch" },
			{ "TWVirtualJoystickAction", { { "area", 2 } }, "move = the touch stick (whole screen)" },
	});
}

TEST("Input actions say what is wrong, once") {
	// The texts quote the offending value, such as fly or the path No, and several stop in the
	// middle of a sentence. Where Owner is blamed, the fourth entry chooses its class: the same
	// pointer action complains of a missing camera on a Node3D, and of being behind the camera on
	// a Camera3D.
	test::expect_warnings({
			{ "TWRebindInputAction", { { "change", 1 } },
					"Rebind Input on Machine has no control picked, so there is nothing to show." },
			{ "TWRebindInputAction", { { "input_action", "fly" } },
					"Rebind Input on Machine: fly is not a key, a button or an input action in Project Settings, so there is nothing to change." },
			{ "TWVibrateAction", {}, "Vibrate on Machine: no gamepad is plugged in" },
			{ "TWClickToMoveAction", {},
					"Click To Move on Machine needs a 2D or 3D character to walk, and Owner is neither.", "Control", {},
					false },
			{ "TWMousePickAction", { { "camera_path", NodePath("..") } },
					"Mouse Pick on Machine: Camera names .., which is a Node2D, so", "Node2D", {}, false },
			{ "TWMouseMotionAction", {}, "Mouse Motion on Machine: motion holds a float, and this gives a Vector2, so",
					"Node", { { "motion", 1.0 } }, false },
			{ "TWWarpMouseAction", { { "node_path", NodePath("No") } },
					"Warp Mouse on Machine: there is no node here" },
			{ "TWWarpMouseAction", { { "where", 7 } }, "Warp Mouse on Machine: Owner is a Node, which has no place" },
			{ "TWWarpMouseAction", {}, "Warp Mouse on Machine: there is no Camera3D showing the game, so Owner",
					"Node3D" },
			{ "TWWarpMouseAction", {}, "Warp Mouse on Machine: Owner is behind the camera", "Camera3D" },
			{ "TWScreenOrientationAction", {},
					"Screen Orientation on Machine: orientation holds an int, and this gives the word landscape,",
					"Node", { { "orientation", 3 } } },
			{ "TWDragAction", { { "node_path", NodePath("No") } }, "Drag on Machine: there is no node at No to drag." },
			{ "TWDragAction", {}, "Drag on Machine: Owner is a Node, which has no place" },
			{ "TWDragAction", { { "input_action", "" } }, "Drag on Machine has no button picked", "Sprite2D" },
			{ "TWDragAction", {}, "Drag on Machine: Owner has no collision shape, picture or box", "Node2D" },
			{ "TWTouchCountAction", { { "store_in", "" }, { "run_mode", 0 } },
					"Touch Count on Machine has no variable" },
			{ "TWTouchCountAction", {}, "Touch Count on Machine: fingers holds a String, and", "Node",
					{ { "fingers", "abc" } }, false },
			{ "TWPinchAction", {}, "Pinch on Machine: Owner is a Sprite2D, not a camera, so", "Sprite2D" },
			{ "TWPinchAction", { { "camera_path", NodePath("No") } }, "Pinch on Machine: there is no node at No, so" },
	});
}

TEST("What a computer can't do is told once in the whole game") {
	// Kept in one list because the same rows must run twice, first to be told and then to stay
	// quiet.
	const std::initializer_list<test::Misuse> rows = {
		{ "TWWarpMouseAction", { { "where", 2 } }, "Warp Mouse on Machine: the pointer cannot be moved here" },
		{ "TWScreenOrientationAction", { { "mode", 1 } }, "Screen Orientation on Machine: this computer's screen" },
		{ "TWDeviceMotionAction", { { "run_mode", 0 } }, "Device Motion on Machine: this computer has no motion" },
	};
	test::expect_warnings(rows);
	// Listening starts only after the first round, whose warnings are expected and must not count
	// against the second.
	test::Reports reports;
	for (const test::Misuse &row : rows) {
		// Each actor here is new and has not warned yet, so silence means the telling is
		// remembered outside the actor. It must still finish, or a machine would wait for
		// something the computer can't do.
		CHECK(test::Actor(row.kind, row.settings).is_finished());
	}
	CHECK_EQ(reports.take(), "");
}
