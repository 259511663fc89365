// Runs a single one of the tests that are still played on engine/, or tells the names of all.

#include "cases.hpp"

#include <cstdio>
#include <cstring>

int main(int p_count, char **p_arguments) {
	for (const test::Job &job : test::cases()) {
		if (p_count == 1) {
			puts(job.name.c_str());
		} else if (job.name == p_arguments[1]) {
			return job.child();
		}
	}
	return p_count == 1 ? 0 : 1;
}
