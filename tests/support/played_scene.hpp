#pragma once

#include "jobs.hpp"

namespace test {

// The scenes of a game project that say in their comments what must come of them, each played by the engine:
//   ; > text          the next line on standard output
//   ; ! text          the next warning or error, which contains the text
//   ; args: --fixed-fps 60 --quit-after 120
//   ; exit: 3
//   ; window          it is played in a window, with a pointer and a clipboard of its own
// Scenes without such comments are parts of others.
std::vector<Job> scenes_of_tests(const std::filesystem::path &p_engine, const std::filesystem::path &p_project);

// An example has to play the same on a slow screen and on a fast one.
std::vector<Job> scenes_of_example(const std::filesystem::path &p_engine, const std::filesystem::path &p_project);

} // namespace test
