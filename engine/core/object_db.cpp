/*
 * Keeps the table that turns object ids into live objects. Adding, removing and releasing go
 * through one mutex, and freed slots are used again under a new serial, so an old id no longer
 * matches its slot. The order in which a slot's two fields are written is what lets get_instance()
 * do without the lock.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/core/object.hpp>

#include <atomic>
#include <mutex>
#include <vector>

namespace godot {

// A number is a place in a table, below a serial that is never used twice. Looking up takes no lock: the serial is
// read before and after the object, and chunks of the table stay where they are.
static constexpr uint64_t SLOT_BITS = 24;
// With the 24 slot bits this makes 63 and leaves the top bit for REF_COUNTED.
static constexpr uint64_t SERIAL_BITS = 39;
static constexpr uint64_t REF_COUNTED = uint64_t(1) << 63;
static constexpr uint64_t CHUNK = 1 << 12;

namespace {

struct Slot {
	std::atomic<uint64_t> id{ 0 };
	std::atomic<Object *> object{ nullptr };
};

} // namespace

static std::atomic<Slot *> chunks[(1 << SLOT_BITS) / CHUNK];
static std::mutex mutex;
static std::vector<uint32_t> free_slots;
static uint32_t slots_made = 0;
static uint32_t object_count = 0;
static uint64_t last_serial = 0;

static Slot &slot_at(uint32_t p_index) {
	// The acquire pairs with the release in add(), so the chunk's slots are seen fully built.
	return chunks[p_index / CHUNK].load(std::memory_order_acquire)[p_index % CHUNK];
}

uint64_t ObjectDB::add(Object *p_object, bool p_ref_counted) {
	std::lock_guard lock(mutex);
	uint32_t index = 0;
	if (free_slots.empty()) {
		index = slots_made++;
		CRASH_COND_MSG(index >> SLOT_BITS, "Too many objects.");
		if (index % CHUNK == 0) {
			chunks[index / CHUNK].store(new Slot[CHUNK], std::memory_order_release);
		}
	} else {
		index = free_slots.back();
		free_slots.pop_back();
	}
	last_serial = (last_serial + 1) & ((uint64_t(1) << SERIAL_BITS) - 1);
	// The first object, in slot 0 with serial 1, gets 1 << 24 = 16777216 if it isn't reference
	// counted.
	const uint64_t id = (p_ref_counted ? REF_COUNTED : 0) | last_serial << SLOT_BITS | index;
	Slot &slot = slot_at(index);
	// The object goes in before its id, so whoever sees the new id also finds the object. remove()
	// clears them the other way round.
	slot.object.store(p_object);
	slot.id.store(id);
	object_count++;
	return id;
}

void ObjectDB::remove(uint64_t p_id) {
	std::lock_guard lock(mutex);
	const uint32_t index = uint32_t(p_id & ((1 << SLOT_BITS) - 1));
	slot_at(index).id.store(0);
	slot_at(index).object.store(nullptr);
	free_slots.push_back(index);
	object_count--;
}

bool ObjectDB::release() {
	std::lock_guard lock(mutex);
	if (object_count != 0) {
		return false;
	}
	for (uint32_t chunk = 0; chunk * CHUNK < slots_made; chunk++) {
		delete[] chunks[chunk].exchange(nullptr);
	}
	// last_serial is left as it is, so ids from before the release don't come back.
	slots_made = 0;
	std::vector<uint32_t>().swap(free_slots);
	return true;
}

Object *ObjectDB::get_instance(uint64_t p_id) {
	const uint32_t index = uint32_t(p_id & ((1 << SLOT_BITS) - 1));
	const Slot *chunk = chunks[index / CHUNK].load(std::memory_order_acquire);
	// Zero marks an empty slot and must not match one.
	if (p_id == 0 || !chunk) {
		return nullptr;
	}
	const Slot &slot = chunk[index % CHUNK];
	if (slot.id.load() != p_id) {
		return nullptr;
	}
	Object *object = slot.object.load();
	// The slot may have changed hands between the two reads, and then the object belongs to
	// another id.
	return slot.id.load() == p_id ? object : nullptr;
}

uint32_t ObjectDB::get_object_count() {
	std::lock_guard lock(mutex);
	return object_count;
}

void ObjectDB::each(void (*p_visit)(Object *p_object)) {
	for (uint32_t i = 0; i < slots_made; i++) {
		if (Object *object = slot_at(i).object.load()) {
			p_visit(object);
		}
	}
}

} // namespace godot
