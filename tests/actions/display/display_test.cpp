/*
 * Runs the actions for display settings, UI scale, screenshots and losing focus, and checks their
 * captions, their warnings and what they leave in the engine. The first test only compares text.
 * The others start real actions with doing() and then read the variables, the scene tree's pause
 * and the engine's frame limit. Those last two belong to the whole process, so the steps of a test
 * build on each other and their order matters.
 */
#include "support/kind_tables.hpp"

using namespace godot;
using namespace test;

TEST("Display actions read as what they do, and say what can't be done") {
	// Captions show the value that will be used, not the one typed: a 3D scale of 3 is held to 2
	// and reads as 200%. Settings left out show their defaults, such as 10 FPS, and an empty file
	// name becomes screenshot.png.
	expect_captions({
			{ "TWDisplaySettingsAction", { { "max_fps", 0 } }, "Let the game draw as fast as it can" },
			{ "TWDisplaySettingsAction", { { "change", 3 }, { "scaling_3d_scale", 3 } },
					"Draw the 3D world at 200% resolution" },
			{ "TWRunWhenUnfocusedAction", { { "when_unfocused", 2 } }, "Draw 10 FPS when the player switches away" },
			{ "TWSetUiScaleAction", { { "change", 2 } }, "Make the UI smaller by 10%" },
			{ "TWTakeScreenshotAction", { { "file_name", "" }, { "hide_ui", true } },
					"Save the screen as screenshot.png without the UI" },
	});
	// Out-of-range numbers are named together with the limit used instead, so 0.1 becomes 0.25. A
	// variable of the wrong type is left as it is.
	expect_warnings({
			{ "TWDisplaySettingsAction", { { "max_fps", -5 } }, "Display Settings on Machine: Max FPS is -5," },
			{ "TWDisplaySettingsAction", { { "change", 3 }, { "scaling_3d_scale", 0.1 } },
					"Display Settings on Machine: Scaling 3D Scale is 0.1, and Godot draws from 0.25 to 2, so it is 0.25 now." },
			{ "TWDisplaySettingsAction", { { "change", 5 } },
					"Display Settings on Machine: the game is running with no window at all" },
			{ "TWDisplaySettingsAction", { { "store_window_position_in", "at" } },
					"Display Settings on Machine: at holds a Color, and this is a Vector2, so at is left", "Node",
					{ { "at", Color() } } },
			{ "TWRunWhenUnfocusedAction", { { "when_unfocused", 2 }, { "unfocused_max_fps", 0 } },
					"Run When Unfocused on Machine: Unfocused Max FPS is 0," },
			{ "TWSetUiScaleAction", { { "content_scale_factor", 0.3 } },
					"Set UI Scale on Machine: Content Scale Factor is 0.3, and Godot scales from 0.5 to 8, so it is 0.5 now." },
			{ "TWSetUiScaleAction", { { "store_in", "size" } }, "Set UI Scale on Machine: size holds a Vector2,",
					"Node", { { "size", Vector2() } } },
			{ "TWTakeScreenshotAction", {}, "Take Screenshot on Machine: the game is running with no screen" },
	});
}

TEST("The speed and the scale are changed, and read back as the variables hold them") {
	Reports reports;
	doing("TWDisplaySettingsAction", { { "max_fps", 30 } });
	// Changes only the 3D scale, so the FPS it stores is the 30 set by the action before. The
	// variable fps starts as a String and gets "30" as text, while scale stays a float.
	Node *menu = doing("TWDisplaySettingsAction",
			{ { "change", 3 }, { "scaling_3d_scale", 0.5 }, { "store_max_fps_in", "fps" },
					{ "store_scaling_3d_scale_in", "scale" } },
			{ { "fps", "" }, { "scale", 1.0 } });
	CHECK_EQ(Array::make(value_in(menu, "fps"), value_in(menu, "scale")), Array::make("30", 0.5));
	const auto scaled = [](int change, double step) {
		return value_in(doing("TWSetUiScaleAction", { { "change", change }, { "step", step }, { "store_in", "now" } },
								{ { "now", 0.0 } }),
				"now");
	};
	CHECK_EQ(scaled(1, 0.25), Variant(1.25));
	// A step of 1 down from 1.25 would end below the lowest scale, so it stops at 0.5. The step of
	// 20 up stops at 8 in the same way.
	CHECK_EQ(scaled(2, 1), Variant(0.5));
	CHECK_EQ(scaled(1, 20), Variant(8.0));
	CHECK_EQ(scaled(3, 0), Variant(1.0));
	CHECK_EQ(reports.take(), String());
}

TEST("What is done while the player is away is undone when they are back") {
	Window *root = tree()->get_root();
	// The machine is freed at once, so whatever watches the focus has to live on without it.
	const auto choose = [](int what) { memdelete(doing("TWRunWhenUnfocusedAction", { { "when_unfocused", what } })); };
	Engine::get_singleton()->set_max_fps(60);
	// The later choice replaces the earlier: 1 pauses, and both share one watcher under the root.
	choose(2);
	choose(1);
	play();
	CHECK_EQ(root->find_children("*", "TWRunWhenUnfocusedWatcher", false, false).size(), 1);
	root->propagate_notification(Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
	CHECK(tree()->is_paused());
	root->propagate_notification(Node::NOTIFICATION_APPLICATION_FOCUS_IN);
	CHECK(!tree()->is_paused());

	// A pause that was there before the player left isn't the watcher's to end, so coming back
	// keeps it.
	tree()->set_pause(true);
	root->propagate_notification(Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
	root->propagate_notification(Node::NOTIFICATION_APPLICATION_FOCUS_IN);
	CHECK(tree()->is_paused());
	tree()->set_pause(false);

	// A menu that opens meanwhile takes the pause over.
	root->propagate_notification(Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
	Node *menu = doing("TWPauseGameAction", {});
	root->propagate_notification(Node::NOTIFICATION_APPLICATION_FOCUS_IN);
	CHECK(tree()->is_paused());
	// It ends with whoever could have ended it.
	memdelete(menu);
	CHECK(!tree()->is_paused());

	// Choosing again while the player is away takes effect at once: the pause ends and the limit
	// drops to 10. Coming back restores the 60 set at the start.
	root->propagate_notification(Node::NOTIFICATION_APPLICATION_FOCUS_OUT);
	root->get_node_or_null("TarnwickRunWhenUnfocused")->call("choose", 2, 10);
	CHECK(!tree()->is_paused());
	CHECK_EQ(Engine::get_singleton()->get_max_fps(), 10);
	root->propagate_notification(Node::NOTIFICATION_APPLICATION_FOCUS_IN);
	CHECK_EQ(Engine::get_singleton()->get_max_fps(), 60);
}
