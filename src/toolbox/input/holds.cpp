/*
 * Remembers for each input which press has led on, so that a state can tell whether the latest
 * press is that same one.
 */
#include "holds.hpp"

#include "fingers.hpp"
#include "input.hpp"

#include "base/lasting.hpp"

using namespace godot;

// The inputs with the presses that have led on.
static Lasting<NameMap<Moment>> holds;

void godot::note_hold(SceneTree *tree, const StringName &input) {
	holds.get()[input] = last_press(input);
	note_fingers_led_on(tree);
}

void godot::forget_hold(const StringName &input) {
	holds.get().erase(input);
}

bool godot::has_hold_led_here(const StringName &input) {
	const Moment *press = holds.get().getptr(input);
	// A new press came in another frame, so it counts afresh.
	return press && press->frame == last_press(input).frame;
}
