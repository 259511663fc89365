// Files and folders, patterns and pictures.

#include "support/test.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/reg_ex.hpp>

#include <fstream>
#include <string>

using namespace godot;

TEST("Files are written, added to and read, and errors can be asked for") {
	const String path = "user://notes.txt";
	// READ_WRITE does not create a missing file, while WRITE below does.
	CHECK(FileAccess::open(path, FileAccess::READ_WRITE).is_null());
	CHECK_EQ(FileAccess::get_open_error(), ERR_FILE_NOT_FOUND);
	Ref<FileAccess> file = FileAccess::open(path, FileAccess::WRITE);
	REQUIRE(file.is_valid());
	CHECK(file->store_string(String::utf8("héllo\n")));
	file->close();
	file = FileAccess::open(path, FileAccess::READ_WRITE);
	// READ_WRITE keeps the contents but starts at the beginning, so without this step "again"
	// would overwrite "héllo".
	file->seek_end();
	CHECK(file->store_string("again"));
	// The whole text comes back although the position is at the end.
	CHECK_EQ(file->get_as_text(), String::utf8("héllo\nagain"));
	file->close();
	CHECK_EQ(FileAccess::get_file_as_string(path), String::utf8("héllo\nagain"));
	// A missing file reads like an empty one. Only the open error tells them apart.
	CHECK_EQ(FileAccess::get_file_as_string("user://none.txt"), "");
	CHECK_EQ(FileAccess::get_open_error(), ERR_FILE_NOT_FOUND);
	CHECK(FileAccess::file_exists(path) && !FileAccess::file_exists("user://"));
	CHECK(FileAccess::open("user://", FileAccess::READ).is_null());
}

TEST("Folders are made, listed by name, copied from and emptied") {
	CHECK_EQ(DirAccess::make_dir_recursive_absolute("user://a/b/c"), OK);
	CHECK_EQ(DirAccess::make_dir_recursive_absolute("user://a/b/c"), OK);
	// The names are out of order on purpose of the sorted lists below, and each file holds its own
	// path, which shows later whose contents a copy has.
	for (const char *name : { "user://a/two.txt", "user://a/.hidden", "user://a/one.txt" }) {
		FileAccess::open(name, FileAccess::WRITE)->store_string(name);
	}
	// A file already has this name, and the answer is OK all the same. No folder comes of it, as
	// the list of folders below shows.
	CHECK_EQ(DirAccess::make_dir_recursive_absolute("user://a/one.txt"), OK);
	const Ref<DirAccess> folder = DirAccess::open("user://a");
	REQUIRE(folder.is_valid());
	CHECK_EQ(folder->get_files(), PackedStringArray({ "one.txt", "two.txt" }));
	CHECK_EQ(folder->get_directories(), PackedStringArray({ "b" }));
	folder->set_include_hidden(true);
	CHECK_EQ(folder->get_files(), PackedStringArray({ ".hidden", "one.txt", "two.txt" }));
	CHECK_EQ(folder->copy("user://a/one.txt", "user://a/two.txt"), OK);
	CHECK_EQ(FileAccess::get_file_as_string("user://a/two.txt"), "user://a/one.txt");
	// The missing source is noticed before the target is touched, which keeps its contents.
	CHECK_EQ(folder->copy("user://a/none.txt", "user://a/two.txt"), ERR_FILE_NOT_FOUND);
	CHECK_EQ(FileAccess::get_file_as_string("user://a/two.txt"), "user://a/one.txt");
	CHECK_EQ(folder->copy("user://a/two.txt", "user://a/two.txt"), ERR_INVALID_PARAMETER);
	// This is the same file spelt differently, with a backslash and a step back. It gets past the
	// check for equal paths, and the copy says OK but leaves the file empty.
	CHECK_EQ(folder->copy("user://a/two.txt", "user://a/b\\../two.txt"), OK);
	CHECK_EQ(FileAccess::get_size("user://a/two.txt"), 0);
	// A folder with something in it is not removed, and removing c leaves its parent b in place.
	CHECK(DirAccess::remove_absolute("user://a") != OK);
	CHECK_EQ(DirAccess::remove_absolute("user://a/b/c"), OK);
	CHECK(!DirAccess::dir_exists_absolute("user://a/b/c") && DirAccess::dir_exists_absolute("user://a/b"));
	CHECK(DirAccess::open("user://none").is_null());
}

