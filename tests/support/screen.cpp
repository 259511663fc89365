#include "screen.hpp"

#include <cstdio>
#include <cstdlib>
#include <string>

#include <signal.h>
#include <sys/prctl.h>
#include <unistd.h>

void test::open_screen() {
	int ends[2] = {};
	if (pipe(ends) == 0 && fork() == 0) {
		prctl(PR_SET_PDEATHSIG, SIGTERM);
		// It takes the first number that is free, and says which once it is ready.
		const std::string answer = std::to_string(ends[1]);
		execlp("Xvfb", "Xvfb", "-displayfd", answer.c_str(), "-screen", "0", "1280x720x24", nullptr);
		perror("Xvfb");
		_exit(127);
	}
	close(ends[1]);
	std::string screen = ":";
	for (char digit = 0; read(ends[0], &digit, 1) == 1 && digit != '\n';) {
		screen += digit;
	}
	close(ends[0]);
	setenv("DISPLAY", screen.c_str(), 1);
}
