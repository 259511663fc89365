#include "disk.hpp"
#include "named_path.hpp"
#include "problem_words.hpp"

#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/os.hpp>

using namespace godot;

enum { MOVED, NO_PATH, NOTHING_THERE, HOLDS_TOO_MUCH, NOT_MOVED, IN_USE };

class TWMoveToBinAction : public TWMachineAction {
	TW_KIND(TWMoveToBinAction, TWMachineAction,
			"Move a file or a folder to the computer's Bin, where the player can still get it back. A drive, the home folder, the documents folder, the game's own folder and whatever holds them are never moved.")

	String path;
	StringName done_event;
	StringName failed_event;
	StringName store_problem_in;

	String summary_default() const override { return vformat("Move %s to the Bin", name_or(path)); }

	// It is about the path. For a folder in use the program's name follows on a second line.
	TW_BOUND(static String, _problem_words, int32_t which, const String &about);

	TW_PLAIN_WARNING_OF(_warn_bin, const String &problem, "Move To Bin: {problem}", { "problem", problem })
};

String TWMoveToBinAction::_problem_words(int32_t which, const String &about) {
	static constexpr const char *problems[] = { "", "it needs a file or folder to move.",
		"there is nothing at {about}.", "{about} is never moved to the Bin, as it holds far more than one thing.",
		"the computer would not move {about} to the Bin. It may be open somewhere else, or not yours to move.",
		"{folder} is open in {program}. Close it there first, then try again." };
	const String path = about.get_slice("\n", 0);
	return line_for(which, problems,
			{ { "about", about }, { "folder", path.get_file() }, { "program", about.substr(path.length() + 1) } },
			NOT_MOVED);
}

static String plain_path_of(const String &named) {
	String path = place_on_disk(named.strip_edges());
	while (path.length() > 1 && (path.ends_with("/") || path.ends_with("\\"))) {
		path = path.left(-1);
	}
	return path;
}

// Whatever holds one of these folders would take it along.
static bool holds_too_much(const Disk &disk, const String &path) {
	if ((path.length() <= 3 && path.contains(":")) || disk.is_root(path)) {
		return true;
	}
	const OS *os = OS::get_singleton();
	const String home = os->get_environment(os->has_environment("HOME") ? "HOME" : "USERPROFILE");
	const String game = name_or(place_on_disk("res://"), os->get_executable_path());
	for (const String &kept : { home, os->get_system_dir(OS::SYSTEM_DIR_DOCUMENTS), game }) {
		if (!kept.is_empty() && disk.lies_in(kept, path)) {
			return true;
		}
	}
	return false;
}

// Empty for none. The engine runs lsof through a shell, so no path may ever be among its arguments.
static String program_working_in(const String &folder) {
	OS *os = OS::get_singleton();
	const Array output;
	if ((os->get_name() != "macOS" && os->get_name() != "Linux") ||
			os->execute("lsof", PackedStringArray({ "-a", "-d", "cwd", "-Fcn" }), output, true) == -1 ||
			output.is_empty()) {
		return String();
	}
	// A line "c" names a program, the "n" after it its working folder.
	const String wanted = vformat("n%s/", folder);
	String program;
	for (const String &line : String(output[0]).split("\n", false)) {
		if (line.begins_with("c")) {
			program = line.substr(1);
		} else if (vformat("%s/", line).begins_with(wanted)) {
			return name_or(program, "another program");
		}
	}
	return String();
}

static void fail(Work<TWMoveToBinAction> &work, int32_t which, const String &about) {
	const String problem = problem_words(work, which, about);
	work.store(work->store_problem_in, problem);
	TW_WARN(work, _warn_bin, problem);
	work.send(work->failed_event);
}

static void move_to_bin(Work<TWMoveToBinAction> &work) {
	const NamedPath named(work, work->path);
	const String path = plain_path_of(named.filled);
	if (named.filled.strip_edges().is_empty()) {
		return fail(work, NO_PATH, path);
	}
	if (path.is_empty() || (!FileAccess::file_exists(path) && !DirAccess::dir_exists_absolute(path))) {
		return fail(work, NOTHING_THERE, name_or(path, named.filled));
	}
	const Disk disk;
	if (holds_too_much(disk, path)) {
		return fail(work, HOLDS_TOO_MUCH, path);
	}
	if (named.is_led_astray()) {
		return fail(work, NOT_MOVED, path);
	}
	// The system is given what was looked at, with no ".." left that it might read in another way.
	const String entry = disk.entry_at(path);
	const String program = DirAccess::dir_exists_absolute(entry) ? program_working_in(entry) : String();
	if (!program.is_empty()) {
		return fail(work, IN_USE, vformat("%s\n%s", path, program));
	}
	if (OS::get_singleton()->move_to_trash(entry) != OK) {
		return fail(work, NOT_MOVED, path);
	}
	work.send(work->done_event);
}

TW_DESCRIBE(TWMoveToBinAction) {
	kind.does_once<move_to_bin>();

	// Its accessors take the place of the resource's own. The engine asks for that path without them.
	TW_SETTING(path, "The file or folder to move, such as user://old_saves. {name} drops a variable's value in.");
	TW_SETTING(done_event, "Sent when it is in the Bin.");
	TW_SETTING(failed_event, "Sent when it was not moved.");
	TW_SETTING(store_problem_in, "Store what went wrong in this variable, in words to show the player.");
}
