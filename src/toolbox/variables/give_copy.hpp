#pragma once

#include "base/lists.hpp"
#include "kind/work.hpp"

#include <utility>

namespace godot {

// Gives a variable of any machine a copy of its own. A list may be long, so one that it has got already isn't copied
// again in every frame.
template <typename T>
void give_copy(const Work<T> &work, TWMachineBase *to, const StringName &variable, const Variant &value) {
	struct Given {
		bool before = false;
	};
	if (value.get_type() < Variant::DICTIONARY) {
		return to->replace_value(variable, value);
	}
	// The first time it may hold the very list, which it mustn't share.
	const bool may_have_it = std::exchange(work.template remembered<Given>().before, true);
	const Variant *held = may_have_it ? to->find_value(variable) : nullptr;
	if (!held || !same_value(*held, value)) {
		to->replace_value(variable, lazy_copy(value));
	}
}

} // namespace godot
