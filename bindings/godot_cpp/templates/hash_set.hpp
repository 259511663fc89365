/*
 * Holds distinct keys side by side in a vector, with a map from each key to its index for lookups.
 * insert() and erase() keep the two in step. An iterator is just an index into the vector, and one
 * at size() stands for the end and for a key that wasn't found.
 */
#pragma once

#include <godot_cpp/templates/hash_map.hpp>

#include <vector>

namespace godot {

// In the order of insertion until something is erased: the last key takes its place.
template <typename T, typename Hasher = HashMapHasherDefault, typename Comparator = HashMapComparatorDefault>
class HashSet {
	std::vector<T> keys;
	HashMap<T, uint32_t, Hasher, Comparator> places;

public:
	class Iterator {
		friend class HashSet;
		const HashSet *set;
		uint32_t at;

		Iterator(const HashSet *p_set, uint32_t p_at) : set(p_set), at(p_at) {}

	public:
		const T &operator*() const { return set->keys[at]; }
		const T *operator->() const { return &set->keys[at]; }
		Iterator &operator++() {
			++at;
			return *this;
		}
		bool operator==(const Iterator &p_other) const { return at == p_other.at; }
		bool operator!=(const Iterator &p_other) const { return at != p_other.at; }
		explicit operator bool() const { return at < set->size(); }
	};

	uint32_t size() const { return places.size(); }
	bool is_empty() const { return places.is_empty(); }
	bool has(const T &p_key) const { return places.has(p_key); }
	Iterator find(const T &p_key) const {
		const uint32_t *place = places.getptr(p_key);
		return Iterator(this, place ? *place : size());
	}
	Iterator insert(const T &p_key) {
		const Iterator found = find(p_key);
		if (!found) {
			places.insert(p_key, size());
			keys.push_back(p_key);
		}
		// The iterator was made from the size before the insertion, which is now the index of the
		// new key. So it points at the key whether that was new or not.
		return found;
	}
	bool erase(const T &p_key) {
		const Iterator found = find(p_key);
		if (!found) {
			return false;
		}
		// The last key gets its new index before p_key is erased. If both are the same key, the
		// erasure still removes it; the other way round, operator[] would add it back.
		places[keys.back()] = found.at;
		places.erase(p_key);
		std::swap(keys[found.at], keys.back());
		keys.pop_back();
		return true;
	}
	void clear() {
		keys.clear();
		places.clear();
	}
	void reserve(uint32_t p_count) {
		keys.reserve(p_count);
		places.reserve(p_count);
	}

	Iterator begin() const { return Iterator(this, 0); }
	Iterator end() const { return Iterator(this, size()); }

	HashSet &operator=(const HashSet &) = default;
	HashSet &operator=(HashSet &&p_other) {
		std::swap(keys, p_other.keys);
		std::swap(places, p_other.places);
		return *this;
	}

	HashSet() = default;
	explicit HashSet(const HashSet &) = default;
	HashSet(HashSet &&) = default;
	HashSet(std::initializer_list<T> p_init) {
		for (const T &key : p_init) {
			insert(key);
		}
	}
};

} // namespace godot
