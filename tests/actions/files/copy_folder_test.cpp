/*
 * Copies real files in the scratch folder that Computer sets up, so it must exist before a path is
 * made or a copy starts. The shorter tests run a machine with a single copy action until it
 * finishes and compare its events and warnings as one string, so a stray warning fails them as
 * well. Two checks call the static copy and the native helper instead. The later tests need a copy
 * that is still running while they look at it, so they build a folder of links that reads as far
 * more files than are on disk.
 */
#include "computer.hpp"

#include <pthread.h>
#include <sys/stat.h>

using namespace godot;
using namespace test;

namespace {

constexpr const char *copies = "TWCopyFolderAction";

String outcome_of_copy(const String &p_from, const String &p_to, bool p_only_if_new = false) {
	return outcome_of(
			copies, { { "from", p_from }, { "to", p_to }, { "only_if_new", p_only_if_new } }, { { "name", "../.." } });
}

// Ten times as many files for every level, out of a few real ones. Answers with where the last one lies in a copy.
fs::path make_big_folder(const fs::path &p_folder, int p_levels) {
	// The next level is a sibling, not a child: for "big" and 3 levels the real folders are big,
	// big_ and big__. Ten links in each of the first two and ten files in the last read as 10 * 10
	// * 10 = 1000 files. The links are made before the folder they point at, which a symbolic link
	// allows.
	const fs::path below = p_folder.string() + "_";
	fs::create_directories(p_folder);
	for (int i = 0; i < 10; i++) {
		if (p_levels > 1) {
			fs::create_directory_symlink(below, p_folder / std::to_string(i));
		} else {
			Computer::put(p_folder / std::to_string(i), "words");
		}
	}
	// Three levels give "9/9/9", relative, so that a test can put its own target in front.
	return p_levels > 1 ? "9" / make_big_folder(below, p_levels - 1) : fs::path("9");
}

// Counts folders as well as files, at any depth. The iterator doesn't follow links to folders, so
// a link counts as one entry.
int64_t count_in(const fs::path &p_folder) {
	return std::distance(fs::recursive_directory_iterator(p_folder), fs::recursive_directory_iterator());
}

} // namespace

