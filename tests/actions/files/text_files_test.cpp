// Read File, Write File and Change Text In File, and what all the kinds of the category show to the editor and scripts.

#include "computer.hpp"

using namespace godot;
using namespace test;

namespace {

constexpr const char *reads = "TWReadFileAction";
constexpr const char *writes = "TWWriteFileAction";
constexpr const char *changes = "TWChangeTextInFileAction";

} // namespace

TEST("File actions read as what they do, and their helpers count their arguments") {
	// The rows give what differs from the defaults. A text of 24 characters is shown whole, and
	// one of 25 is cut to its first 22 and the dots. In mode 1 an empty text still adds a line,
	// unless new_line is off as well.
	expect_captions({
			{ reads, { { "file", "res://a/credits.txt" } }, "text = the words in credits.txt" },
			{ reads, { { "store_in", "" } }, "(pick one) = the words in (pick one)" },
			{ writes, {}, "Empty notes.txt" },
			{ writes, { { "text", "123456789012345678901234" } }, "Write \"123456789012345678901234\" into notes.txt" },
			{ writes, { { "text", "1234567890123456789012345" }, { "mode", 1 } },
					U"Add \"1234567890123456789012…\" to the end of notes.txt" },
			{ writes, { { "mode", 1 } }, "Add a new line to the end of notes.txt" },
			{ writes, { { "mode", 1 }, { "new_line", false } }, "Add nothing to notes.txt" },
			{ changes, { { "find", "a" }, { "replace_with", "b" } }, "In (pick one), change \"a\" to \"b\"" },
			{ "TWCopyFolderAction", { { "from", "user://a" } }, "Copy user://a to (pick one)" },
			{ "TWMoveToBinAction", { { "path", "user://a" } }, "Move user://a to the Bin" },
			{ "TWChooseFolderAction", { { "store_in", "place" } }, "place = a folder the player chooses" },
			{ "TWRunProgramAction", { { "program", "/apps/Editor.app" } }, "Run Editor.app" },
	});
	CHECK_EQ(call_static(writes, "where", " saves/a.txt "), Variant("user://saves/a.txt"));

	// Has to exist before the calls, as it collects what they report.
	Reports reports;
	const std::pair<const char *, Variant> helpers[] = { { "file_where", "" }, { "change_text_in_file", 1 },
		{ "copy_folder", Array() }, { "program_at", "" }, { "bundle_of", "" } };
	for (const auto &[helper, answer] : helpers) {
		// Called with no arguments at all, a helper has to report that and still answer with a
		// value of its usual type, such as an empty Array for copy_folder.
		CHECK_EQ(call_static("TWMachineBase", "native_helper", helper, Array()), answer);
		CHECK(reports.take().contains("arguments.size()"));
	}
}

TEST("A file is written, added to, changed and read, and stays the file that it was") {
	const Computer computer;
	const fs::path file = computer.saves / "a/b/Ann.txt";
	const Properties variables = { { "name", "Ann" }, { "score", 7 }, { "text", "" } };
	// The spaces at both ends are not part of the file's name, while the hole in the middle is
	// filled with "Ann".
	const char *name = " a/b/{name}.txt ";
	// Adding to a file that doesn't exist makes it, with both folders above it. The line end comes
	// from new_line, which is on unless it is switched off.
	CHECK_EQ(outcome_of(writes, { { "file", name }, { "text", "a long first text" }, { "mode", 1 } }, variables), "");
	CHECK(text_of(file) == "a long first text\n");
	// Replaces the whole text, which is now "é 7". Adding " 7 7" without a line end gives "é 7 7
	// 7", and changing each 7 to the name gives the "é Ann Ann Ann" that is read below.
	CHECK_EQ(outcome_of(writes, { { "file", name }, { "text", U"é {score}" } }, variables), "");
	CHECK_EQ(outcome_of(
					 writes, { { "file", name }, { "text", " 7 7" }, { "mode", 1 }, { "new_line", false } }, variables),
			"");
	CHECK_EQ(outcome_of(changes, { { "file", name }, { "find", "7" }, { "replace_with", "{name}" } }, variables), "");
	{
		Trial reading(reads, { { "file", name } }, variables);
		CHECK_EQ(reading.outcome(), "");
		CHECK_EQ(value_in(reading.machine, "text"), Variant(U"é Ann Ann Ann"));
	}

	// Through a link, with the mark of its encoding and its line ends. The words to find have no holes.
	Computer::put(file, "\xEF\xBB\xBF{score}\r\n");
	// Gives the file a right to be run, which a newly made file wouldn't have, so that replacing
	// the file instead of writing into it would show at the end.
	fs::permissions(file, fs::perms::owner_all);
	fs::create_symlink(file, computer.saves / "link");
	// The same "{score}" is taken literally in find and filled in replace_with, so the braces in
	// the file turn into 7.
	CHECK_EQ(outcome_of(
					 changes, { { "file", "link" }, { "find", "{score}" }, { "replace_with", "{score}" } }, variables),
			"");
	// The text is in two pieces because "\xBF7" would be read as a single escape, 7 being a
	// hexadecimal digit too.
	CHECK(text_of(file) ==
			"\xEF\xBB\xBF"
			"7\r\n");
	CHECK_EQ(call_static(changes, "change", "user://link", "7", "8"), Variant(""));
	// Unlike the action, the static method doesn't look for a plain name in the save folder.
	CHECK_EQ(call_static(changes, "change", "link", "7", "8"), Variant("there is no file at link."));
	// No text is given, so this empties the file, and it has to do so through the link without
	// putting a file in its place.
	CHECK_EQ(outcome_of(writes, { { "file", "link" } }), "");
	CHECK(text_of(file).empty() && fs::is_symlink(computer.saves / "link"));
	CHECK(fs::status(file).permissions() == fs::perms::owner_all);
}

