/*
 * Keeps a set of enum flags in one 64-bit integer, and converts from and to that integer without a
 * cast.
 */
#pragma once

#include <cstdint>

namespace godot {

// Any of an enum's values together.
template <typename T>
class BitField {
	int64_t value = 0;

public:
	BitField &set_flag(T p_flag) {
		value |= int64_t(p_flag);
		return *this;
	}
	// One common bit is enough: a value of 1 has the flag 3. A flag of 0 is never found.
	bool has_flag(T p_flag) const { return value & int64_t(p_flag); }
	operator int64_t() const { return value; }

	BitField() = default;
	BitField(int64_t p_value) : value(p_value) {}
	BitField(T p_value) : value(int64_t(p_value)) {}
};

} // namespace godot
