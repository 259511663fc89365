/*
 * A growable array in one block of raw memory, where the first count places hold living elements
 * and the rest up to capacity hold none. reserve() is the one place that allocates; push_back(),
 * resize() and copying go through it and then construct elements in the free part. Elements end in
 * shrink(), which keeps the block, while reset() gives the block back too. A new block makes
 * earlier pointers and iterators invalid.
 */
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/templates/holds_function.hpp>

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <new>

namespace godot {

// A list of its own: copying it copies every element. It grows by moving bytes, so nothing that points into itself may
// live here.
template <typename T, typename U = uint32_t, bool force_trivial = false, bool tight = false>
class LocalVector {
	T *items = nullptr;
	U count = 0;
	U capacity = 0;

	// What resize() leaves in plain types, so that nothing comes to count on zeros.
	static constexpr int RUBBISH = 0xbe;

	void shrink(U p_count) {
		std::destroy(items + p_count, items + count);
		count = p_count;
	}

public:
	U size() const { return count; }
	bool is_empty() const { return count == 0; }
	T *ptr() { return items; }
	const T *ptr() const { return items; }

	T &operator[](U p_index) {
		CRASH_BAD_INDEX(p_index, count);
		return items[p_index];
	}
	const T &operator[](U p_index) const {
		CRASH_BAD_INDEX(p_index, count);
		return items[p_index];
	}

	// Taken by value, so that pushing an element of this same list works even when reserve() frees
	// the old block.
	void push_back(T p_item) {
		if (count == capacity) {
			reserve(count + 1);
		}
		new (items + count++) T(std::move(p_item));
	}
	void insert(U p_at, T p_item) {
		ERR_FAIL_INDEX(p_at, count + 1);
		push_back(std::move(p_item));
		// The new item is at the end and is turned into place: with x inserted at 1, a b c x
		// becomes a x b c.
		std::rotate(begin() + p_at, end() - 1, end());
	}
	void remove_at(U p_index) {
		ERR_FAIL_INDEX(p_index, count);
		std::move(begin() + p_index + 1, end(), begin() + p_index);
		shrink(count - 1);
	}
	bool erase(const T &p_item) {
		const int64_t at = find(p_item);
		if (at >= 0) {
			remove_at(U(at));
		}
		return at >= 0;
	}
	int64_t find(const T &p_item, U p_from = 0) const {
		for (U i = p_from; i < count; i++) {
			if (items[i] == p_item) {
				return int64_t(i);
			}
		}
		return -1;
	}
	bool has(const T &p_item) const { return find(p_item) >= 0; }

	void clear() { shrink(0); }
	void reset() {
		clear();
		::operator delete(std::exchange(items, nullptr));
		capacity = 0;
	}
	void reserve(U p_count) {
		static_assert(!FunctionFinder::finds<T>(), "A std::function points into itself under libc++.");
		if (p_count <= capacity) {
			return;
		}
		// At least doubles, so repeated push_back() on an empty list gives capacities of 1, 2, 4
		// and 8.
		capacity = std::max(p_count, U(capacity * 2));
		void *grown = ::operator new(capacity * sizeof(T));
		if (items) {
			// The bytes take along whatever the old elements owned, which is why the old block is
			// freed without destroying them.
			memcpy(grown, static_cast<void *>(items), count * sizeof(T));
		}
		::operator delete(std::exchange(items, static_cast<T *>(grown)));
	}
	void resize(U p_count) {
		if (p_count <= count) {
			return shrink(p_count);
		}
		reserve(p_count);
		memset(static_cast<void *>(end()), RUBBISH, (p_count - count) * sizeof(T));
		// Default construction leaves plain types as they are, so a new uint32_t reads 0xbebebebe.
		// With force_trivial no constructor runs for any type, and the caller has to fill the
		// elements.
		if constexpr (!force_trivial) {
			std::uninitialized_default_construct(end(), begin() + p_count);
		}
		count = p_count;
	}

	void sort() { std::stable_sort(begin(), end()); }
	template <typename C>
	void sort_custom(const C &p_less = C()) {
		std::stable_sort(begin(), end(), p_less);
	}
	void reverse() { std::reverse(begin(), end()); }

	T *begin() { return items; }
	T *end() { return items + count; }
	const T *begin() const { return items; }
	const T *end() const { return items + count; }

	void operator=(const LocalVector &p_other) {
		// Clearing would destroy the source if both were the same list.
		if (this != &p_other) {
			clear();
			reserve(p_other.count);
			std::uninitialized_copy(p_other.begin(), p_other.end(), items);
			count = p_other.count;
		}
	}
	void operator=(LocalVector &&p_other) {
		if (this != &p_other) {
			reset();
			items = std::exchange(p_other.items, nullptr);
			count = std::exchange(p_other.count, 0);
			capacity = std::exchange(p_other.capacity, 0);
		}
	}

	LocalVector() = default;
	explicit LocalVector(const LocalVector &p_other) { *this = p_other; }
	LocalVector(LocalVector &&p_other) { *this = std::move(p_other); }
	LocalVector(std::initializer_list<T> p_init) {
		reserve(U(p_init.size()));
		for (const T &item : p_init) {
			push_back(item);
		}
	}
	~LocalVector() {
		static_assert(std::is_default_constructible_v<T>, "What a LocalVector holds needs a default constructor.");
		reset();
	}
};

} // namespace godot
