/*
 * Holds the wording of the camera actions in two tables, one of captions and one of warnings,
 * which expect_captions and expect_warnings work through row by row. Most captions come from
 * default settings, so changing a default in an action can fail a row here as well as changing its
 * words. Behaviour is not measured, only what a person reads.
 */
#include "stage.hpp"

using namespace godot;
using namespace test;

TEST("Camera actions read as what they do") {
	// Rows with more than the defaults show which setting wins or what is left out. A follow
	// variable goes before a follow path, so boss is named and not Hero. A height to show replaces
	// both the zoom and its duration. A fade of 0 seconds drops the time, and fading in names no
	// colour. Black is called by its name, while red is written as #ff0000. An empty variable name
	// turns into a request to pick one. The degree sign needs String::utf8, since a plain char
	// literal would be read as Latin-1.
	expect_captions({
		{ "TWCameraFollowAction", {}, "Follow nothing yet" },
		{ "TWCameraFollowAction", { { "follow_path", NodePath("../../Hero") }, { "follow_variable", "boss" } }, "Follow boss" },
		{ "TWCameraShakeAction", { { "camera_path", NodePath("../Eye") } }, "Shake Eye by 0.3 for 0.4 s" },
		{ "TWGetCurrentCameraAction", { { "store_in", "" } }, "Get the camera in use (pick a variable)" },
		{ "TWSwitchCameraAction", {}, "Look through Self" },
		{ "TWCameraZoomAction", {}, "Zoom to 50 over 0.5 s" },
		{ "TWCameraZoomAction", { { "show_height", 180 } }, "Zoom to show 180 pixels tall, in whole steps" },
		{ "TWCameraLimitsAction", {}, "Camera stays inside the whole level" },
		{ "TWCameraLimitsAction", { { "keep", 1 } }, "Camera goes anywhere" },
		{ "TWScreenToWorldAction", {}, "place = the world under (0, 0) on the screen" },
		{ "TWWorldToScreenAction", { { "where", 1 } }, "point = where (0, 0, 0) is on the screen" },
		{ "TWFadeScreenAction", {}, "Fade the screen out to black over 1 s" },
		{ "TWFadeScreenAction", { { "fade_colour", Color(1, 0, 0) }, { "fade_seconds", 0.5 } }, "Fade the screen out to #ff0000 over 0.5 s" },
		{ "TWFadeScreenAction", { { "fade", 1 }, { "fade_seconds", 0 } }, "Fade the screen in" },
		{ "TWSetBackgroundColorAction", { { "color", Color(1, 0, 0) }, { "over_seconds", 2 } }, "Background colour to #ff0000 over 2 s" },
		{ "TWMouseLookAction", { { "smoothing", 0.05 } }, "Look around with the mouse, smoothed" },
		{ "TWOrbitCameraAction", {}, "Circle Self" },
		{ "TWHeadBobAction", {}, "Bob Self as it walks, dipping on landing" },
		{ "TWRecoilAction", {}, String::utf8("Kick Self up 0.8°, up to 0.3° aside") },
		{ "TWWeaponSwayAction", {}, "Sway Self as the view turns" },
	});
}

