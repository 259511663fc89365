#pragma once

#include <godot_cpp/classes/object.hpp>

#include <atomic>

namespace godot {

// Made with a count of one that belongs to nobody: the first reference takes it over.
class RefCounted : public Object {
	GDCLASS(RefCounted, Object)

	std::atomic<int32_t> count{ 1 };
	std::atomic<bool> unclaimed{ true };

protected:
	static void _bind_methods();

public:
	// Takes the first reference, or one more.
	bool init_ref();
	bool reference();
	// True when that was the last one and the caller has to delete the object.
	bool unreference();
	// Whether anybody has taken a reference since it was made.
	bool is_claimed() const { return !unclaimed.load(std::memory_order_relaxed); }
	int32_t get_reference_count() const { return count.load(std::memory_order_relaxed); }

	RefCounted() : Object(true) {}
};

} // namespace godot
