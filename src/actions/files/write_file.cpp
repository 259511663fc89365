/*
 * Writes filled-in words into a file, in place of what it holds or after its end. write() turns
 * the name into a path, turns down what it must not write, makes the folders and leaves the
 * writing to write_in_place(). Success sends no event; each failure goes through fail(), which
 * sends failed_event.
 */
#include "named_path.hpp"
#include "write_in_place.hpp"

#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;

// Counting starts at 1, so _warn_write takes NO_NAME off again to index its list: UNWRITABLE is 2
// and picks entry 1.
enum { NO_NAME = 1, UNWRITABLE, THE_GAMES_OWN };

class TWWriteFileAction : public ActionWithoutUpdates {
	TW_KIND(TWWriteFileAction, TWMachineAction,
			"Write words into a text file, or add them to its end: a diary, a log, a list of scores that the player can open.")

	TW_ENUM(Mode, WRITE, APPEND)

	String file = "notes.txt";
	String text;
	Mode mode = WRITE;
	bool new_line = true;
	StringName failed_event;

	String summary_default() const override {
		const String name = name_or(file.get_file());
		if (text.is_empty()) {
			// The line break counts for APPEND alone, as in write(), so WRITE with no text says
			// "Empty" whatever new_line holds.
			return vformat(mode != APPEND ? "Empty %s"
							: new_line	  ? "Add a new line to the end of %s"
										  : "Add nothing to %s",
					name);
		}
		// A text of 24 characters is shown whole. One of 25 is cut to 22 and the "…".
		const String shown = text.length() < 25 ? text : text.left(22) + String(U"…");
		return vformat(mode == APPEND ? "Add \"%s\" to the end of %s" : "Write \"%s\" into %s", shown, name);
	}

	TW_BOUND(static String, where, const String &named) { return file_place(named); }

	TW_WARNING(_warn_write, TWMachineBase *m, int32_t index, int32_t which, const String &path, int32_t error) {
		static constexpr Warning warnings[] = {
			"Write File on {machine}: there is no file named to write. Give it a name under File, such as notes.txt.",
			"Write File on {machine}: {path} could not be written ({reason}).",
			"Write File on {machine}: {path} is one of the game's own files, which cannot be changed once the game is exported. Give a plain name such as {name} instead, which goes in the game's save folder.",
		};
		report_warning(warnings[(is_any_of(which, NO_NAME, UNWRITABLE) ? which : THE_GAMES_OWN) - NO_NAME], m, index,
				{ { "path", path }, { "name", path.get_file() },
						{ "reason", UtilityFunctions::error_string(error).to_lower() } });
	}
};

static void fail(Work<TWWriteFileAction> &work, int32_t problem, const String &path, int32_t error = OK) {
	// A missing name or one of the game's own files is warned about even with failed_event set. A
	// failed write is left to the event if there is one.
	if (problem != UNWRITABLE || is_empty(work->failed_event)) {
		TW_WARN(work, _warn_write, problem, path, error);
	}
	work.send(work->failed_event);
}

static void write(Work<TWWriteFileAction> &work) {
	const NamedPath named(work, work->file);
	const String path = file_place(named.filled);
	if (is_the_games_own(path)) {
		return fail(work, THE_GAMES_OWN, path);
	}
	if (path.get_file().is_empty()) {
		return fail(work, NO_NAME, path);
	}
	// This comes before the folders are made, so a refused path leaves nothing behind on the disk.
	// Nothing was tried yet, so the error is there to give the warning its reason.
	if (named.escapes()) {
		return fail(work, UNWRITABLE, path, ERR_FILE_BAD_PATH);
	}
	const bool appends = work->mode == TWWriteFileAction::APPEND;
	String text = fill_in(work->text, work.machine, work.target());
	// The break goes after the new words, not before them: adding "two" to a file that holds "one"
	// with no break at its end gives "onetwo" and then the break.
	if (appends && work->new_line) {
		text += "\n";
	}
	// The result is not looked at: without its folder the file can't be opened, and
	// write_in_place() reports that.
	DirAccess::make_dir_recursive_absolute(ProjectSettings::get_singleton()->globalize_path(path.get_base_dir()));
	// The count of kept bytes is cut down to the file's length. For a file of 10 bytes all_bytes
	// starts the text at 10, and 0 starts it at the front and replaces everything.
	if (const Error error = write_in_place(path, appends ? all_bytes : 0, text); error != OK) {
		fail(work, UNWRITABLE, path, error);
	}
}

TW_DESCRIBE(TWWriteFileAction) {
	kind.does_once<write>();

	TW_SETTING(file,
			"The file to write. A plain name such as notes.txt goes in the game's save folder, and folders on the way are made. {name} drops a variable's value in.");
	TW_SETTING(text, "The words to write. {name} drops a variable's value in.");
	TW_SETTING(mode, "Write replaces what the file holds. Append adds to its end.");
	TW_SETTING(new_line, "End the words with a line break, so that the next ones get a line of their own.")
			.shown_for<&self_type::mode, APPEND>();
	TW_SETTING(failed_event, "Sent when the file cannot be written. It is left as it was then.");
}
