// Knowledge runs one way through src/. What a file includes tells what it knows.

#include "support/jobs.hpp"
#include "support/test.hpp"

#include <map>
#include <set>
#include <sstream>

namespace fs = std::filesystem;

namespace {

// Two levels up from this file and then into src, from the path that the compiler was given.
const fs::path sources = fs::path(__FILE__).parent_path().parent_path() / "src";

// What each room may include besides itself. Nothing is inherited from the rooms listed, so each
// set has to be written out in full.
const std::map<std::string, std::set<std::string>> rooms_below = {
	{ "base", {} },
	{ "design", { "base" } },
	{ "editor", { "base", "design" } },
	{ "machine", { "base", "design" } },
	{ "kind", { "base", "design", "editor", "machine" } },
	{ "toolbox", { "base", "design", "editor", "machine", "kind" } },
	{ "conditions", { "base", "design", "editor", "machine", "kind", "toolbox" } },
	{ "actions", { "base", "design", "editor", "machine", "kind", "toolbox", "conditions" } },
};

// The two bases are what scripts see, so they forward to the rooms above them.
const std::set<std::string> the_two_bases = { "design/action", "design/action_binding", "design/condition",
	"design/hooks" };

// Both paths are below src/.
struct Include {
	fs::path file;
	fs::path included;
};

// The first part of the path: "design/action.hpp" is in "design".
std::string room_of(const fs::path &p_file) {
	return *p_file.begin();
}

std::vector<Include> all_includes() {
	const std::string opening = "#include \"";
	std::vector<Include> includes;
	for (const fs::directory_entry &entry : fs::recursive_directory_iterator(sources)) {
		const fs::path file = entry.path().lexically_relative(sources);
		// The entry registers them all.
		if (!entry.is_regular_file() || !file.has_parent_path()) {
			continue;
		}
		std::istringstream lines(test::text_of(entry.path()));
		for (std::string line; std::getline(lines, line);) {
			// Only a line that begins with the quoted form counts; angle brackets and indented
			// includes are passed over.
			if (line.rfind(opening, 0) == 0) {
				const fs::path named = line.substr(opening.size(), line.find('"', opening.size()) - opening.size());
				// Looks beside the including file first, as a compiler does: "../base/a.hpp" named
				// in "design/b.cpp" becomes "base/a.hpp". What isn't found there is taken as a
				// path below src/.
				const fs::path beside = (file.parent_path() / named).lexically_normal();
				includes.push_back({ file, fs::exists(sources / beside) ? beside : named });
			}
		}
	}
	return includes;
}

// Each kind that the file has the class of, with the class that it extends.
std::map<std::string, std::string> kinds_in(const fs::path &p_file) {
	// The tab belongs to the search, so the macro's name after a space isn't taken for a class.
	const std::string opening = "\tTW_KIND(";
	const std::string text = test::text_of(sources / p_file);
	std::map<std::string, std::string> kinds;
	for (size_t at = text.find(opening); at != std::string::npos; at = text.find(opening, at)) {
		// Moves past the match; otherwise the next search would find the same one for ever.
		at += opening.size();
		const size_t comma = text.find(", ", at);
		// From "A, B, C" this stores B under A. The parent ends at the next comma, so a third
		// argument has to follow it.
		kinds[text.substr(at, comma - at)] = text.substr(comma + 2, text.find(',', comma + 1) - comma - 2);
	}
	return kinds;
}

// One kind in the file whose parent is declared in the included file is enough.
bool extends_what_it_includes(const Include &p_include) {
	const std::map<std::string, std::string> offered = kinds_in(p_include.included);
	for (const auto &[kind, parent] : kinds_in(p_include.file)) {
		if (offered.count(parent)) {
			return true;
		}
	}
	return false;
}

// Counts a failure and returns, so one run lists each include that breaks a rule.
void refuse(const Include &p_include, const char *p_why) {
	test::fail(__FILE__, __LINE__,
			godot::vformat("src/%s includes %s: %s", p_include.file.c_str(), p_include.included.c_str(), p_why));
}

} // namespace

TEST("Only the two bases know of the rooms above their own") {
	const std::vector<Include> includes = all_includes();
	CHECK(!includes.empty());
	for (const Include &include : includes) {
		const std::string from = room_of(include.file);
		const std::string to = room_of(include.included);
		// Without the extension, header and source count alike. Such a file may reach "kind" and
		// what lies below it, "editor" for example, but not "toolbox".
		const bool is_a_base = the_two_bases.count(fs::path(include.file).replace_extension());
		// Has to come first, as at() throws for a folder that isn't in the map.
		if (!rooms_below.count(from)) {
			refuse(include, "its folder has no place among the rooms");
		} else if (from != to && !rooms_below.at(from).count(to) &&
				!(is_a_base && (to == "kind" || rooms_below.at("kind").count(to)))) {
			refuse(include, "move what both need to the lower room");
		}
	}
}

TEST("An action knows no other action but the one it extends") {
	for (const Include &include : all_includes()) {
		// "actions/a/b.cpp" may include "actions/a/b.hpp".
		const bool is_own_header = fs::path(include.file).replace_extension(".hpp") == include.included;
		if (room_of(include.included) != "actions" || is_own_header || extends_what_it_includes(include)) {
			continue;
		}
		// An included file with a kind is another action. One without is a helper, which files in
		// the same folder may share.
		if (!kinds_in(include.included).empty()) {
			refuse(include, "put what they share into a helper");
		} else if (include.file.parent_path() != include.included.parent_path()) {
			refuse(include, "what two categories share belongs in toolbox/");
		}
	}
}
