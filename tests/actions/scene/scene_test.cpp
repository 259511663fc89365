/*
 * Covers the actions that deal with scenes, pausing, language, mouse, screen and the operating
 * system. Captions and warnings are compared through tables, and the other tests run actions in
 * machines and look at the state, the tree or the stored variables afterwards. Several tests
 * change things for the whole process, such as the paused tree, the project's translation list or
 * PATH. What lies outside the engine is replaced: the program that opens links is a small script
 * that writes down its argument.
 */
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_saver.hpp>
#include <godot_cpp/classes/resource_uid.hpp>
#include <godot_cpp/classes/translation.hpp>
#include <godot_cpp/classes/translation_server.hpp>

#include <filesystem>
#include <thread>

using namespace godot;
using namespace test;

TEST("Scene actions read as what they do") {
	const Ref<Resource> level = resource("PackedScene", { { "resource_path", "res://levels/two.tscn" } });
	const Ref<Resource> sights = resource("PlaceholderTexture2D", { { "resource_path", "res://crosshair.png" } });
	// As the editor stores what is picked from its list.
	ResourceUID *uids = ResourceUID::get_singleton();
	// The id has to be known before the captions are made, or they could not turn it into the name
	// "three".
	uids->add_id(uids->text_to_id("uid://bpicked"), "res://levels/three.tscn");
	// Some rows settle which setting wins: path_variable goes before scene, and starting the scene
	// again ignores arrive_at. Others show defaults, such as 20 copies, cells 2 apart and 6 fight
	// rooms. The window size drops its fractions, so 640.9 becomes 640.
	expect_captions({
			{ "TWChangeSceneAction", { { "scene_path", "uid://bpicked" } }, "Go to three" },
			{ "TWProceduralPlacementAction", { { "scene_path", "uid://bpicked" } }, "Scatter 20 three over Self" },
			{ "TWInstantiateAction", { { "scene_path", "uid://bpicked" } }, "Spawn three" },
			{ "TWChangeSceneAction", { { "scene", level }, { "fade_seconds", 1.5 }, { "arrive_at_variable", "door" } },
					"Go to two.tscn, arriving at [door], fading over 1.5 s" },
			{ "TWChangeSceneAction", { { "scene_path", "res://menu.tscn" } }, "Go to menu" },
			{ "TWChangeSceneAction", { { "scene", level }, { "path_variable", "next" } }, "Go to [next]" },
			{ "TWChangeSceneAction", { { "go_to", 1 }, { "arrive_at", "Gate" } }, "Start this scene again" },
			{ "TWGetSceneAction", { { "what", 1 } }, "scene = this scene's file" },
			{ "TWPauseGameAction", { { "what", 2 }, { "keep_running_path", NodePath("../Menu") } },
					"Toggle the game, keeping Menu running" },
			{ "TWPauseGameAction", { { "what", 5 } }, "" },
			{ "TWSaveGameAction", {}, "Save every variable to save" },
			{ "TWSaveGameAction", { { "what", 1 }, { "variables", Array::make("coins", "lives") } },
					"Load coins, lives from save" },
			{ "TWSystemAction", { { "ask", 6 }, { "store_in", "docs" } }, "docs = where Documents is" },
			{ "TWSystemAction", { { "ask", 6 }, { "folder", 5 } }, "" },
			{ "TWScreenSettingsAction", { { "change", 4 }, { "window_size", Vector2(640.9, 360.2) } },
					String::utf8("Window size 640 × 360") },
			{ "TWSetLanguageAction", {}, "Language: English" },
			{ "TWSetMouseModeAction", { { "mode", 2 }, { "cursor", 1 }, { "picture", sights } },
					"Mouse captured, pointer crosshair" },
			{ "TWGetScreenSizeAction", { { "store_window_size_in", "win" } },
					"screen = the screen size, win = the window size" },
			{ "TWBuildDungeonAction",
					{ { "boss_room", level }, { "shop_room", level }, { "floor_seed", 42 },
							{ "player_path", NodePath("../Hero") } },
					"Build a floor of 6 fight rooms with a boss, a shop from seed 42, Hero starting in it" },
			{ "TWProceduralPlacementAction", { { "scene_path", "res://tree.tscn" }, { "by", 1 } },
					"Scatter 20 tree over Self in clumps" },
			{ "TWProceduralPlacementAction",
					{ { "scene_path", "res://tree.tscn" }, { "layout", 1 }, { "chance", 0.5 } },
					"Fill Self with tree, 2 apart, 50% chance each" },
	});
}

