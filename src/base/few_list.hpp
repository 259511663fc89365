#pragma once

#include <godot_cpp/templates/local_vector.hpp>

#include <utility>

namespace godot {

// A list that holds its entries in itself as long as they are few, so that whoever reads it needn't wait for another
// piece of memory. Once there are more, all of them lie on the heap.
template <typename T, uint32_t Few>
class FewList {
public:
	uint32_t size() const { return count; }
	bool is_empty() const { return count == 0; }
	T *begin() { return count > Few ? many.ptr() : few; }
	const T *begin() const { return count > Few ? many.ptr() : few; }
	T *end() { return begin() + count; }
	const T *end() const { return begin() + count; }
	T &operator[](uint32_t p_index) { return begin()[p_index]; }
	const T &operator[](uint32_t p_index) const { return begin()[p_index]; }

	void push_back(T p_entry) { add() = std::move(p_entry); }
	// One more, as T() makes it.
	T &add() {
		for (uint32_t i = 0; i < Few && count == Few; i++) {
			many.push_back(std::exchange(few[i], T()));
		}
		if (count >= Few) {
			many.push_back(T());
		}
		count++;
		return end()[-1];
	}
	void clear() {
		for (uint32_t i = 0; i < count && count <= Few; i++) {
			few[i] = T();
		}
		many.clear();
		count = 0;
	}

private:
	uint32_t count = 0;
	// Beside the count: what isn't needed then lies behind it.
	LocalVector<T> many;
	T few[Few] = {};
};

} // namespace godot
