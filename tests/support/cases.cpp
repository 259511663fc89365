/*
 * Turns each registered test into a job that runs it in an engine session of its own. Cases link
 * themselves into a list as they are constructed, and cases() walks it. The session, the failure
 * count and the extension's path are shared by the whole file, so play() and restart() work only
 * while run_case() has a session.
 */
#include "cases.hpp"

#include "test.hpp"

#include "engine/main/session.hpp"

#include <godot_cpp/core/object.hpp>

#include <cstdio>

namespace fs = std::filesystem;

// The leak checker would guess where a library that is loaded late keeps the variables of its threads, and a wrong
// guess ends the test.
extern "C" const char *__asan_default_options() {
	return "intercept_tls_get_addr=0";
}

// Set before any constructor runs, so cases in other files can link themselves in whatever the
// order.
static test::Case *first_case = nullptr;
static int failures = 0;
static godot::Session *session = nullptr;
static std::string extension;

test::Case::Case(const char *p_name, const char *p_file, void (*p_body)()) :
		name(p_name), file(p_file), body(p_body), next(first_case) {
	// The newest goes first, so the jobs come in reverse order of construction.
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
	// The same Session object starts again. An empty p_extension loads the one that the case began
	// with.
	session->end();
	return session->start(p_options) && session->load_extension(p_extension.empty() ? extension : p_extension);
}

namespace {

const fs::path tests_folder = fs::path(__FILE__).parent_path().parent_path();

// The failure count is never set back, so a second case in the same process would inherit the
// failures of the first.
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

test::Job case_job(const test::Case *p_case, const fs::path &p_extension) {
	test::Job job;
	job.name =
			fs::path(p_case->file).lexically_relative(tests_folder).replace_extension().string() + ": " + p_case->name;
	job.child = [=] { return run_case(p_case, p_extension); };
	// Status 0 gives an empty text; anything else gives the status and what was written to stderr.
	job.verdict = [](int status, const fs::path &, const fs::path &err) {
		return status ? test::status_text(status) + "\n" + test::text_of(err) : std::string();
	};
	return job;
}

} // namespace

std::vector<test::Job> test::cases() {
	// Resolves the link to the running program; the library lies beside it.
	const fs::path extension_built = fs::canonical("/proc/self/exe").parent_path() / "libtarnwick_core.so";
	std::vector<Job> jobs;
	for (const Case *entry = first_case; entry; entry = entry->next) {
		jobs.push_back(case_job(entry, extension_built));
	}
	return jobs;
}
