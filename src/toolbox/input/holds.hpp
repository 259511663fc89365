#pragma once

#include "kind/work.hpp"

namespace godot {

// One press is one step, however long it lasts: an input that is held belongs to what it began.

void note_hold(SceneTree *tree, const StringName &input);
void forget_hold(const StringName &input);

// For an event that an input sends while it is held. A state to which that leads can ask, and wait until it was let go.
template <typename T>
void send_for_hold(
		const Work<T> &work, const StringName &input, const StringName &event, const Variant &data = Variant()) {
	const StringName held = input;
	note_hold(work.tree(), held);
	if (work.send(event, data)) {
		forget_hold(held);
	}
}
bool has_hold_led_here(const StringName &input);

} // namespace godot
