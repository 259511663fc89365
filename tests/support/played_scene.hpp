#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace test {

// A scene that is played, and what its comments say must come of it:
//   ; > text          the next line on standard output
//   ; ! text          the next warning or error, which contains the text
//   ; args: --fixed-fps 60 --quit-after 120
//   ; exit: 3
// Scenes without such comments are parts of others.
struct Scene {
	std::string name;
	std::vector<std::string> lines;
	std::vector<std::string> complaints;
	std::vector<std::string> arguments = { "--fixed-fps", "60", "--quit-after", "600" };
	int exit_status = 0;

	// What differs from what was wanted; empty when all is well.
	std::string compare(const std::string &p_out, const std::string &p_err) const;
};

std::vector<Scene> scenes_in(const std::filesystem::path &p_project);
std::string text_of(const std::filesystem::path &p_file);

} // namespace test
