#pragma once

#include "kind/kind.hpp"
#include "toolbox/nodes/property_tween.hpp"

namespace godot {

// For the kinds whose last settings say how long a change takes.
class FadingAction : public ActionWithoutUpdates {
public:
	double duration = 0;
	int64_t curve = 0;
	int64_t easing = 0;
	bool wait_for_end = true;

	bool finishes_as_it_starts_default() const override {
		return (duration <= 0 && is_typed_in("duration")) || !wait_for_end;
	}

	Pace pace(const char *known_as = nullptr) const {
		Pace pace = { duration, wait_for_end, curve, easing };
		pace.is_a_look = true;
		pace.known_as = known_as;
		return pace;
	}
};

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
