/*
 * Finds values by key through a table of slots with open addressing, while the entries themselves
 * are allocated one by one and chained in the order they were added. Lookups go through slot_of(),
 * new keys through add() and removals through remove_slot(), which keep the table, the chain and
 * the count in step. Growing replaces only the slots. The memory of an erased entry goes to a
 * spare chain that add() draws from first, and only the destructor frees it.
 */
#pragma once

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/templates/hashfuncs.hpp>
#include <godot_cpp/templates/pair.hpp>

#include <initializer_list>
#include <new>
#include <utility>

namespace godot {

// Keeps the order of insertion. An entry stays where it is in memory until it is erased.
template <typename K, typename V, typename Hasher = HashMapHasherDefault,
		typename Comparator = HashMapComparatorDefault>
class HashMap {
	struct Entry {
		Entry *next;
		Entry *previous;
		KeyValue<K, V> data;
	};
	struct Slot {
		// The full hash is kept so that unequal keys can be told apart without a comparison, and
		// so that growing need not hash again. A null entry marks a free slot; a hash of 0
		// doesn't, since a key may well hash to 0.
		uint32_t hash;
		Entry *entry;
	};

	Slot *slots = nullptr;
	// The number of slots less one. That number is a power of two, so hash & mask gives a slot:
	// with 8 slots, hash 13 lands in slot 5.
	uint32_t mask = 0;
	uint32_t count = 0;
	Entry *first = nullptr;
	Entry *last = nullptr;
	// Memory of erased entries, so that a map which comes and goes allocates nothing.
	Entry *spare = nullptr;

	template <typename Data, typename Item>
	class Walk {
		friend class HashMap;
		Item *entry = nullptr;

	public:
		Data &operator*() const { return entry->data; }
		Data *operator->() const { return &entry->data; }
		Walk &operator++() {
			entry = entry->next;
			return *this;
		}
		Walk &operator--() {
			entry = entry->previous;
			return *this;
		}
		bool operator==(const Walk &p_other) const { return entry == p_other.entry; }
		bool operator!=(const Walk &p_other) const { return entry != p_other.entry; }
		explicit operator bool() const { return entry != nullptr; }
		void operator=(const Walk &p_other) { entry = p_other.entry; }
		operator Walk<const Data, const Item>() const { return Walk<const Data, const Item>(entry); }

		explicit Walk(Item *p_entry) : entry(p_entry) {}
		Walk(const Walk &p_other) = default;
		Walk() = default;
	};

	Slot *slot_of(const K &p_key) const {
		if (!slots) {
			return nullptr;
		}
		const uint32_t hash = Hasher::hash(p_key);
		// Ends at the first free slot, which exists because add() keeps at least a quarter of them
		// free. It also relies on remove_slot() leaving no gap between an entry and its wanted
		// slot.
		for (uint32_t at = hash & mask; slots[at].entry; at = (at + 1) & mask) {
			if (slots[at].hash == hash && Comparator::compare(slots[at].entry->data.key, p_key)) {
				return &slots[at];
			}
		}
		return nullptr;
	}

	void place(uint32_t p_hash, Entry *p_entry) {
		uint32_t at = p_hash & mask;
		while (slots[at].entry) {
			at = (at + 1) & mask;
		}
		slots[at] = { p_hash, p_entry };
	}

	void grow(uint32_t p_slots) {
		Slot *old = slots;
		const uint32_t old_slots = old ? mask + 1 : 0;
		slots = new Slot[p_slots]();
		mask = p_slots - 1;
		for (uint32_t i = 0; i < old_slots; i++) {
			if (old[i].entry) {
				place(old[i].hash, old[i].entry);
			}
		}
		delete[] old;
	}

	Entry *add(const K &p_key, V p_value) {
		// Six entries fit in 8 slots: for the seventh, 28 is more than 24 and the table doubles to
		// 16.
		if (!slots || (count + 1) * 4 > (mask + 1) * 3) {
			grow(slots ? (mask + 1) * 2 : 8);
		}
		void *memory = spare;
		if (memory) {
			// The first bytes of a spare entry hold the pointer to the next one, as remove_slot()
			// left it.
			spare = *static_cast<Entry **>(memory);
		} else {
			memory = ::operator new(sizeof(Entry));
		}
		Entry *entry = new (memory) Entry{ nullptr, last, KeyValue<K, V>(p_key, std::move(p_value)) };
		(last ? last->next : first) = entry;
		last = entry;
		count++;
		place(Hasher::hash(p_key), entry);
		return entry;
	}

