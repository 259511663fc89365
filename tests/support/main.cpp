// Runs the tests: ./test [FILTER...]. C++ cases and played scenes alike are jobs in processes of their own,
// as many at a time as there are cores. A job's name begins with its path below tests/.

#include "fence.hpp"
#include "played_scene.hpp"
#include "test.hpp"
#include "time_limit.hpp"

#include "engine/main/session.hpp"

#include <godot_cpp/core/object.hpp>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <functional>
#include <map>
#include <string>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

// The leak checker would guess where a library that is loaded late keeps the variables of its threads, and a wrong
// guess ends the test.
static constexpr const char *sanitizer_options = "intercept_tls_get_addr=0";
extern "C" const char *__asan_default_options() {
	return sanitizer_options;
}

static test::Case *first_case = nullptr;
static int failures = 0;
static godot::Session *session = nullptr;
static std::string extension;

test::Case::Case(const char *p_name, const char *p_file, void (*p_body)()) :
		name(p_name), file(p_file), body(p_body), next(first_case) {
	first_case = this;
}

void test::fail(const char *p_file, int p_line, const godot::String &p_what) {
	failures++;
	fprintf(stderr, "%s:%d: %s\n", p_file, p_line, p_what.utf8().get_data());
}

void test::play(int p_frames) {
	for (int i = 0; i < p_frames; i++) {
		session->step(1.0 / 60.0);
	}
}

bool test::restart(const godot::Session::Options &p_options, const std::string &p_extension) {
	session->end();
	return session->start(p_options) && session->load_extension(p_extension.empty() ? extension : p_extension);
}

