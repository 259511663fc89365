#pragma once

#include <godot_cpp/variant/string.hpp>

#include <csignal>
#include <cstdio>
#include <functional>
#include <string>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

namespace test {

// Does in a process of its own what should stop the program. What it wrote to standard error if it aborted, else
// nothing.
inline godot::String last_words_of(const std::function<void()> &p_misuse) {
	FILE *told = fdopen(memfd_create("last words", 0), "w+");
	fflush(nullptr);
	const pid_t pid = fork();
	if (pid == 0) {
		dup2(fileno(told), STDERR_FILENO);
		p_misuse();
		_exit(0);
	}
	int status = 0;
	waitpid(pid, &status, 0);
	std::string words(4096, '\0');
	rewind(told);
	words.resize(fread(words.data(), 1, words.size(), told));
	fclose(told);
	return WIFSIGNALED(status) && WTERMSIG(status) == SIGABRT ? godot::String::utf8(words.c_str()) : godot::String();
}

} // namespace test