TEST("Scene actions that are set wrongly say so, and finish") {
	const Ref<Resource> room = resource("PackedScene");
	// A file that exists and loads but holds no scene, so the warnings about it can't come from a
	// missing path.
	ResourceSaver::get_singleton()->save(resource("Resource"), "user://thing.tres");
	// The class after a warning is that of the node called Owner, and the pairs after it are the
	// machine's variables. The Node3D row needs such an owner to be told that it is not 2D, and
	// the rows with an int need a variable of the wrong type.
	expect_warnings({
			{ "TWChangeSceneAction", { { "go_to", 1 } },
					"Change Scene: the scene running now was not opened from a file" },
			{ "TWChangeSceneAction", {},
					"Change Scene on Machine: no scene is picked to go to, so it stays where it is. Pick" },
			{ "TWChangeSceneAction", { { "path_variable", "next" }, { "scene", room } },
					"Change Scene on Machine: no scene is picked to go to, so it stays where it is. It reads the scene from next,",
					"Node", { { "next", "" } } },
			{ "TWChangeSceneAction", { { "path_variable", "unknown" }, { "scene_path", "user://thing.tres" } },
					"Change Scene on Machine: there is no scene at \"user://thing.tres\"." },
			{ "TWGetSceneAction", { { "store_in", "" } }, "Get Scene on Machine has no variable" },
			{ "TWGetSceneAction", { { "what", 1 } },
					"Get Scene on Machine: the scene Owner was made while the game ran" },
			{ "TWGetSceneAction", {}, "Get Scene on Machine: scene holds an int, and the scene's name is a String",
					"Node", { { "scene", 1 } } },
			{ "TWGetScreenSizeAction", { { "store_in", "" } }, "Get Screen Size on Machine: Store In and" },
			{ "TWGetScreenSizeAction", { { "run_mode", 1 } },
					"Get Screen Size on Machine: screen holds an int, and a size is a Vector2, so screen is left",
					"Node", { { "screen", 1 } }, false },
			{ "TWSystemAction", { { "ask", 0 }, { "text", "  " } },
					"System on Machine: there is no web page to open." },
			{ "TWSystemAction", { { "ask", 5 } }, "System: there is nothing to open at an empty path." },
			{ "TWSystemAction", { { "ask", 5 }, { "text", "/no/{target}" } },
					"System: there is nothing to open at /no/Owner." },
			{ "TWSetLanguageAction", { { "language", "" } }, "Set Language on Machine has no language picked" },
			{ "TWSetLanguageAction", { { "change", 1 } }, "Set Language on Machine: the project has no translations" },
			{ "TWSetMouseModeAction", { { "cursor", 1 } }, "Set Mouse Mode on Machine: Cursor is Custom" },
			{ "TWBuildDungeonAction", {}, "Build Dungeon on Machine has no Start Room" },
			{ "TWBuildDungeonAction", { { "start_room", room }, { "fight_rooms", Array::make(room, Variant()) } },
					"Build Dungeon on Machine: one of the Fight Rooms is empty" },
			{ "TWBuildDungeonAction", { { "start_room", room }, { "fight_rooms", Array::make(room) } },
					"Build Dungeon on Machine: the game has no current scene" },
			// None of these rooms can be made, which is no reason for a word.
			{ "TWBuildDungeonAction",
					{ { "start_room", room }, { "fight_rooms", Array::make(room) }, { "parent_path", NodePath("..") },
							{ "player_path", NodePath("..") } },
					"Build Dungeon on Machine: Owner is not a 2D node", "Node3D" },
			{ "TWProceduralPlacementAction", { { "scene_path", "user://thing.tres" } },
					"Procedural Placement on Machine: user://thing.tres could not be loaded" },
			{ "TWPauseGameAction", { { "keep_running_path", NodePath("Nobody") } },
					"Pause Game on Machine: Keep Running points at nothing" },
	});
}

