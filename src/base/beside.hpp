#pragma once

#include "cache.hpp"

#include <godot_cpp/core/object.hpp>

#include <unordered_map>

namespace godot {

// What is remembered of an object for as long as it lives. It lies beside the object, by its id: metadata would also be
// found on its copies and in saved scenes, of which it isn't true.
//     static Beside<double> asked_speeds;
//     asked_speeds.of(body) = 3;
template <typename T>
class Beside : CacheBase {
public:
	// Null when nothing is remembered. Good until it is forgotten.
	T *find(uint64_t p_id) {
		const auto found = records.find(p_id);
		return found == records.end() ? nullptr : &found->second;
	}
	T *find(const Object *p_object) { return records.empty() ? nullptr : find(p_object->get_instance_id()); }
	// Made when it is first asked for.
	T &of(const Object *p_object) {
		const uint64_t id = p_object->get_instance_id();
		if (T *known = find(id)) {
			return *known;
		}
		if (records.size() >= most_before_sweep) {
			sweep();
		}
		return records[id];
	}
	void forget(uint64_t p_id) { records.erase(p_id); }
	void forget(const Object *p_object) { forget(p_object->get_instance_id()); }
	bool is_empty() const { return records.empty(); }

private:
	std::unordered_map<uint64_t, T> records;
	size_t most_before_sweep = 64;

	// Nobody tells that an object was freed, so all are asked whenever there are twice as many as were left last time.
	void sweep() {
		for (auto record = records.begin(); record != records.end();) {
			record = ObjectDB::get_instance(record->first) ? std::next(record) : records.erase(record);
		}
		most_before_sweep = records.size() < 32 ? 64 : 2 * records.size();
	}

	void release() override { records.clear(); }
};

} // namespace godot
