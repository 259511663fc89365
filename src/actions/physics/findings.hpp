#pragma once

#include "kind/work.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// What the kinds share that tell a design what is there.

// By a setting `only_group`, which lets anything through while it is empty.
inline bool is_one_of(Object *found, const StringName &group) {
	if (is_empty(group)) {
		return true;
	}
	const Node *node = Object::cast_to<Node>(found);
	return node && node->is_in_group(group);
}

// Nothing was found. A variable that is empty already isn't written, so whoever watches it isn't woken every frame.
template <typename T>
void empty_variable(const Work<T> &work, const StringName &variable) {
	if (!is_empty(variable) && !holds_nothing(work.variable(variable))) {
		work.store(variable, Variant());
	}
}

} // namespace godot
