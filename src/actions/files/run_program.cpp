#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/main_loop.hpp>
#include <godot_cpp/classes/os.hpp>

using namespace godot;

class TWRunProgramAction : public TWMachineAction {
	TW_KIND(TWRunProgramAction, TWMachineAction,
			"Start another program on the player's computer, such as a level editor, and go on without waiting for it. Phones and web pages cannot.")

	String program;
	TypedArray<String> arguments;
	StringName started_event;
	StringName failed_event;

	String summary_default() const override { return vformat("Run %s", name_or(program.get_file())); }

	// What starts programs in place of the system. It is given the path and the arguments, and answers with an id.
	TW_BOUND(static void, set_start_process, const Callable &start);
	TW_BOUND(static Callable, get_start_process) {
		const MainLoop *keeper = Engine::get_singleton()->get_main_loop();
		return keeper ? Callable(keeper->get_meta(TW_NAME("_tarnwick_start_process"), Callable())) : Callable();
	}

	// An application bundle is a folder: this is the program in it. Any other path is itself.
	TW_BOUND(static String, program_at, const String &path) {
		if (!path.ends_with(".app") || !DirAccess::dir_exists_absolute(path)) {
			return path;
		}
		const String folder = path.path_join("Contents/MacOS");
		const PackedStringArray files =
				DirAccess::dir_exists_absolute(folder) ? DirAccess::get_files_at(folder) : PackedStringArray();
		return files.is_empty() ? String() : folder.path_join(files[0]);
	}
	// The other way round. Empty for a program that is in none.
	TW_BOUND(static String, _bundle_of, const String &path) {
		const int64_t at = path.find(".app/Contents/MacOS/");
		return at < 0 ? String() : path.left(at) + ".app";
	}

	TW_PLAIN_WARNING_OF(_warn_run, const String &path, "Run Program: could not start {program}.",
			{ "program", name_or(path, "a program with no path") })
};

// The main loop keeps it, and ends before the scripts do. A script's callable that outlives them aborts the game.
void TWRunProgramAction::set_start_process(const Callable &start) {
	MainLoop *keeper = Engine::get_singleton()->get_main_loop();
	ERR_FAIL_NULL_MSG(keeper, "The starter of programs can only be set once the game runs.");
	keeper->set_meta(TW_NAME("_tarnwick_start_process"), start);
}

// No shell is involved: each argument stays one, whatever a player's text has put into it.
static bool start_process(const String &path, const PackedStringArray &arguments) {
	const Callable start = TWRunProgramAction::get_start_process();
	return start.is_valid() ? whole_part(start.call(path, arguments)) > 0
							: OS::get_singleton()->create_process(path, arguments) > 0;
}

static bool start_program(const String &program, const PackedStringArray &arguments) {
	const OS *os = OS::get_singleton();
	if (program.is_empty() || is_the_games_own(program) || !FileAccess::file_exists(program) ||
			os->has_feature("web") || os->has_feature("mobile")) {
		return false;
	}
	const String bundle = TWRunProgramAction::_bundle_of(program);
	if (bundle.is_empty() || os->get_name() != "macOS") {
		return start_process(program, arguments);
	}
	PackedStringArray for_open({ "-n", "-a", bundle });
	if (!arguments.is_empty()) {
		for_open.push_back("--args");
		for_open.append_array(arguments);
	}
	return start_process("/usr/bin/open", for_open);
}

static void run(Work<TWRunProgramAction> &work) {
	const String named = fill_in(work->program, work.machine, work.target());
	const String program = TWRunProgramAction::program_at(name_or(place_on_disk(named), named));
	PackedStringArray arguments;
	for (int64_t i = 0; i < work->arguments.size(); i++) {
		arguments.push_back(fill_in(work->arguments[i], work.machine, work.target()));
	}
	if (start_program(program, arguments)) {
		work.send(work->started_event);
	} else {
		TW_WARN(work, _warn_run, program);
		work.send(work->failed_event);
	}
}

static const NativeHelperEntry program_at_entry("program_at", helper_of<&TWRunProgramAction::program_at>);
static const NativeHelperEntry bundle_of_entry("bundle_of", helper_of<&TWRunProgramAction::_bundle_of>);

TW_DESCRIBE(TWRunProgramAction) {
	kind.does_once<run>();

	TW_SETTING(program, "The full path of the program, or of an app on a Mac. {name} drops a variable's value in.");
	TW_SETTING(arguments,
			"What the program is told as it starts, one thing in each entry. {name} drops a variable's value in.");
	TW_SETTING(started_event, "Sent when it has been started.");
	TW_SETTING(failed_event, "Sent when it is not there, or could not be started.");
}
