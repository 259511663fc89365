/*
 * Wraps std::vector in the engine's naming and index checks. Reading or writing through a bad
 * index crashes, while inserting or removing at one reports an error and leaves the list
 * unchanged. Pointers from ptr(), begin() and end() go straight to the storage, so they stop being
 * valid once the list grows beyond its capacity.
 */
#pragma once

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <initializer_list>
#include <vector>

namespace godot {

// A list of its own: copying it copies every element, and nothing is shared or checked beyond the bounds.
template <typename T, typename U = uint32_t, bool force_trivial = false, bool tight = false>
class LocalVector {
	static_assert(!std::is_same_v<T, bool>, "A list of bits gives no references: hold uint8_t.");
	std::vector<T> items;

	void check(U p_index) const { CRASH_BAD_INDEX(p_index, items.size()); }

public:
	U size() const { return U(items.size()); }
	bool is_empty() const { return items.empty(); }
	T *ptr() { return items.data(); }
	const T *ptr() const { return items.data(); }

	T &operator[](U p_index) {
		check(p_index);
		return items[p_index];
	}
	const T &operator[](U p_index) const {
		check(p_index);
		return items[p_index];
	}

	// Taken by value, so an element of this same list can be pushed even when growing moves the
	// storage.
	void push_back(T p_item) { items.push_back(std::move(p_item)); }
	void insert(U p_at, T p_item) {
		// An index equal to the size is allowed and appends.
		ERR_FAIL_INDEX(p_at, items.size() + 1);
		items.insert(items.begin() + p_at, std::move(p_item));
	}
	void remove_at(U p_index) {
		ERR_FAIL_INDEX(p_index, items.size());
		items.erase(items.begin() + p_index);
	}
	// Fast, but the last element takes the place.
	void remove_at_unordered(U p_index) {
		ERR_FAIL_INDEX(p_index, items.size());
		// The last element needs no replacement, and this keeps it from being moved onto itself.
		// Removing 0 from a, b, c leaves c, b.
		if (size_t(p_index) + 1 != items.size()) {
			items[p_index] = std::move(items.back());
		}
		items.pop_back();
	}
	// Removes only the first equal element and tells whether there was one.
	bool erase(const T &p_item) {
		const int64_t at = find(p_item);
		if (at >= 0) {
			items.erase(items.begin() + at);
		}
		return at >= 0;
	}
	// Gives -1 when nothing matches, also when p_from is past the end.
	int64_t find(const T &p_item, U p_from = 0) const {
		for (size_t i = p_from; i < items.size(); i++) {
			if (items[i] == p_item) {
				return int64_t(i);
			}
		}
		return -1;
	}
	bool has(const T &p_item) const { return find(p_item) >= 0; }

	void clear() { items.clear(); }
	// Gives the memory back, whereas clear() keeps the capacity for reuse.
	void reset() { std::vector<T>().swap(items); }
	void reserve(U p_count) { items.reserve(p_count); }
	void resize(U p_count) { items.resize(p_count); }

	// Stable: elements that compare equal keep their order.
	void sort() { std::stable_sort(items.begin(), items.end()); }
	template <typename C>
	void sort_custom(const C &p_less = C()) {
		std::stable_sort(items.begin(), items.end(), p_less);
	}
	void reverse() { std::reverse(items.begin(), items.end()); }

	T *begin() { return items.data(); }
	T *end() { return items.data() + items.size(); }
	const T *begin() const { return items.data(); }
	const T *end() const { return items.data() + items.size(); }

	LocalVector() = default;
	LocalVector(std::initializer_list<T> p_init) : items(p_init) {}
};

} // namespace godot
