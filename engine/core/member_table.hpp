#pragma once

#include <godot_cpp/variant/string_name.hpp>

#include <cstdint>
#include <vector>

namespace godot {

// Names to things that live elsewhere. Copying one is copying memory, which is how a class takes over what it
// inherits. Whoever owns the thing holds its name as well.
template <typename T>
class MemberTable {
	struct Slot {
		const void *name;
		T *item;
	};

	std::vector<Slot> slots;
	uint32_t count = 0;

	static size_t start_of(const void *p_name) { return size_t(uintptr_t(p_name) >> 4) * 0x9E3779B97F4A7C15 >> 20; }

	void place(const void *p_name, T *p_item) {
		const size_t mask = slots.size() - 1;
		size_t at = start_of(p_name) & mask;
		while (slots[at].name && slots[at].name != p_name) {
			at = (at + 1) & mask;
		}
		count += slots[at].name == nullptr;
		slots[at] = { p_name, p_item };
	}

public:
	T *find(const StringName &p_name) const {
		const void *name = p_name.data_unique_pointer();
		if (slots.empty() || !name) {
			return nullptr;
		}
		const size_t mask = slots.size() - 1;
		for (size_t at = start_of(name) & mask; slots[at].name; at = (at + 1) & mask) {
			if (slots[at].name == name) {
				return slots[at].item;
			}
		}
		return nullptr;
	}

	void insert(const StringName &p_name, T *p_item) {
		if ((count + 1) * 2 > slots.size()) {
			std::vector<Slot> old(slots.empty() ? 16 : slots.size() * 2);
			old.swap(slots);
			count = 0;
			for (const Slot &slot : old) {
				if (slot.name) {
					place(slot.name, slot.item);
				}
			}
		}
		place(p_name.data_unique_pointer(), p_item);
	}
};

} // namespace godot