TEST("Paths lose a step above their root, and programs fail as quietly as the engine's") {
	const std::pair<const char *, const char *> paths[] = { { "user://a/../../b", "user://b" }, { "/a/../..", "/" },
		{ "a/../../b", "../b" }, { "res://../b", "res://../b" }, { "C:\\a\\..\\b", "C:/b" } };
	for (const auto &[path, simple] : paths) {
		CHECK_EQ(String(path).simplify_path(), simple);
	}
	OS *os = OS::get_singleton();
	// Being const does not stop execute() from filling it, since an Array refers to shared
	// contents.
	const Array output;
	// The arguments pass through a shell inside double quotes: $(echo a) is run and becomes a,
	// while the two blanks in "b  c" survive.
	CHECK_EQ(os->execute("echo", PackedStringArray({ "$(echo a)", "b  c" }), output), 0);
	CHECK_EQ(output, Array::make("a b  c\n"));
	// 127 is the shell's code for a command that it can't find.
	CHECK_EQ(os->execute("/no/such/program", PackedStringArray()), 127);
	CHECK(os->create_process("/no/such/program", PackedStringArray()) > 0);
}

TEST("Patterns find, collect and replace") {
	// "x*" also matches nothing at all: in "axb" before the a, after the x and at the end, besides
	// the x itself, which makes four matches. In the second row the digits of 1.5 are left out, as
	// each has a dot beside it.
	const struct {
		const char *pattern;
		const char *subject;
		PackedStringArray found;
		const char *replaced; // Every match by <$0>.
	} cases[] = {
		{ "\\d+", "a1b22", { "1", "22" }, "a<1>b<22>" },
		{ "(?<![\\d.])\\d+(?![\\d.])", "1.5 and 7", { "7" }, "1.5 and <7>" },
		{ "x*", "axb", { "", "x", "", "" }, "<>a<x><>b<>" },
		{ "none", "some", {}, "some" },
		{ "[é-ü]", "fünf", { "ü" }, "f<ü>nf" },
	};
	for (const auto &[pattern, subject, found, replaced] : cases) {
		const Ref<RegEx> expression = RegEx::create_from_string(String::utf8(pattern));
		REQUIRE(expression->is_valid());
		PackedStringArray strings;
		for (const Ref<RegExMatch> match : expression->search_all(String::utf8(subject))) {
			strings.push_back(match->get_string());
		}
		// The count is compared here. The matched text itself is seen between the angle brackets
		// of the replaced string.
		CHECK_EQ(strings.size(), found.size());
		CHECK_EQ(expression->sub(String::utf8(subject), "<$0>", true), String::utf8(replaced));
	}
	const Ref<RegExMatch> match = RegEx::create_from_string("(?<key>\\w+)=(\\w+)?")->search("  a= ");
	REQUIRE(match.is_valid());
	CHECK_EQ(match->get_string("key"), "a");
	// The second group is optional and took no part in the match, which reads as an empty string.
	CHECK_EQ(match->get_string(2), "");
	CHECK_EQ(match->get_string(), "a=");
	CHECK(!RegEx::create_from_string("(", false)->is_valid());
}

TEST("A picture is saved as PNG") {
	PackedByteArray pixels;
	pixels.resize(2 * 1 * 4);
	pixels.fill(255);
	const Ref<Image> image = Image::create_from_data(2, 1, false, Image::FORMAT_RGBA8, pixels);
	REQUIRE(image.is_valid());
	CHECK_EQ(image->save_png("user://shot.png"), OK);
	std::ifstream file(ProjectSettings::get_singleton()->globalize_path("user://shot.png").utf8().get_data());
	std::string start(20, 0);
	file.read(start.data(), 20);
	CHECK(start.substr(1, 3) == "PNG");
	// After the 8 bytes of signature and the 8 that open the first chunk comes the width in four
	// bytes, highest first. Byte 19 is its lowest, and the picture is 2 wide.
	CHECK_EQ(int(start[19]), 2);
}
