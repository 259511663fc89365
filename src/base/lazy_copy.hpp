#pragma once

#include "values.hpp"

#include <godot_cpp/variant/array.hpp>

namespace godot {

// An own_copy() for whoever looks at a list in every frame. The engine copies the items only when one of the lists that
// share them is written, and until then same_value() sees at once that they are the same.
inline Variant lazy_copy(const Variant &value) {
	if (value.get_type() != Variant::ARRAY) {
		return own_copy(value);
	}
	const Array list = value;
	for (const Variant &item : list) {
		// What lies in a list of lists can be written without a word to that.
		if (item.get_type() >= Variant::DICTIONARY) {
			return own_copy(value);
		}
	}
	return list.duplicate();
}

} // namespace godot
