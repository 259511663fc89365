#include "engine_process.hpp"

#include <cstdio>
#include <cstdlib>

#include <unistd.h>

int test::become_engine(const std::filesystem::path &p_engine, const std::filesystem::path &p_project,
		std::vector<std::string> p_arguments) {
	p_arguments.insert(p_arguments.begin(), { p_engine, "--headless", "--no-header", "--path", p_project });
	std::vector<char *> argv;
	for (std::string &argument : p_arguments) {
		argv.push_back(argument.data());
	}
	argv.push_back(nullptr);
	// Freed memory is overwritten, so that its use shows.
	setenv("MALLOC_PERTURB_", "165", 1);
	// In huge pages the engine starts in little more than half the time.
	setenv("GLIBC_TUNABLES", "glibc.malloc.tcache_count=0:glibc.malloc.hugetlb=1", 1);
	execv(argv[0], argv.data());
	perror(argv[0]);
	return 127;
}
