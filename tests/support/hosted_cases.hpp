#pragma once

#include "jobs.hpp"

#include <filesystem>
#include <string>
#include <vector>

namespace test {

// The tests in C++, each inside an engine of its own. The game is a copy of tests/game that was lent both libraries.
std::vector<Job> hosted_cases(const std::filesystem::path &p_engine, const std::filesystem::path &p_game);

} // namespace test
