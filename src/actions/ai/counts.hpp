#pragma once

#include "kind/work.hpp"

namespace godot {

// A variable that is there keeps its kind of number. One that isn't becomes what it is given, an int or a float.
template <typename T>
bool store_count(const Work<T> &work, const StringName &variable, const Variant &count) {
	return work.has_variable(variable) ? work.store_number(variable, count) : work.store(variable, count);
}

} // namespace godot
