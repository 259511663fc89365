/*
 * Ends and starts the engine within one process and checks what a new session keeps, accepts or
 * refuses. The tests go through test::restart, which answers whether the start succeeded, and read
 * the reasons for a refusal from the collected reports. Whether the TWMachine class exists serves
 * as the sign that the library was loaded.
 */
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

// Returns null if the class is not registered; otherwise the tree's root owns the machine.
static Node *machine_in_tree() {
	Node *machine = Object::cast_to<Node>(ClassDB::instantiate("TWMachine"));
	if (machine) {
		Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())->get_root()->add_child(machine);
	}
	return machine;
}

TEST("The engine starts again once it has ended, and nothing is left of the first time") {
	// Only the id is kept, as the pointer would dangle after the restart, while looking up an id
	// gives null.
	const ObjectID before(machine_in_tree()->get_instance_id());
	test::play();
	CHECK(test::restart());
	CHECK(!ObjectDB::get_instance(before));
	REQUIRE(machine_in_tree());
	test::play();
}

TEST("An engine older than the library was built for is refused") {
	test::Reports reports;
	Session::Options options;
	// Index 2 is the patch number, so the engine claims to be 4.7.1.
	options.version[2] = 1;
	CHECK(!test::restart(options));
	CHECK(reports.take().begins_with(
			"Cannot load a GDExtension built for Godot 4.7.2 using an older version of Godot (4.7.1)."));
	CHECK(!ClassDB::find("TWMachine"));
}

TEST("A file may name the library, for the machine it runs on") {
	// Each text gets one step further than the one before: no minimum version, a version too new,
	// no library for this system, a library that cannot be opened.
	const struct {
		const char *text;
		const char *error;
	} cases[] = {
		{ "[configuration]\nentry_symbol=\"x\"", "must contain a \"configuration/compatibility_minimum\" key" },
		{ "[configuration]\nentry_symbol=\"x\"\ncompatibility_minimum=\"4.9\"",
				"only compatible with Godot version 4.9" },
		{ "[configuration]\nentry_symbol=\"x\"\ncompatibility_minimum=\"4.7\"\n[libraries]\nmacos=\"a\"",
				"No GDExtension library found" },
		{ "[configuration]\nentry_symbol=\"x\"\ncompatibility_minimum=\"4.7\"\n[libraries]\nlinux=\"gone.so\"",
				"Can't open GDExtension dynamic library" },
	};
	const String path = "user://test.gdextension";
	const std::string file = ProjectSettings::get_singleton()->globalize_path(path).utf8().get_data();
	test::Reports reports;
	for (const auto &entry : cases) {
		// The file object is a temporary and is closed at the end of this statement, before the
		// restart reads the text.
		FileAccess::open(path, FileAccess::WRITE)->store_string(entry.text);
		CHECK(!test::restart({}, file));
		CHECK(reports.take().contains(entry.error));
	}
}
