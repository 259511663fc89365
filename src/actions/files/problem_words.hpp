#pragma once

#include "kind/work.hpp"

namespace godot {

// What the kind's static _problem_words() makes of a code, or that of a script which stands for the kind.
template <typename T>
String problem_words(const Work<T> &work, int32_t which, const String &about) {
	const StringName &method = TW_NAME("_problem_words");
	return work.holder->has_method(method) ? String(work.holder->call(method, which, about))
										   : T::_problem_words(which, about);
}

} // namespace godot
