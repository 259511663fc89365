/*
 * An array that is cheap to copy: copies hold the same std::vector through a shared pointer, and
 * what changes elements first calls own(), which makes a private copy if anyone else holds it.
 * Reading doesn't do so, and accordingly operator[] and the iterators give const access only. A
 * null pointer counts as an empty array.
 */
#pragma once

#include <godot_cpp/core/error_macros.hpp>

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <vector>

namespace godot {

// Copies share their elements until one of them is written to.
template <typename T>
class Vector {
	using Items = std::vector<T>;
	std::shared_ptr<Items> shared;

	Items &own() {
		if (!shared) {
			shared = std::make_shared<Items>();
		} else if (shared.use_count() > 1) {
			shared = std::make_shared<Items>(*shared);
		}
		return *shared;
	}

public:
	using Size = int64_t;

	Size size() const { return shared ? Size(shared->size()) : 0; }
	bool is_empty() const { return size() == 0; }
	const T *ptr() const { return shared ? shared->data() : nullptr; }
	// The pointer is good until the next change of size. It also has to be fetched again after
	// this vector is copied, or writes through it would show in the copy.
	T *ptrw() { return own().data(); }

	const T &operator[](Size p_index) const {
		CRASH_BAD_INDEX(p_index, size());
		return (*shared)[size_t(p_index)];
	}
	const T &get(Size p_index) const { return (*this)[p_index]; }
	void set(Size p_index, const T &p_item) {
		ERR_FAIL_INDEX(p_index, size());
		own()[size_t(p_index)] = p_item;
	}

	bool push_back(T p_item) {
		own().push_back(std::move(p_item));
		return false;
	}
	void append(T p_item) { push_back(std::move(p_item)); }
	void append_array(const Vector<T> &p_other) {
		// Holds a share during the insertion: when a vector is appended to itself, own() then
		// makes a copy and the range being read stays untouched.
		const Vector<T> other = p_other;
		own().insert(own().end(), other.begin(), other.end());
	}
	void insert(Size p_at, const T &p_item) {
		ERR_FAIL_INDEX(p_at, size() + 1);
		own().insert(own().begin() + p_at, p_item);
	}
	void remove_at(Size p_index) {
		ERR_FAIL_INDEX(p_index, size());
		own().erase(own().begin() + p_index);
	}
	bool erase(const T &p_item) {
		const Size at = find(p_item);
		if (at >= 0) {
			remove_at(at);
		}
		return at >= 0;
	}
	Size find(const T &p_item, Size p_from = 0) const {
		for (Size i = p_from; i < size(); i++) {
			if ((*shared)[size_t(i)] == p_item) {
				return i;
			}
		}
		return -1;
	}
	bool has(const T &p_item) const { return find(p_item) >= 0; }

	// Other holders keep the elements; only this share is dropped.
	void clear() { shared.reset(); }
	// New elements are value-initialized, so numbers start at 0.
	void resize(Size p_size) { own().resize(size_t(p_size)); }
	void reverse() { std::reverse(own().begin(), own().end()); }
	void sort() { std::stable_sort(own().begin(), own().end()); }
	template <typename C>
	void sort_custom() {
		std::stable_sort(own().begin(), own().end(), C());
	}

	const T *begin() const { return ptr(); }
	const T *end() const { return ptr() + size(); }

	bool operator==(const Vector<T> &p_other) const {
		return size() == p_other.size() && std::equal(begin(), end(), p_other.begin());
	}
	bool operator!=(const Vector<T> &p_other) const { return !(*this == p_other); }

	Vector() = default;
	Vector(std::initializer_list<T> p_init) : shared(std::make_shared<Items>(p_init)) {}
};

} // namespace godot