	void remove_slot(Slot *p_slot) {
		Entry *entry = p_slot->entry;
		// Close the gap: whatever stands behind it and may stand nearer to its place moves up.
		uint32_t gap = uint32_t(p_slot - slots);
		for (uint32_t at = (gap + 1) & mask; slots[at].entry; at = (at + 1) & mask) {
			const uint32_t wanted = slots[at].hash & mask;
			// An entry may move only if the gap isn't before its wanted slot. With 8 slots and a
			// gap at 2, an entry at 4 that wanted 2 is 2 steps off and 2 from the gap, so it
			// moves; one at 3 that wanted 3 is 0 steps off and stays.
			if (((at - wanted) & mask) >= ((at - gap) & mask)) {
				slots[gap] = slots[at];
				gap = at;
			}
		}
		slots[gap] = { 0, nullptr };
		(entry->previous ? entry->previous->next : first) = entry->next;
		(entry->next ? entry->next->previous : last) = entry->previous;
		count--;
		// From here the key is gone, and the spare link then overwrites the next pointer. An
		// iterator therefore has to step past an entry before it is removed.
		entry->~Entry();
		*reinterpret_cast<Entry **>(entry) = spare;
		spare = entry;
	}

public:
	using Iterator = Walk<KeyValue<K, V>, Entry>;
	using ConstIterator = Walk<const KeyValue<K, V>, const Entry>;

	uint32_t size() const { return count; }
	bool is_empty() const { return count == 0; }

	V *getptr(const K &p_key) {
		Slot *slot = slot_of(p_key);
		return slot ? &slot->entry->data.value : nullptr;
	}
	const V *getptr(const K &p_key) const {
		const Slot *slot = slot_of(p_key);
		return slot ? &slot->entry->data.value : nullptr;
	}
	V &get(const K &p_key) {
		V *value = getptr(p_key);
		CRASH_COND_MSG(!value, "HashMap key not found.");
		return *value;
	}
	const V &get(const K &p_key) const {
		const V *value = getptr(p_key);
		CRASH_COND_MSG(!value, "HashMap key not found.");
		return *value;
	}
	bool has(const K &p_key) const { return slot_of(p_key) != nullptr; }

	Iterator find(const K &p_key) {
		Slot *slot = slot_of(p_key);
		return Iterator(slot ? slot->entry : nullptr);
	}
	ConstIterator find(const K &p_key) const {
		const Slot *slot = slot_of(p_key);
		return ConstIterator(slot ? slot->entry : nullptr);
	}

	V &operator[](const K &p_key) {
		Slot *slot = slot_of(p_key);
		return slot ? slot->entry->data.value : add(p_key, V())->data.value;
	}
	// Can't add a missing key as the other version does, so it crashes on one.
	const V &operator[](const K &p_key) const { return get(p_key); }

	Iterator insert(const K &p_key, const V &p_value) {
		Slot *slot = slot_of(p_key);
		if (slot) {
			slot->entry->data.value = p_value;
			return Iterator(slot->entry);
		}
		return Iterator(add(p_key, V(p_value)));
	}

	bool erase(const K &p_key) {
		Slot *slot = slot_of(p_key);
		if (slot) {
			remove_slot(slot);
		}
		return slot != nullptr;
	}
	void remove(const Iterator &p_iterator) {
		if (p_iterator) {
			remove_slot(slot_of(p_iterator->key));
		}
	}

	void clear() {
		while (first) {
			remove_slot(slot_of(first->data.key));
		}
	}

	void reserve(uint32_t p_count) {
		uint32_t wanted = slots ? mask + 1 : 8;
		while (p_count * 4 > wanted * 3) {
			wanted *= 2;
		}
		if (!slots || wanted > mask + 1) {
			grow(wanted);
		}
	}

	Iterator begin() { return Iterator(first); }
	Iterator end() { return Iterator(nullptr); }
	ConstIterator begin() const { return ConstIterator(first); }
	ConstIterator end() const { return ConstIterator(nullptr); }

	HashMap &operator=(const HashMap &p_other) {
		if (this != &p_other) {
			clear();
			for (const KeyValue<K, V> &pair : p_other) {
				insert(pair.key, pair.value);
			}
		}
		return *this;
	}
	// Swaps instead of freeing: the other map ends up with this one's entries, or with nothing
	// when called from the move constructor.
	HashMap &operator=(HashMap &&p_other) {
		std::swap(slots, p_other.slots);
		std::swap(mask, p_other.mask);
		std::swap(count, p_other.count);
		std::swap(first, p_other.first);
		std::swap(last, p_other.last);
		std::swap(spare, p_other.spare);
		return *this;
	}

	HashMap() = default;
	explicit HashMap(const HashMap &p_other) { *this = p_other; }
	HashMap(HashMap &&p_other) { *this = std::move(p_other); }
	HashMap(std::initializer_list<KeyValue<K, V>> p_init) {
		for (const KeyValue<K, V> &pair : p_init) {
			insert(pair.key, pair.value);
		}
	}
	~HashMap() {
		while (first) {
			Entry *entry = first;
			first = entry->next;
			entry->~Entry();
			::operator delete(entry);
		}
		while (spare) {
			Entry *entry = spare;
			spare = *reinterpret_cast<Entry **>(entry);
			::operator delete(entry);
		}
		delete[] slots;
	}
};

} // namespace godot
