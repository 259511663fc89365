#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace test {

// A test that runs in a process of its own: fenced into a scratch folder, which is its home too, and ended when it
// takes too long. Its name begins with its path below tests/, or below the repository.
struct Job {
	std::string name;
	// What the process does, and its exit status.
	std::function<int()> child;
	// Tells what is wrong, or nothing, from the process's status and what it wrote.
	std::function<std::string(int status, const std::filesystem::path &out, const std::filesystem::path &err)> verdict;
	// It gets a screen of its own, with a pointer, and finds it as any program does.
	bool has_screen = false;
	std::filesystem::path folder;
};

// Runs those whose name contains one of the texts, or all, as many at a time as there are cores. The exit status of the
// whole: what failed is told, and of a single one all that it wrote.
int run_jobs(std::vector<Job> p_jobs, const std::vector<std::string> &p_filters);

// The status that wait() gave, in words.
std::string status_text(int p_status);

std::string text_of(const std::filesystem::path &p_file);

} // namespace test
