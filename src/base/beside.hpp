#pragma once

#include "lasting.hpp"

#include <godot_cpp/core/object.hpp>

#include <vector>

namespace godot {

// What is remembered of an object for as long as it lives. It lies beside the object, by its id: metadata would also be
// found on its copies and in saved scenes, of which it isn't true.
//     static Beside<double> asked_speeds;
//     asked_speeds.of(body) = 3;
template <typename T>
class Beside {
public:
	// Null when nothing is remembered. Good until it is forgotten.
	T *find(uint64_t p_id) { return records.get().getptr(p_id); }
	T *find(const Object *p_object) { return is_empty() ? nullptr : find(p_object->get_instance_id()); }
	// Made when it is first asked for.
	T &of(const Object *p_object) {
		const uint64_t id = p_object->get_instance_id();
		if (T *known = find(id)) {
			return *known;
		}
		if (records.get().size() >= most_before_sweep) {
			sweep();
		}
		return records.get()[id];
	}
	void forget(uint64_t p_id) { records.get().erase(p_id); }
	void forget(const Object *p_object) { forget(p_object->get_instance_id()); }
	bool is_empty() { return records.get().is_empty(); }

private:
	Lasting<HashMap<uint64_t, T>> records;
	uint32_t most_before_sweep = 64;

	// Nobody tells that an object was freed, so all are asked whenever there are twice as many as were left last time.
	void sweep() {
		std::vector<uint64_t> gone;
		for (const KeyValue<uint64_t, T> &record : records.get()) {
			if (!ObjectDB::get_instance(record.key)) {
				gone.push_back(record.key);
			}
		}
		for (const uint64_t id : gone) {
			forget(id);
		}
		most_before_sweep = MAX(64u, 2 * records.get().size());
	}
};

} // namespace godot
