/*
 * Finds the C++ cases by reading their sources as text, and makes a job of each. A job's process
 * puts its own name into TARNWICK_CASE and then becomes the engine, so the name built here has to
 * equal the one that the host puts together from file and case. Afterwards verdict() judges the
 * engine's status and error output.
 */
#include "hosted_cases.hpp"

#include "engine_process.hpp"

#include <cstdlib>
#include <fstream>

namespace fs = std::filesystem;

namespace {

// Two steps up from tests/support/hosted_cases.cpp. The path is fixed at compile time, so the
// sources must still be there when the tests run.
const fs::path tests_folder = fs::path(__FILE__).parent_path().parent_path();

// Below tests/, and without what comes after the last dot.
std::vector<std::string> files_with_cases() {
	std::vector<std::string> files;
	for (const fs::directory_entry &entry : fs::recursive_directory_iterator(tests_folder)) {
		const std::string file = entry.path().lexically_relative(tests_folder).replace_extension().string();
		const std::string ending = "_test";
		if (entry.path().extension() == ".cpp" && file.size() > ending.size() &&
				file.compare(file.size() - ending.size(), ending.size(), ending) == 0) {
			files.push_back(file);
		}
	}
	return files;
}

// As the sources have them: the engine needn't start to tell.
std::vector<std::string> cases_in(const std::string &p_file) {
	const std::string opening = "TEST(\"";
	std::vector<std::string> cases;
	std::ifstream lines(tests_folder / (p_file + ".cpp"));
	for (std::string line; std::getline(lines, line);) {
		// Found at position 0 only: an indented or commented-out TEST doesn't count, and the name
		// has to stand on the same line.
		if (line.rfind(opening, 0) == 0) {
			cases.push_back(line.substr(opening.size(), line.rfind('"') - opening.size()));
		}
	}
	return cases;
}

std::string verdict(int p_status, const fs::path &, const fs::path &p_err) {
	const std::string err = test::text_of(p_err);
	// Leaks are looked for in the text, so that they fail a case even when the status is 0.
	const bool has_leaked =
			err.find("leaked at exit") != std::string::npos || err.find("still in use at exit") != std::string::npos;
	return p_status || has_leaked ? test::status_text(p_status) + "\n" + err : std::string();
}

} // namespace

std::vector<test::Job> test::hosted_cases(const fs::path &p_engine, const fs::path &p_game) {
	std::vector<Job> jobs;
	for (const std::string &file : files_with_cases()) {
		for (const std::string &name : cases_in(file)) {
			Job job;
			job.name = file + ": " + name;
			job.child = [=, name = job.name]() {
				setenv("TARNWICK_CASE", name.c_str(), 1);
				return become_engine(p_engine, p_game, { "--headless", "--fixed-fps", "60" });
			};
			job.verdict = &verdict;
			jobs.push_back(job);
		}
	}
	return jobs;
}
