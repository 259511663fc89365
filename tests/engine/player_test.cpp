// The player as a program: what it plays, what it prints, and the status it ends with.

#include "support/test.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

#include <cstdio>
#include <filesystem>
#include <string>

#include <sys/wait.h>

using namespace godot;

namespace {

// The player and the extension library are looked for beside this test's own binary.
// /proc/self/exe links to that binary and canonical() follows the link, so the folder the tests
// are started from doesn't matter.
std::filesystem::path build_folder() {
	return std::filesystem::canonical("/proc/self/exe").parent_path();
}

// A name may have folders in it, as "addons/any/any.gdextension" has, so these are made first. The
// handle goes away at the end of the last statement, which closes the file before a player reads
// it.
void write(const String &p_name, const String &p_text) {
	const String path = "user://game/" + p_name;
	DirAccess::make_dir_recursive_absolute(path.get_base_dir());
	FileAccess::open(path, FileAccess::WRITE)->store_string(p_text);
}

// All that it prints, and the status on the last line.
String play(const std::string &p_arguments) {
	// The test of the example writes nothing here, and without the folder the cd would fail and &&
	// would skip the player.
	DirAccess::make_dir_recursive_absolute("user://game");
	const String game = ProjectSettings::get_singleton()->globalize_path("user://game");
	const std::string command = "cd '" + std::string(game.utf8().get_data()) + "' && " +
			(build_folder() / "player").string() + " " + p_arguments + " 2>&1";
	std::string output;
	FILE *player = popen(command.c_str(), "r");
	// An int can hold EOF besides all byte values. The bytes are decoded after the loop, since one
	// letter may take several of them.
	for (int letter = fgetc(player); letter != EOF; letter = fgetc(player)) {
		output += char(letter);
	}
	// pclose() waits for the end and gives a wait status, of which WEXITSTATUS takes the exit
	// code.
	const int status = pclose(player);
	return String::utf8(output.c_str()) + "status " + itos(WEXITSTATUS(status));
}

// Its machine says the node's name when it starts.
String scene(const char *p_name) {
	return vformat(R"([gd_scene format=3]
[sub_resource type="TWMachineState" id="on"]
state_name = &"On"
[node name="%s" type="Node"]
[node name="Machine" type="TWMachine" parent="."]
states = Array[TWMachineState]([SubResource("on")])
initial_state = SubResource("on")
debug_log = true
)",
			p_name);
}

} // namespace

TEST("A project is played: extensions, autoloads, then the main scene or the one asked for") {
	write("project.godot", R"(config_version=5
[application]
config/name="Player test"
run/main_scene="res://main.tscn"
[autoload]
First="*res://first.tscn"
[input]
jump={
"deadzone": 0.2,
"events": [Object(InputEventKey,"resource_local_to_scene":false,"resource_name":"","device":-1,"window_id":0,"alt_pressed":false,"shift_pressed":false,"ctrl_pressed":false,"meta_pressed":false,"pressed":false,"keycode":0,"physical_keycode":32,"key_label":0,"unicode":32,"location":0,"echo":false,"script":null)
]
}
)");
	write("main.tscn", scene("Main"));
	write("first.tscn", scene("Any"));
	write("other.tscn", scene("Other"));
	const std::string library = (build_folder() / "libtarnwick_core.so").string();
	// Both keys name the same library, so a debug and a release player each find it.
	write("addons/any/any.gdextension",
			vformat("[configuration]\nentry_symbol = \"tarnwick_core_init\"\ncompatibility_minimum = \"4.4\"\n"
					"[libraries]\nlinux.debug.x86_64 = \"%s\"\nlinux.release.x86_64 = \"%s\"\n",
					library.c_str(), library.c_str()));

	// The order counts: the autoload speaks before the scene. The root in first.tscn is named Any,
	// but it answers as First, its name under [autoload]. The whole output is compared, so one
	// stray warning fails the test.
	const char *wanted = "[Machine] First: starts in On\n[Machine] %s: starts in On\nstatus 0";
	CHECK_EQ(play("--fixed-fps 60 --quit-after 2"), vformat(wanted, "Main"));
	CHECK_EQ(play("res://other.tscn --quit-after 2"), vformat(wanted, "Other"));
}

TEST("What can't be played is told, and the status isn't 0") {
	write("project.godot", "config_version=5\n");
	write("broken/project.godot", "config_version=5\n[a]\nb=(\n");
	const struct {
		const char *arguments;
		const char *complaint;
	} cases[] = {
		{ "--path nowhere", "ERROR: Couldn't load project data at path \"nowhere\"" },
		{ "--path broken", "ERROR: Error parsing 'res://project.godot' at line 3" },
		{ "", "ERROR: Can't run project: no main scene defined in the project." },
		{ "res://none.tscn", "ERROR: Failed loading scene: res://none.tscn." },
		{ "--extension none.so res://none.tscn", "none.so" },
		{ "--fixed-fps zero", "ERROR: Option --fixed-fps wants a whole number above 0, not 'zero'." },
		{ "--windowed 1", "ERROR: Option --windowed is unknown." },
	};
	for (const auto &[arguments, complaint] : cases) {
		const String output = play(arguments);
		if (!output.contains(complaint) || !output.ends_with("status 1")) {
			test::fail(__FILE__, __LINE__, vformat("player %s\ngives %s", arguments, output));
		}
	}
}

TEST("The example plays to its end, and its designs are saved as they were written") {
	const std::string example = TARNWICK_SOURCE "/examples/night_watch";
	const std::string library = build_folder() / "libtarnwick_core.so";
	// Without --quit-after the example has to end by itself; until then play() goes on reading.
	const String output = play("--path '" + example + "' --extension '" + library + "' --fixed-fps 60");
	CHECK(output.ends_with("Gate: the gate creaks shut.\nGuard: good night.\nstatus 0"));

	for (const char *name : { "guard.tres", "gate.tres" }) {
		const String written = String(example.c_str()).path_join(name);
		const String saved = String("user://") + name;
		CHECK_EQ(ResourceSaver::get_singleton()->save(ResourceLoader::get_singleton()->load(written), saved), OK);
		CHECK_EQ(FileAccess::get_file_as_string(saved), FileAccess::get_file_as_string(written));
	}
}
