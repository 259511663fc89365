/*
 * Makes a kept name's StringName at first use and links it into a list, by which release_all()
 * frees them.
 */
#include "name.hpp"

#include <godot_cpp/core/memory.hpp>

#include <mutex>

using namespace godot;

KeptName *KeptName::first = nullptr;
static std::mutex mutex;

const StringName &KeptName::look_up() {
	const std::lock_guard<std::mutex> lock(mutex);
	// Asked again under the lock, as another thread may have been first.
	if (!name) {
		next = first;
		first = this;
		name.store(memnew(StringName(text)), std::memory_order_release);
	}
	return *name;
}

void KeptName::release_all() {
	const std::lock_guard<std::mutex> lock(mutex);
	while (first) {
		KeptName *released = first;
		first = released->next;
		memdelete(released->name.exchange(nullptr));
	}
}
