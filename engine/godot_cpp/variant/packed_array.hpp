#pragma once

#include <godot_cpp/core/defs.hpp>

#include <algorithm>
#include <atomic>
#include <initializer_list>
#include <memory>
#include <new>

namespace godot {

class Array;

// Numbers, vectors or texts side by side. Copies share them until one of them is written.
template <typename Self, typename T> class PackedArray {
	struct Data {
		std::atomic<uint32_t> holders;
		int64_t size;
		int64_t capacity;
		T *items() { return reinterpret_cast<T *>(this + 1); }
	};
	static_assert(alignof(T) <= alignof(Data), "the items follow the header");
	Data *data = nullptr;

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
		Data *made = make(std::max(p_capacity, held + (shared ? 0 : held / 2)));
		if (shared) {
			std::uninitialized_copy_n(data->items(), held, made->items());
		} else if (data) {
			std::uninitialized_move_n(data->items(), held, made->items());
		}
		made->size = held;
		release();
		data = made;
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

	const T &operator[](int64_t p_index) const;
	T &operator[](int64_t p_index);
	T get(int64_t p_index) const { return self()[p_index]; }
	void set(int64_t p_index, const T &p_value) { self()[p_index] = p_value; }

	int64_t resize(int64_t p_new_size);
	void clear() { release(); }
	bool push_back(const T &p_value) {
		T value = p_value; // It may be one of ours.
		own(size() + 1);
		new (data->items() + data->size) T(std::move(value));
		data->size++;
		return false;
	}
	bool append(const T &p_value) { return push_back(p_value); }
	void append_array(const Self &p_array);
	int64_t insert(int64_t p_at_index, const T &p_value);
	void remove_at(int64_t p_index);
	bool erase(const T &p_value);
	void fill(const T &p_value) { std::fill_n(ptrw(), size(), p_value); }
	void reverse() { std::reverse(begin(), end()); }
	void sort();
	Self duplicate() const { return self(); }
	Self slice(int64_t p_begin, int64_t p_end = 2147483647) const;
	int64_t find(const T &p_value, int64_t p_from = 0) const;
	int64_t rfind(const T &p_value, int64_t p_from = -1) const;
	int64_t count(const T &p_value) const { return std::count(begin(), end(), p_value); }
	bool has(const T &p_value) const { return find(p_value) != -1; }
	int64_t bsearch(const T &p_value, bool p_before = true) const;

	bool operator==(const Self &p_other) const {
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
