#include "played_scene.hpp"

#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

namespace {

bool starts_with(const std::string &p_text, const std::string &p_start) {
	return p_text.compare(0, p_start.size(), p_start) == 0;
}

std::vector<std::string> lines_of(const std::string &p_text) {
	std::istringstream stream(p_text);
	std::vector<std::string> lines;
	for (std::string line; std::getline(stream, line);) {
		lines.push_back(line);
	}
	return lines;
}

// Warnings and errors, each without the line that tells where in the code it was raised.
std::vector<std::string> complaints_in(const std::string &p_err) {
	std::vector<std::string> complaints;
	for (const std::string &line : lines_of(p_err)) {
		if (starts_with(line, "WARNING:") || starts_with(line, "ERROR:") || starts_with(line, "SCRIPT ERROR:")) {
			complaints.push_back(line);
		}
	}
	return complaints;
}

template <typename Fits>
std::string first_difference(
		const std::vector<std::string> &p_is, const std::vector<std::string> &p_wanted, Fits p_fits) {
	for (size_t i = 0; i < std::max(p_is.size(), p_wanted.size()); i++) {
		if (i >= p_is.size()) {
			return "missing:  " + p_wanted[i] + "\n";
		}
		if (i >= p_wanted.size()) {
			return "too much: " + p_is[i] + "\n";
		}
		if (!p_fits(p_is[i], p_wanted[i])) {
			return "wanted:   " + p_wanted[i] + "\ngot:      " + p_is[i] + "\n";
		}
	}
	return "";
}

bool read_comment(const std::string &p_line, test::Scene &r_scene) {
	if (p_line == "; >") {
		r_scene.lines.push_back("");
	} else if (starts_with(p_line, "; > ")) {
		r_scene.lines.push_back(p_line.substr(4));
	} else if (starts_with(p_line, "; ! ")) {
		r_scene.complaints.push_back(p_line.substr(4));
	} else if (starts_with(p_line, "; exit: ")) {
		r_scene.exit_status = std::stoi(p_line.substr(8));
	} else if (starts_with(p_line, "; args: ")) {
		std::istringstream words(p_line.substr(8));
		r_scene.arguments.clear();
		for (std::string word; words >> word;) {
			r_scene.arguments.push_back(word);
		}
	} else {
		return false;
	}
	return true;
}

} // namespace

std::string test::text_of(const fs::path &p_file) {
	std::ifstream stream(p_file);
	std::ostringstream text;
	text << stream.rdbuf();
	return text.str();
}

std::string test::Scene::compare(const std::string &p_out, const std::string &p_err) const {
	std::string wrong = first_difference(
			lines_of(p_out), lines, [](const std::string &is, const std::string &wanted) { return is == wanted; });
	wrong += first_difference(complaints_in(p_err), complaints,
			[](const std::string &is, const std::string &wanted) { return is.find(wanted) != std::string::npos; });
	return wrong.empty() ? wrong : wrong + "--- standard output\n" + p_out + "--- standard error\n" + p_err;
}

std::vector<test::Scene> test::scenes_in(const fs::path &p_project) {
	std::vector<Scene> scenes;
	for (const fs::directory_entry &entry : fs::recursive_directory_iterator(p_project)) {
		if (entry.path().extension() != ".tscn") {
			continue;
		}
		Scene scene;
		scene.name = fs::relative(entry.path(), p_project).generic_string();
		bool is_test = false;
		for (const std::string &line : lines_of(text_of(entry.path()))) {
			is_test = read_comment(line, scene) || is_test;
		}
		if (is_test) {
			scenes.push_back(scene);
		}
	}
	return scenes;
}
