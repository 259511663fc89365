/*
 * Answers a comparison of two values and gives its sign: equality goes by same_value(), order by
 * as_number(), and the two truth tests leave the second value aside.
 */
#include "comparing.hpp"

#include "base/values.hpp"

using namespace godot;

bool godot::compares(const Variant &value, Comparison how, const Variant &other) {
	switch (how) {
		case Comparison::EQUALS:
			return same_value(value, other);
		case Comparison::NOT_EQUALS:
			return !same_value(value, other);
		case Comparison::GREATER:
			return as_number(value) > as_number(other);
		case Comparison::GREATER_OR_EQUAL:
			return as_number(value) >= as_number(other);
		case Comparison::LESS:
			return as_number(value) < as_number(other);
		case Comparison::LESS_OR_EQUAL:
			return as_number(value) <= as_number(other);
		case Comparison::IS_TRUE:
			return as_truth(value);
		default:
			return !as_truth(value);
	}
}

const char *godot::sign_of(Comparison how) {
	static const char *const signs[] = { "==", "!=", ">", ">=", "<", "<=" };
	// The signs lie in the order of the enum: GREATER_OR_EQUAL is 3 and gives ">=". IS_TRUE is 6,
	// past the end.
	return how >= Comparison::EQUALS && how <= Comparison::LESS_OR_EQUAL ? signs[int64_t(how)] : "";
}