TEST("What can't be read, written or changed is told, by an event or in words") {
	const Computer computer;
	fs::create_directories(computer.saves / "folder");
	// The last two can't pass through a text unharmed: \xE9 alone is not valid UTF-8, and the zero
	// byte would end a C string. The length 7 is needed to get that byte and what follows into the
	// std::string.
	const std::pair<const char *, std::string> files[] = { { "plain", "one" }, { "latin", "one caf\xE9" },
		{ "zero", std::string("one\0two", 7) } };
	for (const auto &[name, bytes] : files) {
		Computer::put(computer.saves / name, bytes);
	}
	// Takes away the event that Trial sets. With no event to send, the action says in a warning
	// what went wrong.
	const std::pair<const char *, Variant> no_event = { "failed_event", "" };
	const struct {
		const char *kind;
		Properties settings;
		const char *begins;
	} cases[] = {
		{ reads, { { "file", "plain" }, { "store_in", "" } }, "Read File on Machine: Store In is empty" },
		{ reads, { { "file", "plain" }, { "store_in", "score" } },
				"Read File on Machine: score holds an int, and a file holds text, so score is left" },
		{ reads, {}, "[failed]Read File on Machine: there is no file picked" },
		{ reads, { { "file", "none" } }, "[failed]$" },
		{ reads, { { "file", "folder" }, no_event }, "Read File on Machine: there is no file at user://folder." },
		{ writes, { { "file", "user://logs/" } }, "[failed]Write File on Machine: there is no file named" },
		{ writes, { { "file", "res://a/b.txt" } },
				"[failed]Write File on Machine: res://a/b.txt is one of the game's own files" },
		{ writes, { { "file", "folder" } }, "[failed]$" },
		{ writes, { { "file", "folder" }, no_event },
				"Write File on Machine: user://folder could not be written (can't open file)." },
		{ changes, { { "file", "plain" } }, "[failed]Change Text In File: it needs a file and the words to look for." },
		{ changes, { { "file", "folder" }, { "find", "one" } },
				"[failed]Change Text In File: there is no file at user://folder." },
		{ changes, { { "file", "plain" }, { "find", "two" } },
				"[failed]Change Text In File: \"two\" is not in plain." },
		{ changes, { { "file", "latin" }, { "find", "one" } },
				"[failed]Change Text In File: could not write to user://latin." },
		{ changes, { { "file", "zero" }, { "find", "one" } },
				"[failed]Change Text In File: could not write to user://zero." },
	};
	for (const auto &[kind, settings, begins] : cases) {
		// The "$" marks the end. "[failed]$" therefore demands that nothing follows the event,
		// while rows without it compare just the beginning of a longer message.
		const String said = outcome_of(kind, settings, { { "text", "" }, { "score", 7 } }) + "$";
		CHECK_EQ(said.left(String(begins).length()), begins);
	}
	// "one" is in latin and zero as well, so the change could have been made, but writing them
	// back as text would have altered their other bytes.
	for (const auto &[name, bytes] : files) {
		CHECK(text_of(computer.saves / name) == bytes);
	}
	CHECK(fs::is_directory(computer.saves / "folder") && !fs::exists(computer.game / "a"));
}

