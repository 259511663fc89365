#pragma once

#include "jobs.hpp"

#include <filesystem>
#include <string>
#include <vector>

namespace test {

// The tests in C++ that run inside the engine: those of the folders and files below tests/ that are named. The game is
// a copy of tests/game that was lent both libraries.
std::vector<Job> hosted_cases(const std::filesystem::path &p_engine, const std::filesystem::path &p_game,
		const std::vector<std::string> &p_folders);

} // namespace test
