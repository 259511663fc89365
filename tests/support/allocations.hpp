#pragma once

#include <cstddef>
#include <cstdint>

// The address sanitizer's. Without it nothing is counted.
extern "C" [[gnu::weak]] int __sanitizer_install_malloc_and_free_hooks(
		void (*malloc_hook)(const volatile void *, size_t), void (*free_hook)(const volatile void *));

namespace test {

// How often the work asks for memory, the engine's part in it included, each time that it is done. Work is what is
// called here: a frame that is played costs the engine memory, too.
template <typename F>
int allocations_in(F p_work) {
	// The engine's other threads go on meanwhile.
	static thread_local int count;
	static const bool is_counting = __sanitizer_install_malloc_and_free_hooks &&
			__sanitizer_install_malloc_and_free_hooks(
					[](const volatile void *, size_t) { count++; }, [](const volatile void *) {});
	int least = INT32_MAX;
	// What it needs once, or to grow now and then, it may keep.
	for (int i = 0; i < 3; i++) {
		count = 0;
		p_work();
		least = count < least ? count : least;
	}
	return is_counting ? least : 0;
}

} // namespace test