TEST("Without the add-on's scripts the actions that need them fail quietly") {
	begin_without({ "res://addons/tarnwick/runtime/tarnwick_scene_changer.gd",
			"res://addons/tarnwick/runtime/tarnwick_scene_save.gd",
			"res://addons/tarnwick/runtime/tarnwick_dungeon.gd" });
	Reports reports;
	const Ref<Resource> scene = resource("PackedScene");
	// Runs one action in a state with two ways out and returns the state that the machine ends in,
	// which tells whether the action sent its failure event or simply finished.
	const auto ends_in = [](const char *action, const Properties &settings) {
		const Ref<Resource> trying = state("Trying", { { "LoadFailed", "Failed" }, { "FINISHED", "Finished" } },
				{ { "actions", Array::make(resource(action, settings)) } });
		Node *running = in_tree(machine(design(Array::make(trying, state("Failed"), state("Finished")))));
		play(2);
		return state_of(running);
	};
	// Changing the scene sends LoadFailed without being told to, while the save action is given
	// the name of its event. The dungeon action is given none and must simply finish.
	CHECK_EQ(ends_in("TWChangeSceneAction", { { "scene", scene } }), String("Failed"));
	CHECK_EQ(ends_in("TWSaveGameAction", { { "what", 4 }, { "failed_event", "LoadFailed" } }), String("Failed"));
	CHECK_EQ(ends_in("TWBuildDungeonAction",
					 { { "start_room", scene }, { "fight_rooms", Array::make(scene) },
							 { "parent_path", NodePath("..") } }),
			String("Finished"));
	CHECK_EQ(reports.take(), String());
}

TEST("Resuming puts back what the first pause changed, of what is still there") {
	Node *menu = in_tree(node("Node", "Menu", { { "process_mode", Node::PROCESS_MODE_DISABLED } }));
	// The menu starts out disabled, so the pause has to change its process mode to keep it
	// running. That old mode is what resuming must bring back.
	Node *gone = doing("TWPauseGameAction", { { "keep_running_path", NodePath("../Menu") } });
	CHECK(tree()->is_paused() && menu->can_process());
	// Pauses a game that is already paused and keeps the same menu running. If it noted the menu's
	// mode again, it would take the changed one for the original.
	Node *second = doing("TWPauseGameAction", { { "keep_running_path", NodePath("..") } }, {}, menu);
	// The machine that paused first is gone by the time of resuming, so the old modes can't be
	// kept in it, and it has to be passed over itself.
	memdelete(gone);

	// 2 toggles, which resumes here because the tree is paused.
	doing("TWPauseGameAction", { { "what", 2 } }, {}, menu);
	CHECK(!tree()->is_paused());
	CHECK(menu->get_process_mode() == Node::PROCESS_MODE_DISABLED &&
			second->get_process_mode() == Node::PROCESS_MODE_INHERIT);
}

TEST("What a template has paused the machine that runs it can resume") {
	// 0 pauses and 1 resumes.
	const auto pausing = [](int what) { return Array::make(resource("TWPauseGameAction", { { "what", what } })); };
	const Ref<Resource> bag =
			design(Array::make(state("Opens", { { "FINISHED", "Shut" } }, { { "actions", pausing(0) } }),
					state("Shut", {}, { { "is_end_state", true } })));
	const Array run = Array::make(resource("TWRunTemplateAction", { { "template", bag } }));
	// The pause comes from the template, but the hero's machine has to keep running in the paused
	// tree, or it would never reach Plays and the game would stay paused.
	Node *hero = in_tree(machine(design(Array::make(state("Looks", { { "FINISHED", "Plays" } }, { { "actions", run } }),
			state("Plays", {}, { { "actions", pausing(1) } })))));
	CHECK(tree()->is_paused());
	play(3);
	CHECK_EQ(state_of(hero), String("Plays"));
	// Keeping the hero running must leave no trace in his process mode.
	CHECK(!tree()->is_paused() && hero->get_process_mode() == Node::PROCESS_MODE_INHERIT);
}

