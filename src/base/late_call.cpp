/*
 * Hash, equality and order all go by the call's own address, so two calls made alike stay
 * distinct.
 */
#include "late_call.hpp"

#include <functional>

using namespace godot;

uint32_t LateCallBase::hash() const {
	return uint32_t(std::hash<const void *>()(this) >> 4);
}

CallableCustom::CompareEqualFunc LateCallBase::get_compare_equal_func() const {
	return [](const CallableCustom *a, const CallableCustom *b) { return a == b; };
}

CallableCustom::CompareLessFunc LateCallBase::get_compare_less_func() const {
	// std::less orders even unrelated pointers, which a bare < doesn't promise.
	return [](const CallableCustom *a, const CallableCustom *b) { return std::less<const CallableCustom *>()(a, b); };
}
