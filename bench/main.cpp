// ./bench [FILTER]

#include "bench.hpp"

#include "engine/main/session.hpp"

#include <cstdio>
#include <cstring>
#include <filesystem>

#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>

// Null before any constructor runs, so a Case in another file can link itself in whatever the
// order in which the files are initialized.
static bench::Case *first_case = nullptr;
static godot::Session *session = nullptr;

// Each case goes in front of those before it, so main meets the one constructed last first.
bench::Case::Case(const char *p_name, void (*p_body)()) : name(p_name), body(p_body), next(first_case) {
	first_case = this;
}

void bench::report(const char *p_what, double p_value, const char *p_unit) {
	printf("%-72s %12.2f %s\n", p_what, p_value, p_unit);
}

void bench::play(int p_frames) {
	for (int i = 0; i < p_frames; i++) {
		session->step(1.0 / 60.0);
	}
}

size_t bench::bytes_in_use() {
	return mallinfo2().uordblks;
}

// The result becomes the exit status of the child process. The session lives on this stack, so
// play works only while the body runs.
static int run(const bench::Case *p_case) {
	const std::filesystem::path build = std::filesystem::canonical("/proc/self/exe").parent_path();
	godot::Session started;
	session = &started;
	if (!started.start(godot::Session::Options()) ||
			!started.load_extension((build / "libtarnwick_core.so").string())) {
		return 1;
	}
	p_case->body();
	fflush(stdout);
	started.end();
	return 0;
}

int main(int p_count, char **p_arguments) {
	int failed = 0;
	for (const bench::Case *entry = first_case; entry; entry = entry->next) {
		if (p_count > 1 && !strstr(entry->name, p_arguments[1])) {
			continue;
		}
		// Each case gets a process and a session of its own: one that crashes fails alone, and
		// none inherits another's nodes.
		const pid_t pid = fork();
		if (pid == 0) {
			return run(entry);
		}
		int status = 0;
		waitpid(pid, &status, 0);
		// Not zero after a return of 1, and also after a signal ended the child.
		if (status != 0) {
			printf("%s: failed\n", entry->name);
			failed = 1;
		}
	}
	return failed;
}
