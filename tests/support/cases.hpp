#pragma once

#include "jobs.hpp"

namespace test {

// The tests in C++.
std::vector<Job> cases();

} // namespace test
