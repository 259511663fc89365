#pragma once

#include "swept_map.hpp"

#include <memory>

namespace godot {

// What is the same for all who have the same key is made once, and ends with the last of them.
template <typename T>
class SharedByKey {
public:
	// Null when nobody holds one.
	std::shared_ptr<T> find(uint64_t key) {
		const std::weak_ptr<T> *shared = all.find(key);
		return shared ? shared->lock() : nullptr;
	}
	void share(uint64_t key, const std::shared_ptr<T> &value) {
		all.add(key, [](uint64_t, const std::weak_ptr<T> &shared) { return shared.expired(); }) = value;
	}
	void forget(uint64_t key) { all.forget(key); }

private:
	SweptMap<std::weak_ptr<T>> all;
};

} // namespace godot
