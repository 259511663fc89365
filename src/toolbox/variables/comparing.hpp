#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// What can be asked of a value, in the order in which the kinds that offer all of it number their tests.
enum class Comparison : int64_t {
	EQUALS,
	NOT_EQUALS,
	GREATER,
	GREATER_OR_EQUAL,
	LESS,
	LESS_OR_EQUAL,
	IS_TRUE,
	IS_FALSE,
};

// Which is greater goes by what the two are as numbers. A number that names no comparison asks IS_FALSE.
bool compares(const Variant &value, Comparison how, const Variant &other);
// For captions: ">=". Empty for what has no sign.
const char *sign_of(Comparison how);

} // namespace godot
