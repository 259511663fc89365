#pragma once

#include "base/values.hpp"

#include <optional>

namespace godot {

// A whole number that something is added to. A fraction has no room for every one beyond 2^53, so it doesn't go by way
// of that. Nothing when one of the two has a fraction, or when the sum is too big.
inline std::optional<int64_t> whole_sum(const Variant &held, double added) {
	if (held.get_type() != Variant::INT) {
		return std::nullopt;
	}
	const int64_t whole = to_whole(added);
	int64_t sum = 0;
	const bool is_whole = double(whole) == added && !__builtin_add_overflow(int64_t(held), whole, &sum);
	return is_whole ? std::optional(sum) : std::nullopt;
}

} // namespace godot
