/*
 * Runs jobs side by side, each in a forked process with its own folder for output and home.
 * run_jobs() filters and sorts them and hands out the folders, then run() keeps as many processes
 * going as there are cores and passes what each leaves behind to its verdict. A signal handler
 * shares one flag with that loop: once it is set, the remaining children are killed and the
 * scratch folder is removed.
 */
#include "jobs.hpp"

#include "fence.hpp"
#include "screen.hpp"
#include "time_limit.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>
#include <sstream>

#include <fcntl.h>
#include <sched.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

std::string test::text_of(const fs::path &p_file) {
	std::ifstream stream(p_file);
	std::ostringstream text;
	text << stream.rdbuf();
	return text.str();
}

std::string test::status_text(int p_status) {
	// A status of exit(3) reads "exit status 3". A process that a signal ended has no exit status,
	// so this is asked first.
	if (WIFSIGNALED(p_status)) {
		return is_time_limit(WTERMSIG(p_status)) ? "took too long"
												 : std::string("ended by ") + strsignal(WTERMSIG(p_status));
	}
	return "exit status " + std::to_string(WEXITSTATUS(p_status));
}

namespace {

using test::Job;

pid_t start(const Job &p_job) {
	fs::create_directories(p_job.folder);
	// Text still in the buffers would be copied by fork() and written a second time by the child.
	fflush(nullptr);
	const pid_t pid = fork();
	if (pid != 0) {
		return pid;
	}
	// If the runner dies without cleaning up, the kernel ends the child too. This outlasts the
	// change into the engine.
	prctl(PR_SET_PDEATHSIG, SIGKILL);
	const int out = open((p_job.folder / "out").c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
	const int err = open((p_job.folder / "err").c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
	dup2(out, 1);
	dup2(err, 2);
	// Once the fence is up, the usual places can't be written to. A TMPDIR for each job also keeps
	// apart the links that become_engine() makes under one fixed name.
	for (const char *name : { "HOME", "TMPDIR", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME" }) {
		setenv(name, p_job.folder.c_str(), 1);
	}
	if (p_job.has_screen) {
		test::open_screen();
	}
	test::fence_in(p_job.folder);
	test::limit_time(120);
	// The child must not return from here, or it would go on with the runner's loop.
	exit(p_job.child());
}

// On a terminal only, and until the next one takes its place.
void show_below_all(const std::string &p_line) {
	if (isatty(STDOUT_FILENO)) {
		printf("\r\033[K%s", p_line.c_str());
		fflush(stdout);
	}
}

// Those that this process may use, which can be fewer than the machine has.
size_t count_cores() {
	cpu_set_t usable;
	sched_getaffinity(0, sizeof(usable), &usable);
	const size_t cores = size_t(CPU_COUNT(&usable));
	// What a container gets of their time: "200000 100000" is two, and "max 100000" all.
	std::ifstream share("/sys/fs/cgroup/cpu.max");
	size_t time = 0;
	size_t period = 0;
	// The division rounds down: "250000 100000" gives 2. "50000 100000" gives 0, which is raised
	// to 1, since run() would start nothing with 0. "max" isn't a number, so reading fails and all
	// usable cores count.
	return share >> time >> period ? std::clamp<size_t>(time / period, 1, cores) : cores;
}

volatile sig_atomic_t ended_by = 0;

int run(const std::vector<Job> &p_jobs) {
	const size_t at_once = count_cores();
	std::map<pid_t, const Job *> running;
	size_t next = 0;
	int failed = 0;
	while (next < p_jobs.size() || !running.empty()) {
		while (next < p_jobs.size() && running.size() < at_once) {
			// The pointers stay valid because the list doesn't change while its jobs run.
			running[start(p_jobs[next])] = &p_jobs[next];
			next++;
		}
		// Those started less those still running are the finished ones: 10 started with 4 running
		// shows 6.
		show_below_all(std::to_string(next - running.size()) + " of " + std::to_string(p_jobs.size()) + " tests");
		int status = 0;
		// The handlers are set without SA_RESTART, so a signal makes this return -1 instead of
		// waiting on, and the flag is seen below.
		const pid_t ended = wait(&status);
		if (ended_by) {
			for (const auto &[pid, job] : running) {
				kill(pid, SIGKILL);
				// Each is also waited for, so that none still writes into the scratch folder while
				// it is being removed.
				waitpid(pid, nullptr, 0);
			}
			break;
		}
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

} // namespace

int test::run_jobs(std::vector<Job> p_jobs, const std::vector<std::string> &p_filters) {
	p_jobs.erase(
			std::remove_if(p_jobs.begin(), p_jobs.end(), [&](const Job &job) { return !is_wanted(job, p_filters); }),
			p_jobs.end());
	// Directories are read in no particular order. Sorting comes before the folders are numbered,
	// so the same selection gets the same numbers.
	std::sort(p_jobs.begin(), p_jobs.end(), [](const Job &a, const Job &b) { return a.name < b.name; });

	const fs::path scratch = fs::temp_directory_path() / ("tarnwick-tests-" + std::to_string(getpid()));
	for (size_t i = 0; i < p_jobs.size(); i++) {
		p_jobs[i].folder = scratch / std::to_string(i);
	}
	// Whoever ends this wants neither its engines nor what they wrote any more.
	struct sigaction ending = {};
	ending.sa_handler = [](int signal) { ended_by = signal; };
	for (const int signal : { SIGINT, SIGTERM, SIGHUP }) {
		sigaction(signal, &ending, nullptr);
	}
	const int failed = run(p_jobs);
	fs::remove_all(scratch);
	if (ended_by) {
		// As shells report it: SIGINT, which is 2, gives 130.
		return 128 + ended_by;
	}

	printf("%d passed, %d failed\n", int(p_jobs.size()) - failed, failed);
	// The filters are checked first, so that a mistyped one is told of even when tests have
	// failed. The list is already filtered, but a job that fits one filter is still in it.
	return all_find_something(p_filters, p_jobs) && !failed ? 0 : 1;
}
