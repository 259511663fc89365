#pragma once

#include <filesystem>

namespace test {

// From now on this process and all it starts can write, move and remove files only below the folder. Kinds bin and
// overwrite what they are told to, and a test that draws its settings can tell them anything. False on a system that
// can't promise that.
bool fence_in(const std::filesystem::path &p_folder);

// Whether that was done for this process.
bool is_fenced_in();

} // namespace test
