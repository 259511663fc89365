#pragma once

#include "lasting.hpp"

#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <memory>

namespace godot {

// What is the same for all who have the same key is made once, and ends with the last of them.
template <typename T>
class SharedByKey {
public:
	// Null when nobody holds one.
	std::shared_ptr<T> find(uint64_t key) {
		const std::weak_ptr<T> *shared = all.get().getptr(key);
		return shared ? shared->lock() : nullptr;
	}
	void share(uint64_t key, const std::shared_ptr<T> &value) {
		if (all.get().size() >= enough) {
			forget_ended();
		}
		all.get()[key] = value;
	}
	void forget(uint64_t key) { all.get().erase(key); }

private:
	static constexpr uint32_t few = 64;

	Lasting<HashMap<uint64_t, std::weak_ptr<T>>> all;
	// Those that have ended are forgotten once there are so many.
	uint32_t enough = few;

	void forget_ended() {
		LocalVector<uint64_t> ended;
		for (const KeyValue<uint64_t, std::weak_ptr<T>> &shared : all.get()) {
			if (shared.value.expired()) {
				ended.push_back(shared.key);
			}
		}
		for (const uint64_t key : ended) {
			forget(key);
		}
		enough = MAX(few, 2 * all.get().size());
	}
};

} // namespace godot
