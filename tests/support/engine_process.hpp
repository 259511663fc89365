#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace test {

// What the process of a job may become: the engine, which plays a game project. It answers only when there is none.
int become_engine(const std::filesystem::path &p_engine, const std::filesystem::path &p_project,
		std::vector<std::string> p_arguments);

} // namespace test
