#pragma once

#include "values.hpp"

#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/variant_internal.hpp>

#include <vector>

namespace godot {

// Lists that are looked at in every frame. The engine lets a copy share the items of the first until one of the two is
// written: so a copy costs next to nothing, and so does it to see that nothing has changed since.

// The list or the table that a value is known to hold. A handle of one's own takes as long as a look at ten items.
inline const Array &list_in(const Variant &value) {
	return *VariantInternal::get_internal_value<Array>(&value);
}
inline Array &list_in(Variant &r_value) {
	return *VariantInternal::get_internal_value<Array>(&r_value);
}
inline Dictionary &table_in(Variant &r_value) {
	return *VariantInternal::get_internal_value<Dictionary>(&r_value);
}

// True only for lists that are the same.
inline bool share_items(const Array &one, const Array &other) {
	return one.size() == other.size() && one.begin() == other.begin();
}

// An own_copy() that shares its items for as long as it can.
inline Variant lazy_copy(const Variant &value) {
	if (value.get_type() != Variant::ARRAY) {
		return own_copy(value);
	}
	const Array &list = list_in(value);
	for (const Variant &item : list) {
		// What lies in a list of lists can be written without a word to that.
		if (item.get_type() >= Variant::DICTIONARY) {
			return own_copy(value);
		}
	}
	return value.duplicate();
}

// What was made of each item, until the list is written.
template <typename T>
class ReadList {
public:
	template <typename F>
	const std::vector<T> &of(const Array &list, F read_item) {
		if (!share_items(list, seen)) {
			items.clear();
			for (const Variant &item : list) {
				items.push_back(read_item(item));
			}
			seen = list.duplicate();
		}
		return items;
	}

private:
	Array seen;
	std::vector<T> items;
};

} // namespace godot
