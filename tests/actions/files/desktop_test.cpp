// Move To Bin, Choose Folder and Run Program.

#include "computer.hpp"

#include <godot_cpp/classes/file_dialog.hpp>

using namespace godot;
using namespace test;

namespace {

// An empty bin and an open program alike come back as text: "[done]" alone for a move, or
// "[failed]" and the reason.
String outcome_of_binning(const String &p_path) {
	return outcome_of("TWMoveToBinAction", { { "path", p_path } }, { { "name", "../other" } });
}

// Looks among the direct children of the root, where the dialog outlives the machine that asked
// for it. Null when none is open, which the tests also use to check that it has gone.
FileDialog *open_dialog() {
	for (const Variant &child : tree()->get_root()->get_children()) {
		if (FileDialog *dialog = Object::cast_to<FileDialog>(child)) {
			return dialog;
		}
	}
	return nullptr;
}

} // namespace

TEST("Files and folders go to the bin, unless a program works in them") {
	const Computer computer;
	// "bus" is how "busy" begins, so a program at work in busy must not hold back bus.
	for (const char *file : { "busy/deep/file", "bus/file", "nameless/file", "other/file" }) {
		Computer::put(computer.saves / file, "words");
	}
	Computer::put(computer.game / "old/file", "words");
	fs::create_directory_symlink("busy", computer.saves / "link");
	CHECK_EQ(outcome_of_binning(" res://old/ "), "[done]");
	CHECK(text_of(computer.bin / "old/file") == "words" && !fs::exists(computer.game / "old"));

	const std::string saves = computer.saves;
	// Stands in for lsof and answers to exactly these arguments. In its output p starts a process,
	// c is its command and n its folder. The first process has no command, so the message has to
	// do without a name. The second works in "/", above everything here, and that must not count
	// as working in the folders below.
	Computer::put_program(computer.disk / "programs/lsof",
			"[ \"$*\" = '-a -d cwd -Fcn' ] && printf \"p1\\nn" + saves +
					"/nameless\\np2\\ncvim\\nn/\\np3\\nczsh\\nfcwd\\nn" + saves + "/busy/deep\\n\"");
	const std::pair<const char *, String> cases[] = {
		{ "", "it needs a file or folder to move." },
		{ "user://none", vformat("there is nothing at %s.", spelt(computer.saves / "none")) },
		{ "user://busy", "busy is open in zsh. Close it there first, then try again." },
		{ "user://link/deep", "deep is open in zsh. Close it there first, then try again." },
		{ "user://nameless", "nameless is open in another program. Close it there first, then try again." },
		{ "user://bus/{name}",
				vformat("the computer would not move %s to the Bin. It may be open somewhere else, or not yours to move.",
						spelt(computer.saves / "bus/../other")) },
	};
	for (const auto &[path, problem] : cases) {
		// The reason goes to two places, the warning and the variable, and the variable gets it
		// without the name of the action.
		Trial binning("TWMoveToBinAction", { { "path", path }, { "store_problem_in", "problem" } },
				{ { "problem", "" }, { "name", "../other" } });
		CHECK_EQ(binning.outcome(), "[failed]Move To Bin: " + problem);
		CHECK_EQ(value_in(binning.machine, "problem"), Variant(problem));
	}
	// Resource has a get_path of its own, for the file it was loaded from. On this action the name
	// must answer with the setting, as it was written.
	CHECK_EQ(resource("TWMoveToBinAction", { { "path", "user://busy" } })->call("get_path"), Variant("user://busy"));
	// A player who leaves the name out doesn't get rid of the folder that it would be in.
	for (const char *name : { "", " ", ".", "./" }) {
		for (const char *path : { "user://bus/{name}", "user://bus/{name}/" }) {
			CHECK(outcome_of("TWMoveToBinAction", { { "path", path } }, { { "name", name } }).begins_with("[failed]"));
		}
	}
	// The same path with a real name works, so the refusals above were due to the name and not to
	// the folder.
	CHECK_EQ(outcome_of("TWMoveToBinAction", { { "path", "user://bus/{name}" } }, { { "name", "file" } }), "[done]");
	// A file may go although a program works in the folder around it. A link goes as a link,
	// although the folder that it leads to is in use.
	for (const char *path : { "user://bus", "user://busy/deep/file", "user://link" }) {
		CHECK_EQ(outcome_of_binning(path), "[done]");
	}
	CHECK(fs::is_symlink(computer.bin / "link") && fs::exists(computer.saves / "busy/deep") &&
			fs::exists(computer.bin / "bus"));

	// Takes away what was moved so far, so it has to follow the checks on the bin. With a file in
	// place of its parent, the folder for the bin can't be made.
	fs::remove_all(computer.bin.parent_path());
	Computer::put(computer.bin.parent_path(), "A file where the bin should be.");
	CHECK(outcome_of_binning("user://other").contains("the computer would not move"));
}