TEST("A write that finds no room is a failure, and leaves the file as it was") {
	const Computer computer;
	// Already longer than the 1024 bytes allowed below, so even putting the old text back after a
	// failed write would not fit. It has to be written before the limit starts.
	const std::string old_text(2000, 'o');
	Computer::put(computer.saves / "long", old_text);
	Computer::put(computer.saves / "short", "old");
	const LittleRoom room(1024);
	// The engine only notices that the longer one doesn't fit.
	for (const int length : { 3000, 300000 }) {
		const String text = String("n").repeat(length);
		for (const char *file : { "short", "long", "new" }) {
			for (const int mode : { 0, 1 }) {
				// Without an event for the reason, the whole outcome is "[failed]", whether the
				// text replaces the old one or is added to it.
				CHECK_EQ(outcome_of(writes, { { "file", file }, { "text", text }, { "mode", mode } }), "[failed]");
			}
		}
		// Changing the one "l" in "old" makes the file grow past the limit, so a change can run
		// out of room like a write.
		CHECK_EQ(outcome_of(changes, { { "file", "short" }, { "find", "l" }, { "replace_with", text } }),
				"[failed]Change Text In File: could not write to user://short.");
		CHECK(text_of(computer.saves / "short") == "old" && text_of(computer.saves / "long") == old_text);
		// A failed write must not leave an empty or half-written file where there was none.
		CHECK(!fs::exists(computer.saves / "new"));
	}
}

TEST("A plain name stays in the save folder, whatever a player types") {
	const Computer computer;
	// The folder just above the save folder, where one ".." too many leads.
	const fs::path outside = computer.saves.parent_path();
	const String in_full = spelt(outside);
	fs::create_directories(computer.saves / "sub");
	const struct {
		String file;
		String typed_by_player;
		// Where that leads.
		fs::path place;
		bool is_allowed;
	} cases[] = {
		{ "../it.txt", "", outside, false },
		{ "..\\it.txt", "", outside, false },
		{ "sub/./../../it.txt", "", outside, false },
		{ "{name}.txt", "../it", outside, false },
		{ "{name}.txt", in_full.path_join("it"), outside, false },
		{ "{name}", "user://../it.txt", outside, false },
		{ "{name}/../it.txt", "user://", outside, false },
		{ "user://sub/{name}.txt", "..\\..\\it", outside, false },
		{ "user://sub/{name}.txt", "../it", computer.saves, false },
		{ "user://.{name}/it.txt", ".", outside, false },
		{ spelt(computer.saves / "{name}.txt"), "../it", outside, false },
		{ "sub/../it.txt", "", computer.saves, true },
		{ "{name}/it.txt", "sub", computer.saves / "sub", true },
		{ "user://../{name}.txt", "it", outside, true },
		{ in_full.path_join("it.txt"), "", outside, true },
		// A folder that the player chose.
		{ "{name}/it.txt", in_full, outside, true },
		{ "{name}it.txt", vformat("%s/", in_full), outside, true },
		{ "{name}/it.txt", "", outside, false },
	};
	for (const auto &[file, name, place, is_allowed] : cases) {
		// Put back for each case, as an allowed one changes it. A refused case has a real file to
		// find too, so "refused" can't just mean that nothing was there.
		Computer::put(place / "it.txt", "old");
		const Properties variables = { { "name", name }, { "text", "" } };
		String seen;
		{
			Trial reading(reads, { { "file", file }, { "failed_event", "" } }, variables);
			// With failed_event empty, a refusal comes as a warning with this ending. Otherwise
			// the text that was read is taken, which is "old".
			seen = reading.outcome().ends_with("could not be read.") ? "refused"
																	 : String(value_in(reading.machine, "text"));
		}
		seen += outcome_of(
				writes, { { "file", file }, { "text", "er" }, { "mode", 1 }, { "new_line", false } }, variables);
		// An allowed case has "older" by now, and changing "o" to "bo" makes it "bolder". The
		// first 8 characters are just "[failed]", without the reason after it.
		seen += outcome_of(changes, { { "file", file }, { "find", "o" }, { "replace_with", "bo" } }, variables).left(8);
		seen += vformat(" %s", text_of(place / "it.txt").c_str());
		// Allowed, the write and the change say nothing, which leaves "old" and " bolder".
		// Refused, the three answers are "refused", "[failed]" and "[failed]", and the file still
		// holds "old".
		CHECK_EQ(vformat("%s with %s: %s", file, name, seen),
				vformat("%s with %s: %s", file, name, is_allowed ? "old bolder" : "refused[failed][failed] old"));
	}
}
