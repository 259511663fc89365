#include "engine_process.hpp"

#include <cstdio>
#include <cstdlib>

#include <unistd.h>

int test::become_engine(const std::filesystem::path &p_engine, const std::filesystem::path &p_project,
		std::vector<std::string> p_arguments) {
	p_arguments.insert(p_arguments.begin(), { p_engine, "--no-header", "--path", p_project });
	std::vector<char *> argv;
	for (std::string &argument : p_arguments) {
		argv.push_back(argument.data());
	}
	argv.push_back(nullptr);
	// The tests' library has to come before the system's and the sanitizers': it tells the two of each other.
	// Names end at spaces there, so it goes by a link in the scratch folder.
	const std::filesystem::path tests = std::filesystem::temp_directory_path() / "libtarnwick_tests.so";
	std::filesystem::create_symlink(
			std::filesystem::canonical("/proc/self/exe").parent_path() / "libtarnwick_tests.so", tests);
	const char *sanitizers = getenv("SANITIZERS");
	setenv("LD_PRELOAD", (tests.string() + ":" + (sanitizers ? sanitizers : "")).c_str(), 1);
	// The engine itself leaks. No test wants the status that a fault ends with.
	setenv("ASAN_OPTIONS", "detect_leaks=0:verify_asan_link_order=0:exitcode=86", 0);
	// Freed memory is overwritten, so that its use shows.
	setenv("MALLOC_PERTURB_", "165", 1);
	// In huge pages the engine starts in little more than half the time.
	setenv("GLIBC_TUNABLES", "glibc.malloc.tcache_count=0:glibc.malloc.hugetlb=1", 1);
	execv(argv[0], argv.data());
	perror(argv[0]);
	return 127;
}