TEST("The next language is the one after the closest in the project's list") {
	// A path without a file, and below it German twice: neither may count as a language of its own
	// when stepping to the next.
	PackedStringArray paths = { "user://none.tres" };
	for (const char *locale : { "en", "de", "de" }) {
		paths.push_back(vformat("user://%s.tres", locale));
		ResourceSaver::get_singleton()->save(
				resource("Translation", { { "locale", locale } }), paths[paths.size() - 1]);
	}
	ProjectSettings::get_singleton()->set_setting("internationalization/locale/translations", paths);
	// Added while the game runs and not in the project's setting, yet it counts as the last of the
	// list.
	TranslationServer::get_singleton()->add_translation(resource("Translation", { { "locale", "fr" } }));
	// The list works out as en, de, fr. de-AT is not in it, so the closest, de, is the starting
	// point and fr follows; the second de must not be the answer. After fr it starts over at en,
	// and ja, which has nothing close, also leads to en.
	for (const auto &[from, to] : { std::pair("en", "de German"), std::pair("de-AT", "fr French"),
				 std::pair("fr", "en English"), std::pair("ja", "en English") }) {
		doing("TWSetLanguageAction", { { "language", from } });
		Node *next = doing("TWSetLanguageAction",
				{ { "change", 1 }, { "store_language_in", "code" }, { "store_name_in", "name" } });
		CHECK_EQ(vformat("%s %s", value_in(next, "code"), value_in(next, "name")), String(to));
	}
}

TEST("System tells the date, finds folders and opens what it is given") {
	// Joins the three stored answers with spaces. Questions that fill just one of them leave
	// blanks behind, which strip_edges removes. The variable code is there for the {code} in a
	// link below.
	const auto ask = [](int what, const char *text = "", int folder = 0) {
		Node *asked = doing("TWSystemAction",
				{ { "ask", what }, { "text", text }, { "folder", folder }, { "store_in", "a" },
						{ "store_time_in", "b" }, { "store_extra_in", "c" } },
				{ { "a", "" }, { "b", "" }, { "c", "" }, { "code", 42 } });
		return vformat("%s %s %s", value_in(asked, "a"), value_in(asked, "b"), value_in(asked, "c")).strip_edges();
	};
	// Date, time and weekday; the pattern works because each English weekday ends in "day".
	CHECK(ask(3).match("*-*-* *:* *day"));
	const String home = OS::get_singleton()->get_user_data_dir();
	CHECK_EQ(ask(6, "", 4), home);
	CHECK_EQ(ask(6) + "/", ProjectSettings::get_singleton()->globalize_path("res://"));

	// The desktop's opener is one that only notes what it was given.
	DirAccess::make_dir_recursive_absolute(home);
	// $0 is the script's own path, so the note lands beside it as xdg-open.txt. printf without a
	// line break keeps the text exactly as it was given.
	FileAccess::open("user://xdg-open", FileAccess::WRITE)->store_string("#!/bin/sh\nprintf %s \"$1\" > \"$0.txt\"\n");
	// A newly written file is not executable, and the system would refuse to start it.
	std::filesystem::permissions(home.path_join("xdg-open").utf8().get_data(), std::filesystem::perms::owner_all);
	// PATH now holds just this folder, so the desktop's real opener can't be found. The script
	// still runs, since its shell is named by a full path and printf is built into that.
	setenv("PATH", home.utf8().get_data(), 1);
	const auto opened = [&](int what, const char *text) {
		// Without this the note from the call before would be read as the answer to this one.
		DirAccess::remove_absolute("user://xdg-open.txt");
		ask(what, text);
		// The opener runs as a process of its own, so its note may come later. 3000 rounds of 10
		// ms give it 30 seconds, after which the empty text makes the check fail.
		for (int i = 0; i < 3000 && FileAccess::get_file_as_string("user://xdg-open.txt").is_empty(); i++) {
			std::this_thread::sleep_for(std::chrono::milliseconds(10));
		}
		return FileAccess::get_file_as_string("user://xdg-open.txt");
	};
	// A link without a scheme gets https in front, and {code} becomes 42. The next one has a
	// scheme and must be passed on unchanged.
	CHECK_EQ(opened(0, "example.com/{code}"), String("https://example.com/42"));
	CHECK_EQ(opened(0, "ftp://example.com"), String("ftp://example.com"));
	CHECK_EQ(opened(5, "user://xdg-open"), home.path_join("xdg-open"));
}
