#pragma once

#include "kind/work.hpp"
#include "toolbox/input/pointer.hpp"

namespace godot {

// How the player turns a view, for the kinds with the settings `sensitivity`, `stick_speed`, `invert_up_and_down` and
// `capture_the_mouse`.

// Hides the pointer and keeps it in the window, until it is let go. Does nothing without a tree. The slot remembers
// whether it has the mouse.
void take_mouse(SceneTree *tree, bool &has_mouse);
void let_mouse_go(SceneTree *tree, bool &has_mouse);

// Up to 1 long.
Vector2 right_stick();

// In degrees, to the right and down.
template <typename T>
Vector2 turn_asked_for(const Work<T> &work, bool mouse_counts, double delta) {
	Vector2 turn;
	if (mouse_counts && !(work->capture_the_mouse && is_mouse_freed())) {
		turn = mouse_moved(work.tree()) * real_t(work->sensitivity);
	}
	if (work->stick_speed > 0) {
		turn += right_stick() * real_t(work->stick_speed * delta);
	}
	if (work->invert_up_and_down) {
		turn.y = -turn.y;
	}
	return turn.is_finite() ? turn : Vector2();
}

// The pitch is in radians, and the rest in degrees from level. Neither limit reaches beyond `steepest`.
double pitch_within(double pitch, double lowest, double highest, double steepest);

} // namespace godot
