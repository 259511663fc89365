/*
 * Puts the whole text of a file into a variable. read() first settles that the variable can take
 * words, then fills in the typed name, turns it into a path and checks that, and stores the text
 * once the reading has worked. Trouble with the file ends in fail(), which sends failed_event;
 * trouble with the variable gives a warning and no event.
 */
#include "named_path.hpp"

#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"

#include <godot_cpp/classes/file_access.hpp>

using namespace godot;

// The values index the list in _warn_read, so both keep the same order.
enum { NOWHERE_TO_STORE, HOLDS_NO_TEXT, NONE_PICKED, NO_FILE, UNREADABLE };

class TWReadFileAction : public ActionWithoutUpdates {
	TW_KIND(TWReadFileAction, TWMachineAction,
			"Read a whole text file into a variable: the credits, a note the player wrote, a list of names.")

	String file;
	StringName store_in = "text";
	StringName failed_event;

	String summary_default() const override {
		return vformat("%s = the words in %s", name_or(store_in), name_or(path_of_picked(file).get_file()));
	}

	// It is about the path, or what the variable holds.
	TW_WARNING(_warn_read, TWMachineBase *m, int32_t index, int32_t which, const Variant &about) {
		static constexpr Warning warnings[] = {
			"Read File on {machine}: Store In is empty, so the words would go nowhere. Pick a String variable under Store In.",
			"Read File on {machine}: {variable} holds {kind}, and a file holds text, so {variable} is left as it was. Store it in a String variable.",
			"Read File on {machine}: there is no file picked to read. Pick one under File.",
			"Read File on {machine}: there is no file at {path}.",
			"Read File on {machine}: {path} could not be read.",
		};
		report_warning(warnings, which >= 0 && which < UNREADABLE ? which : UNREADABLE, m, index,
				{ { "variable", store_in }, { "kind", kind_in_words(about) }, { "path", about } });
	}
};

static void fail(Work<TWReadFileAction> &work, int32_t problem, const String &path) {
	// A file that was not picked gets a warning even when failed_event is set. The other problems
	// give one only when there is no event to tell of them.
	if (problem == NONE_PICKED || is_empty(work->failed_event)) {
		TW_WARN(work, _warn_read, problem, path);
	}
	work.send(work->failed_event);
}

static void read(Work<TWReadFileAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_read, NOWHERE_TO_STORE);
	}
	if (const Variant held = work.variable(work->store_in); !takes_text(held)) {
		return TW_WARN(work, _warn_read, HOLDS_NO_TEXT, held);
	}
	const NamedPath named(work, work->file);
	const String path = file_place(named.filled);
	if (path.is_empty()) {
		return fail(work, NONE_PICKED, path);
	}
	// With "saves/{name}.txt" and a name of "../../x", the filled path has two ".." that were not
	// typed, so it stops here, before the disk is asked.
	if (named.escapes()) {
		return fail(work, UNREADABLE, path);
	}
	if (!has_file(path)) {
		return fail(work, NO_FILE, path);
	}
	const String text = FileAccess::get_file_as_string(path);
	// A failed read gives an empty text, just as an empty file does. The error of the last opening
	// tells them apart, so no other file may be opened in between.
	if (FileAccess::get_open_error() != OK) {
		return fail(work, UNREADABLE, path);
	}
	work.store(work->store_in, text);
}

TW_DESCRIBE(TWReadFileAction) {
	kind.does_once<read>();

	TW_SETTING(file,
			"The file to read. A plain name such as notes.txt is looked for in the game's save folder, where Write File puts it. {name} drops a variable's value in.")
			.hint(PROPERTY_HINT_FILE, "*.txt,*.json,*.csv,*.md,*.cfg,*.ini");
	TW_SETTING(store_in, "The String variable that gets the words.");
	TW_SETTING(failed_event, "Sent when the file is not there or cannot be read. Empty gives a warning instead.");
}