TEST("A folder is copied with all that is in it, and what goes wrong is told") {
	const Computer computer;
	const fs::path &saves = computer.saves;
	Computer::put(saves / "a/.hidden", "hidden");
	Computer::put(saves / "a/sub/one", "one");
	fs::create_directories(saves / "a/empty");
	Computer::put(computer.home / "far/two", "two");
	fs::create_directory_symlink(computer.home / "far", saves / "a/link");
	// The target's name begins with the source's, so comparing the paths as mere text would take
	// "ab" for something inside "a". It also has a file to be replaced and one to be left alone.
	Computer::put(saves / "ab/sub/one", "an older one");
	Computer::put(saves / "ab/own", "own");
	Computer::put(saves / "file", "file");
	{
		Trial copy(copies,
				{ { "from", "user://{name}" }, { "to", "user://ab" }, { "only_if_new", false },
						{ "store_problem_in", "problem" } },
				{ { "name", "a" }, { "problem", "none" } });
		// Entering the tree starts the copy but doesn't wait for it.
		CHECK(!copy.is_finished());
		CHECK_EQ(copy.outcome(), "[done]");
		// Success leaves the variable as it was, so a machine can't take an empty text for the
		// sign that all went well.
		CHECK_EQ(value_in(copy.machine, "problem"), Variant("none"));
	}
	CHECK(text_of(saves / "ab/.hidden") == "hidden" && text_of(saves / "ab/sub/one") == "one");
	CHECK(text_of(saves / "ab/own") == "own" && fs::is_directory(saves / "ab/empty"));
	// What a link leads to is copied as a real folder, so the copy doesn't depend on the place
	// that the link points at.
	CHECK(text_of(saves / "ab/link/two") == "two" && !fs::is_symlink(saves / "ab/link"));
	{
		Trial copy(copies, { { "from", "user://file" }, { "to", "user://b" }, { "store_problem_in", "problem" } },
				{ { "problem", "" } });
		CHECK_EQ(copy.outcome(), "[failed]Copy Folder: there is no folder at user://file.");
		CHECK_EQ(value_in(copy.machine, "problem"), Variant("there is no folder at user://file."));
	}
	// Other outcomes keep their full text, so a "[done]" where a failure is due still shows in the
	// comparison.
	const auto problem_of = [](const String &said) { return said.trim_prefix("[failed]Copy Folder: "); };
	CHECK_EQ(problem_of(outcome_of_copy("user://a", "")), "it needs both a folder to copy and a place to put it.");
	CHECK_EQ(problem_of(outcome_of_copy("user://a", "user://ab", true)), "there is already something at user://ab.");
	CHECK_EQ(
			problem_of(outcome_of_copy("user://a", "user://file", true)), "there is already something at user://file.");
	CHECK_EQ(problem_of(outcome_of_copy("user://a/empty", "user://file")), "could not make the folder user://file.");
	// The last of the three dots is the full stop of the sentence; the path itself ends in "/..".
	CHECK_EQ(problem_of(outcome_of_copy("user://a/{name}", "user://b")), "could not open user://a/../...");
	CHECK_EQ(problem_of(outcome_of_copy("user://a", "user://a/{name}")), "could not make the folder user://a/../...");
	// Reading it would wait for ever.
	mkfifo((saves / "a/empty/pipe").c_str(), 0600);
	CHECK_EQ(problem_of(outcome_of_copy("user://a/empty", "user://b")), "could not copy pipe.");

	CHECK_EQ(call_static(copies, "copy", "user://a/sub", "beside", true), Variant(""));
	CHECK(text_of(computer.game / "beside/one") == "one");
	// Relies on the call above having made "beside": with true as the last argument, a target that
	// exists is refused. The helper answers with a number and the path, not with a sentence.
	CHECK_EQ(call_static("TWMachineBase", "native_helper", "copy_folder", Array::make("user://a", "beside", true)),
			Variant(Array::make(3, "beside")));
	{
		// The file has to be written before the limit is set, since the limit holds for the test's
		// own writes too. 3000 bytes don't fit into 1024, so the copy breaks off in the middle of
		// the file.
		Computer::put(saves / "big/long", std::string(3000, 'l'));
		const LittleRoom room(1024);
		CHECK_EQ(problem_of(outcome_of_copy("user://big", "user://c")), "could not copy long.");
	}

	pthread_attr_t too_big;
	pthread_attr_init(&too_big);
	// No thread can get a stack of 2^60 bytes, so the copy can't even start, and the message names
	// the whole folder instead of a file. Nothing here puts the old default back, so a step that
	// needs a thread has to come before this one.
	pthread_attr_setstacksize(&too_big, size_t(1) << 60);
	pthread_setattr_default_np(&too_big);
	CHECK_EQ(problem_of(outcome_of_copy("user://a/sub", "user://d")), "could not copy user://a/sub.");
}

