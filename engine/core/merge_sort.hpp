#pragma once

#include <algorithm>
#include <utility>
#include <vector>

namespace godot {

// Equal values keep their order. It stays inside the list whatever the comparison answers, which may be a script's.
template <typename T, typename Less>
void merge_sort(std::vector<T> &r_items, const Less &p_less) {
	std::vector<T> other(r_items.size());
	for (size_t width = 1; width < r_items.size(); width *= 2) {
		for (size_t begin = 0; begin < r_items.size(); begin += 2 * width) {
			size_t left = begin;
			const size_t middle = std::min(begin + width, r_items.size());
			size_t right = middle;
			const size_t end = std::min(begin + 2 * width, r_items.size());
			for (size_t to = begin; to < end; to++) {
				const bool from_right = left == middle || (right < end && p_less(r_items[right], r_items[left]));
				other[to] = std::move(r_items[from_right ? right++ : left++]);
			}
		}
		std::swap(r_items, other);
	}
}

} // namespace godot
