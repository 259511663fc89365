#pragma once

#include <algorithm>

#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

namespace test {

// Ends this process when it has used the processor for so long. A busy machine gives it less of that, so only what
// hangs is ended by the clock on the wall.
inline void limit_time(unsigned p_seconds) {
	rlimit limit;
	getrlimit(RLIMIT_CPU, &limit);
	limit.rlim_cur = std::min<rlim_t>(p_seconds, limit.rlim_max);
	setrlimit(RLIMIT_CPU, &limit);
	alarm(p_seconds * 5);
}

inline bool is_time_limit(int p_signal) {
	return p_signal == SIGALRM || p_signal == SIGXCPU;
}

} // namespace test
