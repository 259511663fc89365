#pragma once

#include "lasting.hpp"

#include <godot_cpp/templates/hash_map.hpp>

#include <vector>

namespace godot {

// Records of what may end without a word. All are looked at whenever there are twice as many as were left last time.
template <typename T>
class SweptMap {
public:
	// Null when there is none. Good until it is forgotten.
	T *find(uint64_t key) { return records.get().getptr(key); }
	// Made when it isn't there. `has_ended` is asked of a key and its record.
	template <typename F>
	T &add(uint64_t key, F has_ended) {
		if (records.get().size() >= most_before_sweep) {
			sweep(has_ended);
		}
		return records.get()[key];
	}
	void forget(uint64_t key) { records.get().erase(key); }
	bool is_empty() { return records.get().is_empty(); }

private:
	static constexpr uint32_t few = 64;

	Lasting<HashMap<uint64_t, T>> records;
	uint32_t most_before_sweep = few;

	template <typename F>
	void sweep(F has_ended) {
		std::vector<uint64_t> ended;
		for (const KeyValue<uint64_t, T> &record : records.get()) {
			if (has_ended(record.key, record.value)) {
				ended.push_back(record.key);
			}
		}
		for (const uint64_t key : ended) {
			forget(key);
		}
		most_before_sweep = MAX(few, 2 * records.get().size());
	}
};

} // namespace godot
