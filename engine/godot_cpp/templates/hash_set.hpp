/*
 * Builds a set on HashMap by storing an empty value with each key. Lookups, removal and order are
 * the map's own, and iteration shows only the keys.
 */
#pragma once

#include <godot_cpp/templates/hash_map.hpp>

namespace godot {

// Keeps the order of insertion.
template <typename T, typename Hasher = HashMapHasherDefault, typename Comparator = HashMapComparatorDefault>
class HashSet {
	struct Nothing {};
	using Map = HashMap<T, Nothing, Hasher, Comparator>;
	Map map;

public:
	class Iterator {
		friend class HashSet;
		typename Map::ConstIterator at;

		explicit Iterator(const typename Map::ConstIterator &p_at) : at(p_at) {}

	public:
		// Keys are handed out as const: changing one in place would leave it filed under its old
		// hash.
		const T &operator*() const { return at->key; }
		const T *operator->() const { return &at->key; }
		Iterator &operator++() {
			++at;
			return *this;
		}
		bool operator==(const Iterator &p_other) const { return at == p_other.at; }
		bool operator!=(const Iterator &p_other) const { return at != p_other.at; }
		explicit operator bool() const { return bool(at); }
	};

	uint32_t size() const { return map.size(); }
	bool is_empty() const { return map.is_empty(); }
	bool has(const T &p_key) const { return map.has(p_key); }
	Iterator find(const T &p_key) const { return Iterator(map.find(p_key)); }
	Iterator insert(const T &p_key) {
		// A key that is already there is returned untouched, so neither it nor its place in the
		// order changes.
		const typename Map::ConstIterator found = const_cast<const Map &>(map).find(p_key);
		return Iterator(found ? found : typename Map::ConstIterator(map.insert(p_key, Nothing())));
	}
	bool erase(const T &p_key) { return map.erase(p_key); }
	void clear() { map.clear(); }
	void reserve(uint32_t p_count) { map.reserve(p_count); }

	Iterator begin() const { return Iterator(map.begin()); }
	Iterator end() const { return Iterator(map.end()); }

	HashSet() = default;
	// Duplicates collapse into the first one: { 3, 1, 3 } holds 3 and then 1.
	HashSet(std::initializer_list<T> p_init) {
		for (const T &key : p_init) {
			insert(key);
		}
	}
};

} // namespace godot
