#pragma once

#include <godot_cpp/variant/variant.hpp>

#include <vector>

namespace godot {

// What somebody else writes by his own hand where a claim shows.

// The same but for what the engine makes of it: it keeps most fractions with half as many digits, and makes a direction
// 1 long.
bool is_about(const Variant &one, const Variant &other);
// `value`, moved along as somebody takes something from one value to another.
Variant moved_along(const Variant &value, const Variant &from, const Variant &to);
// `value` with what he has changed from one value to another. Of a colour or a vector that may be a part only. The look
// is exact: far out, a slow step is a small part of a number.
Variant with_change(Variant value, const Variant &from, const Variant &to);

// Whoever else writes a thing on which nudges lie. Either he goes on from what he has read there, and takes the nudge
// along: a walker, a script that eases a camera. Or he knows by himself where the thing belongs: a container, a tween,
// an animation. One value doesn't tell, but several do. The nudge shakes the way that they make if they are taken for
// what they aren't.
class OwnHand {
public:
	// What lies underneath since he has written. His first values may be either: then it is a new place for a thing
	// that has one, and a step for any other.
	Variant underneath(const Variant &p_before, const Variant &p_shown, const Variant &p_written, bool p_has_place);
	// Another value shows from now on. If the last one is there again a little later and wasn't his, nobody has
	// written: the physics gives it back of a platform that was switched off meanwhile.
	void may_give_back(const Variant &p_last);

private:
	struct Way {
		Variant end;
		Variant step;

		// How far the new step is from being like the one before, squared.
		double go_to(const Variant &p_end);
	};

	Way of_steps;
	Way of_places;
	// From -3, surely places, to 3, surely steps.
	double takes_steps = 0;
	Variant known;
	Variant written;
	// What has shown, the newest first. Nil in place of what he has written.
	std::vector<Variant> lately;
};

} // namespace godot
