#pragma once

#include "input.hpp"

#include "kind/work.hpp"

namespace godot {

// For an event that an input sends while it is held. A state to which that leads can ask, and wait until it was let go.
template <typename T>
void send_for_hold(
		const Work<T> &work, const StringName &input, const StringName &event, const Variant &data = Variant()) {
	const StringName held = input;
	const int64_t before = note_hold(work.tree(), held);
	if (work.send(event, data)) {
		forget_hold(held, before);
	}
}

} // namespace godot
