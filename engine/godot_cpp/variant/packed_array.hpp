/*
 * Keeps items in one block with a counted header in front and copies them only when a shared array
 * is written. Reading goes through ptr, and writing through own or ptrw, which first make sure
 * that the block belongs to this array alone. The methods that change the size build on own,
 * resize and push_back. Self is the derived array type, so that methods can take and return it. A
 * pointer or reference to an item holds only until the next write, since that may move the items
 * to a new block.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <atomic>
#include <initializer_list>
#include <memory>
#include <new>
#include <type_traits>

namespace godot {

class Array;

// Numbers, vectors or texts side by side. Copies share them until one of them is written.
template <typename Self, typename T>
class PackedArray {
	// The items start right behind this header in the same allocation, and the first size of them
	// are constructed. The rest up to capacity is raw memory.
	struct Data {
		std::atomic<uint32_t> holders;
		int64_t size;
		int64_t capacity;
		T *items() { return reinterpret_cast<T *>(this + 1); }
	};
	static_assert(alignof(T) <= alignof(Data), "the items follow the header");
	[[no_unique_address]] MadeByEngine made_by_engine;
	Data *data = nullptr;

	// The memory is raw, so the counter is constructed in place. No items exist yet, and the
	// caller constructs them before raising size.
	static Data *make(int64_t p_capacity) {
		Data *made = static_cast<Data *>(::operator new(sizeof(Data) + size_t(p_capacity) * sizeof(T)));
		new (&made->holders) std::atomic<uint32_t>(1);
		made->size = 0;
		made->capacity = p_capacity;
		return made;
	}
	void release() {
		if (data && data->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) {
			std::destroy_n(data->items(), data->size);
			::operator delete(data);
		}
		data = nullptr;
	}
	// Ours alone, with room for so many.
	void own(int64_t p_capacity) {
		const bool shared = data && data->holders.load(std::memory_order_acquire) != 1;
		if (data && !shared && data->capacity >= p_capacity) {
			return;
		}
		const int64_t held = size();
		// Growing adds half again to keep repeated push_back cheap: 4 items in a full block of 4
		// that needs 5 get room for 6. A shared block is copied without the extra. Room for the
		// held items is kept even when fewer are asked for, as resize destroys the surplus
		// afterwards.
		Data *made = make(std::max(p_capacity, held + (shared ? 0 : held / 2)));
		if (shared) {
			std::uninitialized_copy_n(data->items(), held, made->items());
		} else if (data) {
			std::uninitialized_move_n(data->items(), held, made->items());
		}
		made->size = held;
		// Drops the old block only after its items were taken over. Items that were moved from are
		// destroyed with it.
		release();
		data = made;
	}
	static bool is_less(const T &p_a, const T &p_b) {
		if constexpr (std::is_floating_point_v<T>) {
			// NaN compares false with everything, which would break the strict order that sorting
			// needs. Here 1 comes before NaN, NaN never before 1, and two NaNs count as
			// equivalent.
			return p_a < p_b || (p_b != p_b && p_a == p_a); // What is no number goes last.
		} else {
			return p_a < p_b;
		}
	}
	// For operator[], which has no value to return on failure. The methods get and set report an
	// error instead.
	void check_index(int64_t p_index) const {
		if (unlikely(p_index < 0 || p_index >= size())) {
			_crash("An index is out of range of a packed array.");
		}
	}
	Self &self() { return static_cast<Self &>(*this); }
	const Self &self() const { return static_cast<const Self &>(*this); }

public:
	typedef T Item;

	PackedArray() = default;
	PackedArray(std::initializer_list<T> p_items) {
		if (p_items.size()) {
			own(int64_t(p_items.size()));
			std::uninitialized_copy(p_items.begin(), p_items.end(), data->items());
			data->size = int64_t(p_items.size());
		}
	}
	PackedArray(const PackedArray &p_other) : data(p_other.data) {
		if (data) {
			data->holders.fetch_add(1, std::memory_order_relaxed);
		}
	}
	PackedArray(PackedArray &&p_other) noexcept : data(p_other.data) { p_other.data = nullptr; }
	~PackedArray() { release(); }
	PackedArray &operator=(const PackedArray &p_other) {
		PackedArray copy(p_other);
		std::swap(data, copy.data);
		return *this;
	}
	PackedArray &operator=(PackedArray &&p_other) noexcept {
		std::swap(data, p_other.data);
		return *this;
	}

	int64_t size() const { return data ? data->size : 0; }
	bool is_empty() const { return size() == 0; }
	const T *ptr() const { return data ? data->items() : nullptr; }
	// Separates a shared block even if the caller then only reads, so use ptr for reading. Null if
	// there is no block.
	T *ptrw() {
		if (data) {
			own(data->size);
		}
		return data ? data->items() : nullptr;
	}
	const T *begin() const { return ptr(); }
	const T *end() const { return ptr() + size(); }
	T *begin() { return ptrw(); }
	T *end() { return ptrw() + size(); }

	const T &operator[](int64_t p_index) const {
		check_index(p_index);
		return data->items()[p_index];
	}
	// Picked on a non-const array even for reading, so it may copy the whole block.
	T &operator[](int64_t p_index) {
		check_index(p_index);
		return ptrw()[p_index];
	}
	T get(int64_t p_index) const {
		ERR_FAIL_INDEX_V(p_index, size(), T());
		return self()[p_index];
	}
	void set(int64_t p_index, const T &p_value) {
		ERR_FAIL_INDEX(p_index, size());
		self()[p_index] = p_value;
	}

	// New items are value-initialised, so numbers become 0. Shrinking destroys the surplus but
	// keeps the capacity of an unshared block.
	int64_t resize(int64_t p_new_size) {
		ERR_FAIL_COND_V(p_new_size < 0, ERR_INVALID_PARAMETER);
		own(p_new_size);
		T *items = data->items();
		if (p_new_size > data->size) {
			std::uninitialized_value_construct(items + data->size, items + p_new_size);
		} else {
			std::destroy(items + p_new_size, items + data->size);
		}
		data->size = p_new_size;
		return OK;
	}
	void clear() { release(); }
	bool push_back(const T &p_value) {
		// Taken before own, which may free the block that p_value refers to.
		T value = p_value; // It may be one of ours.
		own(size() + 1);
		new (data->items() + data->size) T(std::move(value));
		data->size++;
		return false;
	}
	bool append(const T &p_value) { return push_back(p_value); }
	void append_array(const Self &p_array) {
		// Holding a copy keeps the source block alive while own makes a new one. For [1, 2]
		// appended to itself, own sees two holders and copies both items, then they are copied
		// again from the old block.
		const Self added = p_array; // It may be this one.
		own(size() + added.size());
		std::uninitialized_copy_n(added.ptr(), added.size(), data->items() + data->size);
		data->size += added.size();
	}
	// Appends the value and rotates it into place: x at 1 in [a, b, c] goes through [a, b, c, x]
	// to [a, x, b, c]. An index equal to the size appends, and -1 means before the last item.
	int64_t insert(int64_t p_at_index, const T &p_value) {
		const int64_t at = p_at_index < 0 ? p_at_index + size() : p_at_index;
		ERR_FAIL_INDEX_V(at, size() + 1, ERR_INVALID_PARAMETER);
		push_back(p_value);
		std::rotate(begin() + at, end() - 1, end());
		return OK;
	}
	void remove_at(int64_t p_index) {
		const int64_t at = p_index < 0 ? p_index + size() : p_index;
		ERR_FAIL_INDEX(at, size());
		// Moves the item to the end and the ones behind it forward, keeping their order, so that
		// resize can drop it.
		std::rotate(begin() + at, begin() + at + 1, end());
		resize(size() - 1);
	}
	bool erase(const T &p_value) {
		const int64_t at = find(p_value);
		if (at != -1) {
			remove_at(at);
		}
		return at != -1;
	}
	void fill(const T &p_value) { std::fill_n(ptrw(), size(), p_value); }
	void reverse() { std::reverse(begin(), end()); }
	void sort() { std::sort(begin(), end(), is_less); }
	// Shares the block like any copy. The items are copied when one of the two is written.
	Self duplicate() const { return self(); }
	Self slice(int64_t p_begin, int64_t p_end = 2147483647) const {
		// Negative places count from the end and both are clamped: slice(-2) of 5 items takes 3
		// and 4. A beginning after the end is an error and gives an empty array.
		const int64_t first = CLAMP(p_begin < 0 ? p_begin + size() : p_begin, int64_t(0), size());
		const int64_t last = CLAMP(p_end < 0 ? p_end + size() : p_end, int64_t(0), size());
		Self part;
		ERR_FAIL_COND_V(first > last, part);
		for (int64_t i = first; i < last; i++) {
			part.push_back(ptr()[i]);
		}
		return part;
	}
	int64_t find(const T &p_value, int64_t p_from = 0) const {
		// Starts at p_from and goes up. With 5 items, -2 starts at 3 and -9 at 0.
		for (int64_t i = p_from < 0 ? MAX(p_from + size(), int64_t(0)) : p_from; i < size(); i++) {
			if (ptr()[i] == p_value) {
				return i;
			}
		}
		return -1;
	}
	int64_t rfind(const T &p_value, int64_t p_from = -1) const {
		// Starts no later than the last item and goes down. With 5 items, -9 gives -4, which skips
		// the loop and is returned as -1.
		int64_t i = MIN(p_from < 0 ? p_from + size() : p_from, size() - 1);
		while (i >= 0 && !(ptr()[i] == p_value)) {
			i--;
		}
		return MAX(i, int64_t(-1));
	}
	int64_t count(const T &p_value) const { return std::count(begin(), end(), p_value); }
	bool has(const T &p_value) const { return find(p_value) != -1; }
	// The array must already be sorted as sort does it. For 3 in [1, 3, 3, 5] the result is 1 with
	// p_before and 3 without, the places before and after the equal items.
	int64_t bsearch(const T &p_value, bool p_before = true) const {
		return p_before ? std::lower_bound(begin(), end(), p_value, is_less) - begin()
						: std::upper_bound(begin(), end(), p_value, is_less) - begin();
	}

	bool operator==(const Self &p_other) const {
		// Arrays that share a block are equal without looking at the items, even if they hold NaN,
		// which isn't equal to itself.
		return ptr() == p_other.ptr() || (size() == p_other.size() && std::equal(ptr(), ptr() + size(), p_other.ptr()));
	}
	bool operator!=(const Self &p_other) const { return !(*this == p_other); }
	Self operator+(const Self &p_other) const {
		Self sum = self();
		sum.append_array(p_other);
		return sum;
	}
};

} // namespace godot