TEST("No spelling and no link copies a folder into itself, or a file onto itself") {
	const Computer computer;
	const fs::path &saves = computer.saves;
	Computer::put(saves / "a/sub/one", "one");
	fs::create_directory_symlink("a/sub", saves / "to_sub");
	fs::create_directory_symlink(saves, computer.game / "saves");
	for (const char *folder : { "round", "ahead", "back" }) {
		fs::create_directories(saves / folder);
	}
	// This link leads back to the folder that it is in, so following it would go round without
	// end.
	fs::create_directory_symlink(".", saves / "round/again");
	fs::create_directory_symlink(computer.home, saves / "ahead/home");
	// Copying "a" into "back" would write a/sub through this link, onto the very files being read.
	fs::create_directory_symlink("../a/sub", saves / "back/sub");
	const std::pair<String, String> into_itself[] = {
		{ "user://a", "user://a" },
		{ "user://", "user://backup" },
		{ "user://a", spelt(saves / "a/new/deeper") },
		{ spelt(saves / "a/"), "user://round/../a/./new" },
		{ "user://a", "user://a\\new" },
		{ "user://a", "saves/a/new" },
		{ "user://a", "user://to_sub/new" },
		{ "user://a", "user://to_sub/../new" },
		{ "user://to_sub", "user://a/sub/new" },
		{ "user://round", "user://copy" },
		{ "user://ahead", spelt(computer.home / "copy") },
		{ "user://a", "user://back" },
	};
	for (const auto &[from, to] : into_itself) {
		CHECK_EQ(vformat("%s: %s", to, outcome_of_copy(from, to)),
				vformat("%s: [failed]Copy Folder: a folder cannot be copied into itself.", to));
	}
	fs::create_directories(saves / "soft");
	// Neither target folder lies in the source, so the folders alone give no warning. Opening
	// "one" for writing would empty the source, through the link or through the second name of the
	// same file.
	fs::create_symlink("../a/sub/one", saves / "soft/one");
	fs::create_directories(saves / "hard");
	fs::create_hard_link(saves / "a/sub/one", saves / "hard/one");
	for (const char *to : { "user://soft", "user://hard" }) {
		CHECK_EQ(outcome_of_copy("user://a/sub", to), "[failed]Copy Folder: could not copy one.");
	}
	// Two entries are a/sub and a/sub/one. A third would be a folder that a refused copy had made
	// before it noticed.
	CHECK(text_of(saves / "a/sub/one") == "one" && count_in(saves / "a") == 2);
}

TEST("A copy goes on to its end without its state or its machine, and says nothing") {
	const Computer computer;
	const fs::path last = make_big_folder(computer.saves / "big", 3);
	for (const bool is_freed : { false, true }) {
		// A target of its own for either round, or the second would find the last file of the
		// first.
		const fs::path target = computer.saves / (is_freed ? "freed" : "left");
		Trial copy(copies, { { "from", "user://big" }, { "to", spelt(target) } });
		if (is_freed) {
			memdelete(copy.machine);
		} else {
			copy.machine->call("send_event", "leave");
		}
		CHECK(play_until([&] { return fs::exists(target / last); }));
		// Gives a late answer some frames to arrive before the silence is checked.
		play(5);
		CHECK_EQ(copy.said(), "");
	}
}

TEST("Copies in states side by side each get their own answer") {
	const Computer computer;
	make_big_folder(computer.saves / "big", 2);
	Array groups;
	for (const char *name : { "One", "Two", "Left" }) {
		const Ref<Resource> copy = resource(
				copies, { { "from", "user://big" }, { "to", vformat("user://%s", name) }, { "done_event", name } });
		// Has to be a variable: the pointers from get_data() below are good only as long as this
		// lives.
		const CharString after = vformat("%s done", name).utf8();
		const Array states =
				Array::make(state(name, { { name, after.get_data() } }, { { "actions", Array::make(copy) } }),
						state(after.get_data()));
		groups.push_back(resource("TWMachineParallelState", { { "states", states } }));
	}
	Node *running = in_tree(machine(design(Array::make(state("All", {}, { { "parallel_states", groups } })))));
	// Moves the third group on by hand while its copy may still be running, so an answer for a
	// state already left mustn't keep the other two from theirs.
	running->call("send_event", "Left");
	const auto is_in = [&](const char *name) {
		return bool(running->call("is_in_state", running->call("find_state", name)));
	};
	CHECK(play_until([&] { return is_in("One done") && is_in("Two done"); }));
}

TEST("Frames go on during a copy, and quitting stops it") {
	const Computer computer;
	const fs::path last = make_big_folder(computer.saves / "huge", 7);
	const fs::path target = computer.saves / "copy";
	Node *running = doing(copies, { { "from", "user://huge" }, { "to", "user://copy" } });
	// Seven levels put the files seven names deep, so this path of six is still a folder. It shows
	// that the copy has got down to the lowest level.
	CHECK(play_until([&] { return fs::exists(target / "0/0/0/0/0/1"); }));
	CHECK(!running->call("is_finished", 0));
	// The whole would take far longer than a test may.
	CHECK(!fs::exists(target / last));
}
