/*
 * Plain holders of two values; in KeyValue the key is const, since changing it in place would
 * leave a hash map's entry in the wrong slot.
 */
#pragma once

#include <utility>

namespace godot {

template <typename F, typename S>
struct Pair {
	F first{};
	S second{};

	bool operator==(const Pair &p_other) const { return first == p_other.first && second == p_other.second; }
	bool operator!=(const Pair &p_other) const { return !(*this == p_other); }

	Pair() = default;
	Pair(const F &p_first, const S &p_second) : first(p_first), second(p_second) {}
};

template <typename K, typename V>
struct KeyValue {
	const K key{};
	V value{};

	KeyValue(const K &p_key, V p_value) : key(p_key), value(std::move(p_value)) {}
};

} // namespace godot