TEST("Camera actions say when there is no camera, or a node of the wrong sort") {
	// Paths start at the machine: ".." is its owner, and the other leads nowhere. Rows that use
	// "." point at the machine itself, which is there but is no camera.
	const NodePath self(".."), nowhere("../Gone");
	// After the piece of warning to look for come the class of the machine's owner and the
	// variables its design has. The owner decides how far an action gets before it complains.
	// Recoil says that a Node2D is not a 3D node, but a CharacterBody3D passes that check and is
	// turned down for being a body. Likewise Camera Limits needs a Camera2D as owner before it can
	// complain about the level. The variables serve the rows where a result does not fit, such as
	// a camera to be stored in an int, or a Vector2 in a Color.
	expect_warnings({
		{ "TWCameraFollowAction", {}, "Camera Follow on Machine has nothing named" },
		{ "TWCameraFollowAction", { { "follow_path", self }, { "camera_path", nowhere } }, "Camera Follow on Machine: there is no Gone to move" },
		{ "TWCameraFollowAction", { { "follow_path", self } }, "Camera Follow on Machine: Owner is not a Camera2D", "Control" },
		{ "TWCameraShakeAction", {}, "Camera Shake on Machine: there is no camera" },
		{ "TWCameraShakeAction", { { "camera_path", NodePath(".") }, { "wait_for_end", false } }, "Camera Shake on Machine: Machine is not a Camera2D", "Camera3D" },
		{ "TWGetCurrentCameraAction", { { "store_in", "" } }, "Get Current Camera on Machine has no variable" },
		{ "TWGetCurrentCameraAction", {}, "Get Current Camera on Machine: no camera is showing the game, so camera was" },
		{ "TWGetCurrentCameraAction", {}, "Get Current Camera on Machine: camera holds an int", "Camera2D", { { "camera", 3 } } },
		{ "TWSwitchCameraAction", { { "camera_path", nowhere } }, "Switch Camera on Machine: nothing is not a camera" },
		{ "TWCameraZoomAction", {}, "Camera Zoom on Machine: there is no camera" },
		{ "TWCameraZoomAction", { { "camera_path", NodePath(".") }, { "duration", 0 } }, "Camera Zoom on Machine: Machine is not a Camera2D", "Camera3D" },
		{ "TWCameraLimitsAction", { { "keep", 1 } }, "Camera Limits on Machine: no Camera2D is showing", "Camera3D" },
		{ "TWCameraLimitsAction", {}, "Camera Limits on Machine: the level has nothing solid", "Camera2D" },
		{ "TWCameraLimitsAction", { { "area_path", nowhere } }, "Camera Limits on Machine: ../Gone is not there", "Camera2D" },
		{ "TWScreenToWorldAction", { { "store_in", "" } }, "Screen To World on Machine has no variable", "Node", {}, false },
		{ "TWScreenToWorldAction", { { "ground_height", -1 } }, "Screen To World on Machine: the line from the camera through (0, 0) never meets the flat ground at height -1", "Camera3D", {}, false },
		{ "TWScreenToWorldAction", {}, "Screen To World on Machine: place holds a Color, and this gives a Vector2, so it was not changed. Store it in a variable that holds a Vector2.", "Node", { { "place", Color() } }, false },
		{ "TWWorldToScreenAction", { { "node_path", nowhere } }, "World To Screen on Machine: there is no node", "Node", {}, false },
		{ "TWWorldToScreenAction", {}, "World To Screen on Machine: Owner is a Timer, which", "Timer", {}, false },
		{ "TWWorldToScreenAction", { { "run_mode", 0 } }, "World To Screen on Machine: there is no Camera3D", "Node3D" },
		{ "TWFadeScreenAction", { { "fade_seconds", -2 } }, "Fade Screen on Machine has Fade Seconds set to -2." },
		{ "TWMouseLookAction", {}, "Mouse Look on Machine: Self is not a 3D node", "Node2D" },
		{ "TWMouseLookAction", { { "head_path", nowhere } }, "Mouse Look on Machine: Gone under Head", "Node3D" },
		{ "TWOrbitCameraAction", {}, "Orbit Camera on Machine: Camera is empty, so it means Owner itself", "Node3D" },
		{ "TWOrbitCameraAction", {}, "Orbit Camera on Machine: Self is not a 3D node", "Camera2D" },
		{ "TWOrbitCameraAction", { { "around_path", nowhere } }, "Orbit Camera on Machine: Gone under Around", "Camera3D" },
		{ "TWHeadBobAction", {}, "Head Bob on Machine: Self is not a 3D node", "Node2D" },
		{ "TWHeadBobAction", {}, "Head Bob on Machine: Owner is not under a CharacterBody3D", "CharacterBody3D" },
		{ "TWRecoilAction", {}, "Recoil on Machine: Self is not a 3D node", "Node2D" },
		{ "TWRecoilAction", {}, "Recoil on Machine: Owner is a body", "CharacterBody3D" },
		{ "TWWeaponSwayAction", {}, "Weapon Sway on Machine: Self is not a 3D node", "Node2D" },
		{ "TWWeaponSwayAction", {}, "Weapon Sway on Machine: Owner is not under a 3D node", "Node3D" },
	});
}