TEST("No spelling moves the home folder, the documents or the game to the bin") {
	const Computer computer;
	const String home = spelt(computer.home);
	fs::create_directory_symlink(computer.home / "papers", computer.saves / "papers");
	fs::create_directory_symlink(computer.home.parent_path(), computer.saves / "users");
	// These folders have to exist, or the paths below could be refused merely because nothing is
	// there.
	fs::create_directories(computer.game / "C:");
	fs::create_directories(computer.game / "sub");
	const auto expect_refusal = [&](const String &path) {
		const String said = outcome_of_binning(path);
		// The words before " is never " are cut off, as they name the place in a spelling of their
		// own. The path in front of both sides tells which case failed.
		CHECK_EQ(vformat("%s: %s", path, said.get_slice(" is never ", 1)),
				vformat("%s: moved to the Bin, as it holds far more than one thing.", path));
	};
	// Besides the home folder in many spellings, this has the folders around it and those that
	// hold the documents: moving a parent would take them along.
	for (const char *end : { "", "/", "/.", "\\", "//./", "/papers/..", "\\papers\\..", "/..", "/../player",
				 "/papers/documents", "/papers" }) {
		expect_refusal(vformat("%s%s", home, end));
	}
	for (const char *path : { "user://papers/..", "user://papers/documents", "user://users/player", "res://",
				 "res://sub/..", "res://..", ".", "../game", "C:\\" }) {
		expect_refusal(path);
	}
	expect_refusal("/" + home);
	expect_refusal(spelt(computer.disk));

	// As other systems name it.
	unsetenv("HOME");
	setenv("XDG_CONFIG_HOME", computer.disk.c_str(), 1);
	// The same folder, now named by another variable and with backslashes. The environment belongs
	// to the whole process and isn't put back, so this stays at the end.
	setenv("USERPROFILE", home.replace("/", "\\").utf8().get_data(), 1);
	expect_refusal(home);
	CHECK(!fs::exists(computer.bin) && fs::exists(computer.home / "papers/documents"));
}

TEST("The player chooses a folder or doesn't, also while the game is paused") {
	const Computer computer;
	const String home = spelt(computer.home);
	const Properties variables = { { "place", home } };
	// The hole in start_in is filled and the one in the title is not, as the check of the title
	// below expects.
	const Properties settings = { { "title", "Where {place}?" }, { "start_in", "{place}" }, { "store_in", "place" } };
	{
		Trial choice("TWChooseFolderAction", settings, variables);
		// Paused before the first frame, so the dialog has to open and take input while the tree
		// stands still.
		tree()->set_pause(true);
		play(2);
		FileDialog *dialog = open_dialog();
		REQUIRE(dialog);
		CHECK(dialog->is_visible() && dialog->can_process() && !choice.is_finished());
		CHECK(dialog->get_title() == "Where {place}?" && dialog->get_current_dir() == home);
		CHECK(dialog->get_file_mode() == FileDialog::FILE_MODE_OPEN_DIR &&
				dialog->get_access() == FileDialog::ACCESS_FILESYSTEM);
		// Closing comes right after choosing, and the first answer has to win: "[chosen]" with no
		// "[cancelled]" behind it. The machine takes it up when the pause is over.
		dialog->emit_signal("dir_selected", "/picked");
		dialog->notification(Node::NOTIFICATION_WM_CLOSE_REQUEST);
		play();
		CHECK(!choice.is_finished());
		tree()->set_pause(false);
		CHECK_EQ(choice.outcome(), "[chosen]");
		CHECK_EQ(value_in(choice.machine, "place"), Variant("/picked"));
		play();
		CHECK(!open_dialog());
	}
	for (const auto &[place, shown] :
			{ std::pair("/no/such/folder", spelt(computer.game)), std::pair("user://", spelt(computer.saves)) }) {
		Trial choice("TWChooseFolderAction", settings, { { "place", place } });
		play();
		REQUIRE(open_dialog());
		CHECK_EQ(open_dialog()->get_current_dir(), shown);
		open_dialog()->notification(Node::NOTIFICATION_WM_CLOSE_REQUEST);
		CHECK_EQ(choice.outcome(), "[cancelled]");
		CHECK_EQ(value_in(choice.machine, "place"), Variant(place));
		play();
	}
	for (const bool is_freed : { false, true }) {
		Trial choice("TWChooseFolderAction", settings, variables);
		play();
		FileDialog *dialog = open_dialog();
		REQUIRE(dialog);
		if (is_freed) {
			memdelete(choice.machine);
		} else {
			choice.machine->call("send_event", "leave");
		}
		// No frame may be played between leaving the state and this line, as the dialog could be
		// gone after it.
		dialog->emit_signal("dir_selected", "/too late");
		play();
		// is_freed has to come first: it keeps value_in from touching a machine that was deleted.
		CHECK(!open_dialog() && (is_freed || value_in(choice.machine, "place") == Variant(home)));
		CHECK_EQ(choice.said(), "");
	}
}

TEST("A program is started with its arguments as they are") {
	constexpr const char *runs = "TWRunProgramAction";
	const Computer computer;
	const fs::path app = computer.disk / "Tool.app";
	const fs::path tool = app / "Contents/MacOS/tool";
	// Puts each argument in its own brackets, so one that was split or joined on the way would
	// show. The file lands in the working folder.
	Computer::put_program(tool, "printf '<%s>' \"$@\" > told");
	// It lies on PATH, yet the bare name "command" is refused below: programs aren't searched for
	// there.
	Computer::put_program(computer.disk / "programs/command", "");
	fs::create_directories(computer.game / "Empty.app");
	const std::pair<const char *, Variant> arguments = { "arguments", Array::make("a b", "{name}") };
	// A shell would end the quotes, start a new command and run the brackets. Here it has to
	// arrive as plain characters.
	const Properties variables = { { "name", "\"; $(x)" } };
	CHECK_EQ(outcome_of(runs, { { "program", spelt(app) }, arguments }, variables), "[started]");
	// "[started]" doesn't wait for the program to end, so its file may come some frames later.
	CHECK(play_until([&] { return text_of(computer.game / "told") == "<a b><\"; $(x)>"; }));
	CHECK_EQ(outcome_of(runs, { { "program", "command" } }), "[failed]Run Program: could not start command.");
	CHECK_EQ(outcome_of(runs, { { "program", "Empty.app" } }),
			"[failed]Run Program: could not start a program with no path.");
	CHECK_EQ(call_static(runs, "_bundle_of", "/apps/tool"), Variant(""));
}
