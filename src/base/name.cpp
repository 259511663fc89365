/*
 * Makes names under one lock and chains them, so that release_all() can free each.
 */
#include "name.hpp"

#include <godot_cpp/core/memory.hpp>

#include <mutex>

using namespace godot;

CachedName *CachedName::first = nullptr;
static std::mutex mutex;

const StringName &CachedName::look_up() {
	const std::lock_guard<std::mutex> lock(mutex);
	// Another thread may have made it while this one waited for the lock.
	if (!name) {
		next = first;
		first = this;
		name.store(memnew(StringName(text)), std::memory_order_release);
	}
	return *name;
}

void CachedName::release_all() {
	const std::lock_guard<std::mutex> lock(mutex);
	while (first) {
		CachedName *released = first;
		first = released->next;
		memdelete(released->name.exchange(nullptr));
	}
}