namespace {

const fs::path tests_folder = fs::path(TARNWICK_SOURCE) / "tests";

struct Job {
	std::string name;
	std::function<int()> child;
	// Tells what is wrong, or nothing, from the child's status and what it wrote.
	std::function<std::string(int status, const fs::path &out, const fs::path &err)> verdict;
	fs::path folder;
};

std::string status_text(int p_status) {
	if (WIFSIGNALED(p_status)) {
		return test::is_time_limit(WTERMSIG(p_status)) ? "took too long"
													   : std::string("ended by ") + strsignal(WTERMSIG(p_status));
	}
	return "exit status " + std::to_string(WEXITSTATUS(p_status));
}

int run_case(const test::Case *p_case, const fs::path &p_extension) {
	{
		godot::Session started;
		session = &started;
		extension = p_extension;
		godot::Session::Options options;
		if (!started.start(options) || !started.load_extension(extension)) {
			return 1;
		}
		p_case->body();
		started.end();
	}
	// The engine has told which objects are left.
	return failures || godot::ObjectDB::get_object_count() ? 1 : 0;
}

Job case_job(const test::Case *p_case, const fs::path &p_extension) {
	Job job;
	job.name =
			fs::path(p_case->file).lexically_relative(tests_folder).replace_extension().string() + ": " + p_case->name;
	job.child = [=] { return run_case(p_case, p_extension); };
	job.verdict = [](int status, const fs::path &, const fs::path &err) {
		return status ? status_text(status) + "\n" + test::text_of(err) : std::string();
	};
	return job;
}

Job scene_job(const test::Scene &p_scene, const fs::path &p_project, const fs::path &p_build) {
	Job job;
	job.name = "play/" + p_scene.name;
	job.child = [=]() -> int {
		std::vector<std::string> arguments = { (p_build / "player").string(), "--path", p_project.string(),
			"--extension", (p_build / "libtarnwick_core.so").string(), "res://" + p_scene.name };
		arguments.insert(arguments.end(), p_scene.arguments.begin(), p_scene.arguments.end());
		std::vector<char *> argv;
		for (std::string &argument : arguments) {
			argv.push_back(argument.data());
		}
		argv.push_back(nullptr);
		setenv("ASAN_OPTIONS", sanitizer_options, 0);
		execv(argv[0], argv.data());
		perror("player");
		return 127;
	};
	job.verdict = [=](int status, const fs::path &out, const fs::path &err) {
		const int wanted = p_scene.exit_status;
		std::string wrong = WIFEXITED(status) && WEXITSTATUS(status) == wanted ? "" : status_text(status) + "\n";
		wrong += p_scene.compare(test::text_of(out), test::text_of(err));
		return wrong;
	};
	return job;
}

pid_t start(const Job &p_job) {
	fs::create_directories(p_job.folder);
	fflush(nullptr);
	const pid_t pid = fork();
	if (pid != 0) {
		return pid;
	}
	const int out = open((p_job.folder / "out").c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
	const int err = open((p_job.folder / "err").c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
	dup2(out, 1);
	dup2(err, 2);
	setenv("XDG_DATA_HOME", p_job.folder.c_str(), 1);
	setenv("TMPDIR", p_job.folder.c_str(), 1);
	test::fence_in(p_job.folder);
	test::limit_time(120);
	exit(p_job.child());
}

// On a terminal only, and until the next one takes its place.
void show_below_all(const std::string &p_line) {
	if (isatty(STDOUT_FILENO)) {
		printf("\r\033[K%s", p_line.c_str());
		fflush(stdout);
	}
}

int run(std::vector<Job> &p_jobs) {
	const size_t at_once = std::max(1u, std::thread::hardware_concurrency());
	std::map<pid_t, Job *> running;
	size_t next = 0;
	int failed = 0;
	while (next < p_jobs.size() || !running.empty()) {
		while (next < p_jobs.size() && running.size() < at_once) {
			running[start(p_jobs[next])] = &p_jobs[next];
			next++;
		}
		show_below_all(std::to_string(next - running.size()) + " of " + std::to_string(p_jobs.size()) + " tests");
		int status = 0;
		const pid_t ended = wait(&status);
		show_below_all("");
		const auto found = running.find(ended);
		if (found == running.end()) {
			continue;
		}
		const Job &job = *found->second;
		const std::string wrong = job.verdict(status, job.folder / "out", job.folder / "err");
		if (!wrong.empty()) {
			failed++;
			printf("FAILED %s\n%s\n", job.name.c_str(), wrong.c_str());
			fflush(stdout);
		} else if (p_jobs.size() == 1) {
			// Somebody is looking at this one.
			printf("%s", test::text_of(job.folder / "out").c_str());
		}
		running.erase(found);
	}
	return failed;
}

bool is_wanted(const Job &p_job, const std::vector<std::string> &p_filters) {
	return p_filters.empty() || std::any_of(p_filters.begin(), p_filters.end(), [&](const std::string &filter) {
		return p_job.name.find(filter) != std::string::npos;
	});
}

// A filter that finds nothing is a typing mistake, also beside one that does.
bool all_find_something(const std::vector<std::string> &p_filters, const std::vector<Job> &p_jobs) {
	bool found = true;
	for (const std::string &filter : p_filters) {
		if (std::none_of(p_jobs.begin(), p_jobs.end(), [&](const Job &job) { return is_wanted(job, { filter }); })) {
			fprintf(stderr, "No test has \"%s\" in its name.\n", filter.c_str());
			found = false;
		}
	}
	return found;
}

// An example has to play the same on a slow screen and on a fast one.
void add_example_jobs(const fs::path &p_example, const fs::path &p_build, std::vector<Job> &r_jobs) {
	constexpr int longest_in_seconds = 60;
	for (test::Scene scene : test::scenes_in(p_example)) {
		for (const int rate : { 30, 60, 144 }) {
			const std::string fps = std::to_string(rate);
			scene.arguments = { "--fixed-fps", fps, "--quit-after", std::to_string(rate * longest_in_seconds) };
			r_jobs.push_back(scene_job(scene, p_example, p_build));
			r_jobs.back().name = "examples/" + p_example.filename().string() + "/" + scene.name + " at " + fps;
		}
	}
}

} // namespace

int main(int p_count, char **p_arguments) {
	const std::vector<std::string> filters(p_arguments + 1, p_arguments + p_count);
	const fs::path build = fs::canonical("/proc/self/exe").parent_path();
	const fs::path project = tests_folder / "play";

	std::vector<Job> jobs;
	for (const test::Case *entry = first_case; entry; entry = entry->next) {
		jobs.push_back(case_job(entry, build / "libtarnwick_core.so"));
	}
	for (const test::Scene &scene : test::scenes_in(project)) {
		jobs.push_back(scene_job(scene, project, build));
	}
	for (const fs::directory_entry &example : fs::directory_iterator(fs::path(TARNWICK_SOURCE) / "examples")) {
		if (example.is_directory()) {
			add_example_jobs(example.path(), build, jobs);
		}
	}
	jobs.erase(std::remove_if(jobs.begin(), jobs.end(), [&](const Job &job) { return !is_wanted(job, filters); }),
			jobs.end());
	std::sort(jobs.begin(), jobs.end(), [](const Job &a, const Job &b) { return a.name < b.name; });

	const fs::path scratch = fs::temp_directory_path() / ("tarnwick-tests-" + std::to_string(getpid()));
	for (size_t i = 0; i < jobs.size(); i++) {
		jobs[i].folder = scratch / std::to_string(i);
	}
	const int failed = run(jobs);
	fs::remove_all(scratch);

	printf("%d passed, %d failed\n", int(jobs.size()) - failed, failed);
	return all_find_something(filters, jobs) && !failed ? 0 : 1;
}
