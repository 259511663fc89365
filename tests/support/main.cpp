// Runs the tests: tests ENGINE GAMES STANDIN [FILTER...]. ./test says what runs the engine, lays the game projects that
// it plays into the folder GAMES, and names the program with those tests that are still played on engine/.

#include "hosted_cases.hpp"
#include "played_scene.hpp"

#include <cstdio>
#include <cstring>
#include <sstream>

#include <unistd.h>

namespace fs = std::filesystem;

static std::vector<test::Job> standin_cases(const std::string &p_program) {
	std::vector<test::Job> jobs;
	FILE *names = popen(p_program.c_str(), "r");
	char line[1024];
	while (names && fgets(line, sizeof(line), names)) {
		test::Job job;
		job.name = std::string(line, strcspn(line, "\n"));
		job.child = [=, name = job.name] {
			execl(p_program.c_str(), p_program.c_str(), name.c_str(), nullptr);
			return 127;
		};
		job.verdict = [](int status, const fs::path &, const fs::path &err) {
			return status ? test::status_text(status) + "\n" + test::text_of(err) : std::string();
		};
		jobs.push_back(job);
	}
	pclose(names);
	return jobs;
}

int main(int p_count, char **p_arguments) {
	const fs::path engine = p_arguments[1];
	const fs::path games = p_arguments[2];

	std::vector<std::string> hosted;
	std::istringstream folders(TARNWICK_HOSTED);
	for (std::string folder; std::getline(folders, folder, ':');) {
		hosted.push_back(folder);
	}
	std::vector<test::Job> jobs = test::hosted_cases(engine, games / "cases", hosted);
	const auto add = [&jobs](const std::vector<test::Job> &more) { jobs.insert(jobs.end(), more.begin(), more.end()); };
	add(standin_cases(p_arguments[3]));
	add(test::scenes_of_tests(engine, games / "play"));
	for (const fs::directory_entry &example : fs::directory_iterator(games / "examples")) {
		add(test::scenes_of_example(engine, example));
	}
	return test::run_jobs(jobs, { p_arguments + 4, p_arguments + p_count });
}
