#pragma once

#include "lasting.hpp"

#include <godot_cpp/templates/hash_map.hpp>

#include <vector>

namespace godot {

// Records of what may end without a word. All are looked at whenever there are twice as many as were left last time.
//
// Whoever asks for thousands in each frame mostly asks in the same order. So each record knows the one that was asked
// for after it: the way through a table is a wait for memory at each step.
template <typename T>
class SweptMap {
public:
	// Null when there is none. Good until it is forgotten.
	T *find(uint64_t key) {
		Table &own = table.get();
		if (own.last && own.last->key == key) {
			return &own.last->value;
		}
		Record *found = own.last ? own.last->next : nullptr;
		if (!found || found->key != key) {
			found = own.records.getptr(key);
			if (!found) {
				return nullptr;
			}
			found->follow(own.last);
		}
		own.last = found;
		return &found->value;
	}
	// Made when it isn't there. `has_ended` is asked of a key and its record.
	template <typename F>
	T &add(uint64_t key, F has_ended) {
		if (table.get().records.size() >= most_before_sweep) {
			sweep(has_ended);
		}
		Record &record = table.get().records[key];
		record.key = key;
		return record.value;
	}
	void forget(uint64_t key) {
		Table &own = table.get();
		if (Record *record = own.records.getptr(key)) {
			own.last = own.last == record ? nullptr : own.last;
			record->let_go();
			own.records.erase(key);
		}
	}
	bool is_empty() { return table.get().records.is_empty(); }

private:
	static constexpr uint32_t few = 64;

	struct Record {
		uint64_t key = 0;
		Record *next = nullptr;
		Record *before = nullptr;
		T value = {};

		void follow(Record *p_before) {
			if (before) {
				before->next = nullptr;
			}
			if (p_before && p_before->next) {
				p_before->next->before = nullptr;
			}
			before = p_before;
			if (before) {
				before->next = this;
			}
		}
		void let_go() {
			follow(nullptr);
			if (next) {
				next->before = nullptr;
			}
		}
	};
	struct Table {
		HashMap<uint64_t, Record> records;
		Record *last = nullptr;
	};

	Lasting<Table> table;
	uint32_t most_before_sweep = few;

	template <typename F>
	void sweep(F has_ended) {
		std::vector<uint64_t> ended;
		for (const KeyValue<uint64_t, Record> &record : table.get().records) {
			if (has_ended(record.key, record.value.value)) {
				ended.push_back(record.key);
			}
		}
		for (const uint64_t key : ended) {
			forget(key);
		}
		most_before_sweep = MAX(few, 2 * table.get().records.size());
	}
};

} // namespace godot
