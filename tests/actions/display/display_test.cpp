#include "support/kind_tables.hpp"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/input.hpp>

using namespace godot;
using namespace test;

TEST("Display actions read as what they do, and say what can't be done") {
	expect_captions({
			{ "TWDisplaySettingsAction", { { "max_fps", 0 } }, "Let the game draw as fast as it can" },
			{ "TWDisplaySettingsAction", { { "change", 3 }, { "scaling_3d_scale", 3 } },
					"Draw the 3D world at 200% resolution" },
			{ "TWRunWhenUnfocusedAction", { { "when_unfocused", 2 } }, "Draw 10 FPS when the player switches away" },
			{ "TWSetUiScaleAction", { { "change", 2 } }, "Make the UI smaller by 10%" },
			{ "TWTakeScreenshotAction", { { "file_name", "" }, { "hide_ui", true } },
					"Save the screen as screenshot.png without the UI" },
	});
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

TEST("The window and the scale are changed, and read back as the variables hold them") {
	Reports reports;
	DisplayServer::get_singleton()->set_up("X11");
	doing("TWDisplaySettingsAction", { { "max_fps", 30 } });
	doing("TWDisplaySettingsAction", { { "change", 2 } });
	doing("TWDisplaySettingsAction", { { "change", 3 }, { "scaling_3d_scale", 0.5 } });
	Node *menu = doing("TWDisplaySettingsAction",
			{ { "change", 4 }, { "window_position", Vector2(100.5, -3.5) }, { "store_max_fps_in", "fps" },
					{ "store_borderless_in", "bare" }, { "store_scaling_3d_scale_in", "scale" },
					{ "store_window_position_in", "at" } },
			{ { "fps", "" }, { "bare", 0 }, { "scale", 1.0 }, { "at", Vector2() } });
	CHECK_EQ(Array::make(value_in(menu, "fps"), value_in(menu, "bare"), value_in(menu, "scale"), value_in(menu, "at")),
			Array::make("30", 1, 0.5, Vector2(101, -4)));
	const auto scaled = [](int change, double step) {
		return value_in(doing("TWSetUiScaleAction", { { "change", change }, { "step", step }, { "store_in", "now" } },
								{ { "now", 0.0 } }),
				"now");
	};
	CHECK_EQ(scaled(1, 0.25), Variant(1.25));
	CHECK_EQ(scaled(2, 1), Variant(0.5));
	CHECK_EQ(scaled(1, 20), Variant(8.0));
	CHECK_EQ(scaled(3, 0), Variant(1.0));
	CHECK_EQ(reports.take(), String());

	DisplayServer::get_singleton()->window_set_mode(DisplayServer::WINDOW_MODE_FULLSCREEN);
	doing("TWDisplaySettingsAction", { { "change", 2 }, { "borderless", false } });
	CHECK(reports.take().contains("the game is fullscreen"));
	CHECK(tree()->get_root()->get_flag(Window::FLAG_BORDERLESS));
}

TEST("What is done while the player is away is undone when they are back") {
	Window *root = tree()->get_root();
	const auto choose = [](int what) { memdelete(doing("TWRunWhenUnfocusedAction", { { "when_unfocused", what } })); };
	Engine::get_singleton()->set_max_fps(60);
	choose(2);
	choose(1);
	play();
	CHECK_EQ(root->find_children("*", "TWRunWhenUnfocusedWatcher", false, false).size(), 1);
	root->receive_focus(false);
	CHECK(tree()->is_paused());
	root->receive_focus(true);
	CHECK(!tree()->is_paused());

	tree()->set_pause(true);
	root->receive_focus(false);
	root->receive_focus(true);
	CHECK(tree()->is_paused());
	tree()->set_pause(false);

	// A menu that opens meanwhile takes the pause over, and the mouse with it.
	Input::get_singleton()->set_mouse_mode(Input::MOUSE_MODE_CAPTURED);
	root->receive_focus(false);
	Node *menu = doing("TWPauseGameAction", {});
	root->receive_focus(true);
	CHECK(tree()->is_paused());
	CHECK_EQ(Input::get_singleton()->get_mouse_mode(), Input::MOUSE_MODE_VISIBLE);
	// It ends with whoever could have ended it.
	memdelete(menu);
	CHECK(!tree()->is_paused());
	CHECK_EQ(Input::get_singleton()->get_mouse_mode(), Input::MOUSE_MODE_CAPTURED);

	root->receive_focus(false);
	root->get_node_or_null("TarnwickRunWhenUnfocused")->call("choose", 2, 10);
	CHECK(!tree()->is_paused());
	CHECK_EQ(Engine::get_singleton()->get_max_fps(), 10);
	root->receive_focus(true);
	CHECK_EQ(Engine::get_singleton()->get_max_fps(), 60);
}

TEST("A screenshot hides the interface for its frame and puts it back with the focus, also without its machine") {
	DisplayServer::get_singleton()->set_up("X11");
	Node *hud = in_tree(node("CanvasLayer", "Hud"));
	Control *button = Object::cast_to<Control>(in_tree(node("Button", "Play"), hud));
	Node *loose = in_tree(node("Label", "Loose"));
	Node *closed = in_tree(node("Label", "Closed", { { "visible", false } }));
	Node *sky = in_tree(node("Label", "Sky"), in_tree(node("CanvasLayer", "Behind", { { "layer", -1 } })));
	Node *fade = in_tree(node("CanvasLayer", "TarnwickScreenFade"));
	const auto shown = [&] {
		return Array::make(hud->get("visible"), loose->get("visible"), closed->get("visible"), sky->get("visible"),
				fade->get("visible"));
	};
	button->grab_focus();
	memdelete(doing("TWTakeScreenshotAction",
			{ { "hide_ui", true }, { "file_name", " ../slot {slot} " }, { "add_date_and_time", false } },
			{ { "slot", 2 } }));
	CHECK_EQ(shown(), Array::make(false, false, false, true, true));
	CHECK(!button->has_focus());
	play();
	CHECK_EQ(shown(), Array::make(true, true, false, true, true));
	CHECK(button->has_focus());
	CHECK(FileAccess::file_exists("user://screenshots/.._slot 2.png"));
}

TEST("Machines that share a screenshot each get their own name for it, or the event that it failed") {
	DisplayServer::get_singleton()->set_up("X11");
	Reports reports;
	const Ref<Resource> take = resource("TWTakeScreenshotAction",
			{ { "add_date_and_time_variable", "dated" }, { "store_path_in", "path" }, { "failed_event", "failed" } });
	const Ref<Resource> shared = design(Array::make(state("Taking", { { "FINISHED", "Taken" }, { "failed", "Failed" } },
															{ { "actions", Array::make(take) } }),
												state("Taken"), state("Failed")),
			{ { "variables", Array::make(variable("dated", true), variable("path", "")) } });
	const auto taking = [&](bool dated) {
		Ref<Resource>(Array(shared->get("variables"))[0])->set("default_value", dated);
		return in_tree(machine(shared));
	};
	Node *dated = taking(true);
	Node *dated_too = taking(true);
	Node *plain = taking(false);
	CHECK_EQ(state_of(plain), String("Taking"));
	play(2);
	CHECK_EQ(state_of(plain), String("Taken"));
	CHECK_EQ(value_in(plain, "path"), Variant("user://screenshots/screenshot.png"));
	CHECK(String(value_in(dated, "path")).match("user://screenshots/screenshot *-*-* *-*-*.png"));
	CHECK(value_in(dated_too, "path") != value_in(dated, "path"));

	DirAccess::remove_absolute("user://screenshots/screenshot.png");
	DirAccess::make_dir_recursive_absolute("user://screenshots/screenshot.png");
	Node *blocked = taking(false);
	play(2);
	CHECK_EQ(state_of(blocked), String("Failed"));
	CHECK_EQ(value_in(blocked, "path"), Variant(""));
	CHECK(reports.take().contains("the picture could not be saved into user://screenshots."));
}
