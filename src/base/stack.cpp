#include "stack.hpp"

#include <algorithm>
#include <cstdint>

#ifdef _WIN32
#	define NOMINMAX 1
#	include <windows.h>
#else
#	include <pthread.h>
#endif

namespace {

// For a system that doesn't say, and for one that sets no limit.
constexpr uintptr_t least_stack = 512 << 10;
constexpr uintptr_t most_stack = 64 << 20;

// It is used from the top down.
struct Stack {
	uintptr_t top;
	uintptr_t size;
	double share_of_a_byte = 1.0 / double(std::min(size, most_stack));

	double used_to(uintptr_t p_here) const { return double(intptr_t(top - p_here)) * share_of_a_byte; }
};

Stack ask_the_system(uintptr_t p_here) {
#if defined(_WIN32)
	ULONG_PTR bottom = 0;
	ULONG_PTR top = 0;
	GetCurrentThreadStackLimits(&bottom, &top);
	return { top, top - bottom };
#elif defined(__APPLE__)
	return { uintptr_t(pthread_get_stackaddr_np(pthread_self())), pthread_get_stacksize_np(pthread_self()) };
#else
	pthread_attr_t attributes;
	if (pthread_getattr_np(pthread_self(), &attributes) != 0) {
		return { p_here, least_stack };
	}
	void *bottom = nullptr;
	size_t size = 0;
	pthread_attr_getstack(&attributes, &bottom, &size);
	pthread_attr_destroy(&attributes);
	return { uintptr_t(bottom) + size, size };
#endif
}

} // namespace

double godot::stack_used() {
	const uintptr_t here = uintptr_t(__builtin_frame_address(0));
	// Nearly always the main thread asks, and a variable of each thread takes longer to find.
	static const Stack first = ask_the_system(here);
	if (first.top - here < first.size) {
		return first.used_to(here);
	}
	thread_local const Stack stack = ask_the_system(here);
	return stack.used_to(here);
}
