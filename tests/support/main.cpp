// Runs the tests: tests ENGINE GAMES [FILTER...]. ./test says what runs the engine, and lays the game projects that it
// plays into the folder GAMES.

#include "hosted_cases.hpp"
#include "played_scene.hpp"

namespace fs = std::filesystem;

int main(int p_count, char **p_arguments) {
	const fs::path engine = p_arguments[1];
	const fs::path games = p_arguments[2];

	std::vector<test::Job> jobs = test::hosted_cases(engine, games / "cases");
	const auto add = [&jobs](const std::vector<test::Job> &more) { jobs.insert(jobs.end(), more.begin(), more.end()); };
	add(test::scenes_of_tests(engine, games / "play"));
	for (const fs::directory_entry &example : fs::directory_iterator(games / "examples")) {
		add(test::scenes_of_example(engine, example));
	}
	return test::run_jobs(jobs, { p_arguments + 3, p_arguments + p_count });
}
