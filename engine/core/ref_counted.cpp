/*
 * Counts an object's references in an atomic, so threads may take and drop them at the same time;
 * whoever gets true from unreference dropped the last one.
 */
#include <godot_cpp/classes/ref_counted.hpp>

#include <godot_cpp/core/class_db.hpp>

namespace godot {

bool RefCounted::reference() {
	int32_t held = count.load(std::memory_order_relaxed);
	// None is left for one that is going already.
	while (held > 0) {
		// A failed exchange loads the present count into held, so the loop tests that before it
		// tries again.
		if (count.compare_exchange_weak(held, held + 1, std::memory_order_acq_rel)) {
			return true;
		}
	}
	return false;
}

bool RefCounted::unreference() {
	return count.fetch_sub(1, std::memory_order_acq_rel) == 1;
}

bool RefCounted::init_ref() {
	// The first call returns without raising the count; exchange lets just one thread be that
	// first.
	if (unclaimed.load(std::memory_order_relaxed) && unclaimed.exchange(false)) {
		return true;
	}
	return reference();
}

void RefCounted::_bind_methods() {
	ClassDB::bind_method(D_METHOD("init_ref"), &RefCounted::init_ref);
	ClassDB::bind_method(D_METHOD("reference"), &RefCounted::reference);
	ClassDB::bind_method(D_METHOD("unreference"), &RefCounted::unreference);
	ClassDB::bind_method(D_METHOD("get_reference_count"), &RefCounted::get_reference_count);
}

} // namespace godot
