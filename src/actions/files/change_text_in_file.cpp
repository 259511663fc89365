/*
 * Replaces some words in a text file wherever they occur. On its single run, change_file works out
 * the path and the new words, turns down paths it may not touch and leaves the rest to
 * change_text, which answers with one of the CHANGE_ codes. The bound method change and the native
 * helper call change_text as well. A failure becomes a sentence through _problem_words.
 */
#include "named_path.hpp"
#include "write_in_place.hpp"

#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"

#include <godot_cpp/classes/file_access.hpp>

using namespace godot;

// The numbers index the table in _problem_words, and the native helper returns them to its caller.
// Changing their order means changing both sides.
enum { CHANGE_DONE, CHANGE_NEEDS_BOTH, CHANGE_NO_FILE, CHANGE_NOT_FOUND, CHANGE_CANNOT_WRITE };

// Some editors begin a file with the mark of its encoding, which is no part of the text.
static int64_t length_of_mark(const PackedByteArray &bytes) {
	// The size is tested first, so the three bytes are read only when they exist.
	return bytes.size() >= 3 && bytes[0] == 0xEF && bytes[1] == 0xBB && bytes[2] == 0xBF ? 3 : 0;
}

static int32_t change_text(const String &path, const String &find, const String &put) {
	if (path.is_empty() || find.is_empty()) {
		return CHANGE_NEEDS_BOTH;
	}
	// Comes before the test for existence, because a file inside an exported game can exist for
	// the engine and still have no place on disk to write to.
	if (place_on_disk(path).is_empty()) {
		return CHANGE_CANNOT_WRITE;
	}
	if (!FileAccess::file_exists(path)) {
		return CHANGE_NO_FILE;
	}
	// The open error read below belongs to the latest file opened, so no other file may be opened
	// in between.
	const PackedByteArray bytes = FileAccess::get_file_as_bytes(path);
	// Decoding drops the mark, so the round trip is compared with the bytes after it: from index 3
	// in a marked file, from 0 in others. write_in_place needs the same length.
	const int64_t mark = length_of_mark(bytes);
	const String text = bytes.get_string_from_utf8();
	// A text ends at a zero byte and has lost the bytes that are no UTF-8: written back, it would spoil such a file.
	if (FileAccess::get_open_error() != OK || text.to_utf8_buffer() != bytes.slice(mark)) {
		return CHANGE_CANNOT_WRITE;
	}
	// Ends before anything is written, so a file without the words is left untouched.
	if (!text.contains(find)) {
		return CHANGE_NOT_FOUND;
	}
	// Put-in text is not searched again: changing "a" to "aa" turns "aba" into "aabaa" and stops
	// there.
	return write_in_place(path, mark, text.replace(find, put)) == OK ? CHANGE_DONE : CHANGE_CANNOT_WRITE;
}

class TWChangeTextInFileAction : public TWMachineAction {
	TW_KIND(TWChangeTextInFileAction, TWMachineAction,
			"Replace some words with others, wherever they stand in a text file, such as the name in a project that was just copied.")

	String file;
	String find;
	String replace_with;
	StringName failed_event;

	String summary_default() const override {
		return vformat("In %s, change \"%s\" to \"%s\"", name_or(file.get_file()), find, replace_with);
	}

	// Answers with what went wrong, or with nothing.
	TW_BOUND(static String, change, const String &path, const String &find_words, const String &put) {
		return _problem_words(change_text(path, find_words, put), path, find_words);
	}
	TW_BOUND(static String, _problem_words, int32_t which, const String &path, const String &find_words);

	TW_WARNING(_warn_change, TWMachineBase *m, int32_t index, int32_t which, const String &path,
			const String &find_words) {
		if (which != CHANGE_DONE) {
			report_warning("Change Text In File: {problem}", m, index,
					{ { "problem", _problem_words(which, path, find_words) } });
		}
	}
};

String TWChangeTextInFileAction::_problem_words(int32_t which, const String &path, const String &find_words) {
	static constexpr const char *problems[] = { "", "it needs a file and the words to look for.",
		"there is no file at {path}.", "\"{words}\" is not in {file}.", "could not write to {path}." };
	return line_for(which, problems, { { "path", path }, { "words", find_words }, { "file", path.get_file() } });
}

static void change_file(Work<TWChangeTextInFileAction> &work) {
	const NamedPath named(work, work->file);
	const String path = file_place(named.filled);
	const String find = work->find;
	// Braces are filled in here but not in find, so a placeholder such as {title} can itself be
	// looked for in the file.
	const String put = fill_in(work->replace_with, work.machine, work.target());
	// A refused path never reaches change_text, so the file is not even opened. It is reported as
	// one that cannot be written.
	const bool is_refused = named.escapes() || is_the_games_own(path);
	const int32_t result = is_refused ? CHANGE_CANNOT_WRITE : change_text(path, find, put);
	// Success sends no event; a failure warns first and then sends failed_event.
	if (result != CHANGE_DONE) {
		TW_WARN(work, _warn_change, result, path, find);
		work.send(work->failed_event);
	}
}

static Variant change_text_helper(const Array &p_arguments) {
	// A wrong number of arguments logs an error and answers 1, the code for missing input.
	ERR_FAIL_COND_V(p_arguments.size() != 3, int(CHANGE_NEEDS_BOTH));
	return change_text(p_arguments[0], p_arguments[1], p_arguments[2]);
}

static const NativeHelperEntry change_text_entry("change_text_in_file", change_text_helper);

TW_DESCRIBE(TWChangeTextInFileAction) {
	kind.does_once<change_file>();

	TW_SETTING(file,
			"The file to change. A plain name such as notes.txt is looked for in the game's save folder. {name} drops a variable's value in.");
	TW_SETTING(find, "The words to look for, exactly as they are typed here.");
	TW_SETTING(replace_with, "What to put in their place. {name} drops a variable's value in.");
	TW_SETTING(failed_event,
			"Sent when the file or the words are not there, or the file cannot be written. It is left as it was then.");
}
