#pragma once

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// What somebody else has written by his own hand, in place of a value that was put there for a while.

// The same but for what the engine makes of it: it keeps most fractions with half as many digits, and makes a direction
// 1 long.
bool is_about(const Variant &one, const Variant &other);
// `value`, moved along as somebody takes something from one value to another.
Variant moved_along(const Variant &value, const Variant &from, const Variant &to);
// `value` with what somebody has changed from one value to another. Of a colour or a vector that may be a part only, as
// it is in a fade.
Variant with_change(Variant value, const Variant &from, const Variant &to);

// Whoever else writes a thing on which a nudge lies. Either he goes on from what he has read there, and so takes the
// nudge along: a walker, or a script that eases a camera. Or he knows by himself where the thing belongs: a container,
// a tween, an animation. A single value doesn't tell, but several do: the nudge shakes the way that they make if they
// are taken for the wrong thing.
class OwnHand {
public:
	// What lies underneath since he has written. It is what he meant by his first value if he goes on as he began.
	// Until that is known, it is a new place for what has one, and a step for anything else.
	Variant underneath(const Variant &p_before, const Variant &p_shown, const Variant &p_written, bool p_has_place);

private:
	struct Way {
		Variant end;
		Variant step;

		// How far the new step is from being like the one before.
		double go_to(const Variant &p_end);
	};

	Way of_steps;
	Way of_places;
	Variant known;
	// From -3, all places, to 3, all steps.
	double takes_steps = 0;
};

} // namespace godot
