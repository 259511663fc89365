/*
 * Carries out one request to the operating system, picked by `ask`, and stores the answer where
 * there is one. ask_the_system sends each request to its branch or to a function of its own. Text
 * that is opened or copied goes through filled_text first, so variables in it are filled in at the
 * moment of the request. folder_path and runs_on work without an action, which lets the helper
 * entries offer them under a name as well.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/time.hpp>

using namespace godot;

enum { NO_PAGE, NOTHING_THERE };

class TWSystemAction : public TWMachineAction {
	TW_KIND(TWSystemAction, TWMachineAction,
			"Reach the computer that the game runs on. Open a web page or a file with its own program, copy or paste text, read the date and time, learn what kind of system it is, or find one of its folders.")

	TW_ENUM(Ask, OPEN_WEB_PAGE, COPY_TEXT, PASTE_TEXT, DATE_AND_TIME, OS_NAME, OPEN_A_FILE, WHERE_A_FOLDER_IS)
	TW_ENUM(Folder, WHERE_THE_GAME_IS, DOCUMENTS, DESKTOP, DOWNLOADS, USER_DATA)

	Ask ask = DATE_AND_TIME;
	String text;
	Folder folder = DOCUMENTS;
	StringName store_in;
	StringName store_time_in;
	StringName store_extra_in;

	String summary_default() const override {
		// In the order of Folder, since the summary below picks from it by the enum's number.
		static constexpr const char *folders[] = { "the game", "Documents", "the Desktop", "Downloads",
			"the game's save folder" };
		static constexpr const char *lines[] = { "Open {page}", "Copy \"{text}\"", "{it} = the text copied",
			"{it} = today's date", "{it} = what the game runs on", "Open {file} with the computer's own program",
			"{where}" };
		return line_for(ask, lines,
				{ { "page", name_or(text, "a web page") }, { "text", text }, { "it", store_in },
						{ "file", text.is_empty() ? String("a file") : text.get_file() },
						{ "where",
								folder >= 0 && folder <= USER_DATA
										? vformat("%s = where %s is", store_in, folders[folder])
										: String() } },
				DATE_AND_TIME);
	}

	TW_WARNING(_warn_system, TWMachineBase *m, int32_t index, int32_t which, const String &place) {
		report_warning(which == NO_PAGE
						? "System on {machine}: there is no web page to open. Give its address under Text, such as https://example.com."
						: "System: there is nothing to open at {place}.",
				m, index, { { "place", name_or(place, "an empty path") } });
	}

	TW_BOUND(static String, folder_path, int64_t which);
	TW_BOUND(static String, runs_on) {
		// Asked first, because the name comparisons below don't know the web and would call it
		// linux.
		if (OS::get_singleton()->has_feature("web")) {
			return "web";
		}
		const String name = OS::get_singleton()->get_name();
		if (name == "macOS") {
			return "mac";
		}
		// These three answer with their own name in lower case. Any other system that gets this
		// far, such as a BSD, counts as linux.
		return name == "Windows" || name == "Android" || name == "iOS" ? name.to_lower() : String("linux");
	}
};

// Where a player would say it is: not inside its application bundle.
static String folder_of_the_game() {
	const OS *os = OS::get_singleton();
	// Run from the editor, the executable is the editor itself, so the project's folder stands in
	// for the game's. The slash at the end goes, which leaves a plain folder path as get_base_dir
	// gives below.
	if (os->has_feature("editor")) {
		return ProjectSettings::get_singleton()->globalize_path("res://").trim_suffix("/");
	}
	const String folder = os->get_executable_path().get_base_dir();
	// On macOS the executable lies deep in the bundle: /Applications/Game.app/Contents/MacOS is
	// trimmed to /Applications/Game.app, and its base folder is /Applications. An executable that
	// isn't in a bundle keeps its own folder.
	return os->get_name() == "macOS" && folder.ends_with(".app/Contents/MacOS")
			? folder.trim_suffix("/Contents/MacOS").get_base_dir()
			: folder;
}

String TWSystemAction::folder_path(int64_t which) {
	switch (which) {
		case DOCUMENTS:
			return OS::get_singleton()->get_system_dir(OS::SYSTEM_DIR_DOCUMENTS);
		case DESKTOP:
			return OS::get_singleton()->get_system_dir(OS::SYSTEM_DIR_DESKTOP);
		case DOWNLOADS:
			return OS::get_singleton()->get_system_dir(OS::SYSTEM_DIR_DOWNLOADS);
		case USER_DATA:
			return OS::get_singleton()->get_user_data_dir();
		// Takes WHERE_THE_GAME_IS and also any number outside the enum, since the argument is a
		// plain integer.
		default:
			return folder_of_the_game();
	}
}

static String filled_text(const Work<TWSystemAction> &work) {
	return fill_in(work->text, work.machine, work.target());
}

static void open_web_page(Work<TWSystemAction> &work) {
	const String address = filled_text(work);
	// Text made of nothing but spaces counts as no page too, as does a variable that filled in
	// empty.
	if (address.strip_edges().is_empty()) {
		return TW_WARN(work, _warn_system, NO_PAGE);
	}
	// An address that names its scheme is opened as it is. One without "://" gets https in front,
	// so that the system takes it for a web page and not for a file.
	OS::get_singleton()->shell_open(address.contains("://") ? address : "https://" + address);
}

static void open_file(Work<TWSystemAction> &work) {
	const String named = filled_text(work);
	const String path = place_on_disk(named);
	// A folder is accepted as well as a file. Checking here gives a warning that names the place,
	// where shell_open would be handed a path that leads nowhere.
	if (path.is_empty() || !(FileAccess::file_exists(path) || DirAccess::dir_exists_absolute(path))) {
		// Names the path that was looked at, or the text as it was filled in when no path came of
		// it.
		return TW_WARN(work, _warn_system, NOTHING_THERE, name_or(path, named));
	}
	OS::get_singleton()->shell_open(path);
}

static void tell_date_and_time(Work<TWSystemAction> &work) {
	static constexpr const char *weekdays[] = { "Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday",
		"Saturday" };
	const Dictionary now = Time::get_singleton()->get_datetime_dict_from_system();
	// Padded with zeros, so that dates compared as text come out in the order of the calendar:
	// 2026-03-07 stands before 2026-10-01, which 2026-3-7 would not.
	work.store(work->store_in, vformat("%04d-%02d-%02d", now["year"], now["month"], now["day"]));
	work.store(work->store_time_in, vformat("%02d:%02d", now["hour"], now["minute"]));
	// Time counts the weekdays from Sunday as 0, which the array follows. Being unsigned, a
	// negative number would turn into a huge one, so the single comparison below guards both ends
	// of the array.
	const uint64_t weekday = now["weekday"];
	if (weekday < std::size(weekdays)) {
		work.store(work->store_extra_in, weekdays[weekday]);
	}
}

static void ask_the_system(Work<TWSystemAction> &work) {
	switch (work->ask) {
		case TWSystemAction::OPEN_WEB_PAGE:
			open_web_page(work);
			break;
		case TWSystemAction::COPY_TEXT:
			DisplayServer::get_singleton()->clipboard_set(filled_text(work));
			break;
		case TWSystemAction::PASTE_TEXT:
			work.store(work->store_in, DisplayServer::get_singleton()->clipboard_get());
			break;
		case TWSystemAction::DATE_AND_TIME:
			tell_date_and_time(work);
			break;
		case TWSystemAction::OS_NAME:
			// Two answers for one request: the system's name here, and in the extra variable
			// whether there is a touch screen.
			work.store(work->store_in, TWSystemAction::runs_on());
			work.store(work->store_extra_in, DisplayServer::get_singleton()->is_touchscreen_available());
			break;
		case TWSystemAction::OPEN_A_FILE:
			open_file(work);
			break;
		case TWSystemAction::WHERE_A_FOLDER_IS:
			work.store(work->store_in, TWSystemAction::folder_path(work->folder));
			break;
	}
}

static const NativeHelperEntry folder_path_entry("system_folder_path", helper_of<&TWSystemAction::folder_path>);
static const NativeHelperEntry runs_on_entry("system_runs_on", helper_of<&TWSystemAction::runs_on>);

TW_DESCRIBE(TWSystemAction) {
	kind.does_once<ask_the_system>();

	TW_SETTING(ask, "What to do, or what to ask.");
	TW_SETTING(text,
			"The page's address, the text to copy, or the file or folder to open. {variable} becomes the value of a variable of that name.")
			.shown_for<&self_type::ask, OPEN_WEB_PAGE, COPY_TEXT, OPEN_A_FILE>();
	TW_SETTING(folder, "The folder to find. User Data is where the game's saves are.")
			.shown_for<&self_type::ask, WHERE_A_FOLDER_IS>();
	TW_SETTING(store_in,
			"The variable the answer goes into: the pasted text, the date as 2026-03-07, the folder's path, or one of windows, mac, linux, android, ios and web.")
			.shown_for<&self_type::ask, PASTE_TEXT, DATE_AND_TIME, OS_NAME, WHERE_A_FOLDER_IS>();
	TW_SETTING(store_time_in, "The variable the time goes into, as 09:05. Empty stores nothing.")
			.shown_for<&self_type::ask, DATE_AND_TIME>();
	TW_SETTING(store_extra_in,
			"The variable that gets the day of the week for Date And Time, and whether there is a touch screen for Os Name. Empty stores nothing.")
			.shown_for<&self_type::ask, DATE_AND_TIME, OS_NAME>();
}
