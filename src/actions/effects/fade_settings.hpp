#pragma once

#include "kind/kind.hpp"
#include "toolbox/nodes/property_tween.hpp"

namespace godot {

// For the kinds whose last settings are `duration`, `curve`, `easing` and `wait_for_end`.

template <typename T>
Pace pace_of(const T &action, const char *known_as = nullptr) {
	Pace pace = { action.duration, action.wait_for_end, action.curve, action.easing };
	pace.is_a_look = true;
	pace.known_as = known_as;
	return pace;
}

template <typename T>
bool waits_for_no_fade(const T &action) {
	return (action.duration <= 0 && action.is_typed_in("duration")) || !action.wait_for_end;
}

// Declares the three that come after the duration, which are shown while there is a fade.
template <typename T>
void describe_fade(
		Kind<T> &kind, bool (*fades)(const T &) = [](const T &action) { return action.duration > 0; }) {
	kind.template setting<&T::curve>("curve",
				"The shape of the fade. Linear keeps one speed all the way. Sine, Quad, Cubic and Expo speed up or slow down more and more. Elastic wobbles past the end and back, Back goes a little past, and Bounce bounces at the end.")
			.hint(PROPERTY_HINT_ENUM, curve_names)
			.shown_when(fades);
	kind.template setting<&T::easing>("easing",
				"Where the fade is slow. Ease Out is slow at the end, Ease In at the start, Ease In Out at both ends, and Ease Out In in the middle.")
			.hint(PROPERTY_HINT_ENUM, easing_names)
			.shown_when(fades);
	kind.template setting<&T::wait_for_end>("wait_for_end",
				"Finish only when the fade ends, and stop it if the state is left before. Off finishes at once and lets it play on.")
			.shown_when(fades);
}

} // namespace godot
