#pragma once

#include "kind/work.hpp"
#include "toolbox/nodes/cameras.hpp"
#include "toolbox/variables/unfit.hpp"

#include "base/places.hpp"
#include "base/words.hpp"

namespace godot {

// What the two kinds that convert between the screen and the world have in common.

template <typename T>
bool converts_in_3d(const Work<T> &work) {
	const Node *target = work.target();
	return !is_2d(target) && camera_showing(target ? target : work.machine);
}

// The kind's _warn_store() is told of a variable that can't take the value. False once the state is left.
template <typename T, typename Value>
bool store_in_kind(const Work<T> &work, const StringName &variable, const Value &value) {
	if (!work.store_fitted(variable, value)) {
		// Only its kind is told, and one that is the same in every frame is worded once.
		TW_WARN(work, _warn_store, variable, work.variable(variable), Value());
	}
	return work.still_here();
}

} // namespace godot
