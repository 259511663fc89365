/*
 * Works out which value lies beneath a nudge once somebody else has written over what showed.
 * underneath() follows two guesses side by side, of_steps and of_places, and leans through
 * takes_steps towards the one whose path is smoother. may_give_back() supplies the earlier values
 * by which underneath() knows a write that was nobody's.
 */
#include "own_hand.hpp"

#include "toolbox/motion/placing.hpp"

#include "base/values.hpp"

#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <utility>

using namespace godot;

bool godot::is_about(const Variant &one, const Variant &other) {
	switch (one.get_type() == other.get_type() ? one.get_type() : Variant::NIL) {
		case Variant::FLOAT:
			return Math::is_equal_approx(float(one), float(other));
		case Variant::VECTOR2:
			return Vector2(one).is_equal_approx(other);
		case Variant::VECTOR3:
			return Vector3(one).is_equal_approx(other);
		case Variant::COLOR:
			return Color(one).is_equal_approx(other);
		default:
			return one == other;
	}
}

Variant godot::moved_along(const Variant &value, const Variant &from, const Variant &to) {
	// An equal value gives `to` itself, so adding and subtracting can't round it. Otherwise 5,
	// moved from 2 to 3, gives 6.
	return value == from ? to : worked_out(value, Variant::OP_ADD, worked_out(to, Variant::OP_SUBTRACT, from));
}

Variant godot::with_change(Variant value, const Variant &from, const Variant &to) {
	const bool has_parts = to.get_type() == Variant::COLOR || is_vector(to);
	if (!has_parts || value.get_type() != to.get_type()) {
		return to;
	}
	bool is_valid = false;
	bool is_outside = false;
	// Four covers a colour. Past the end of a shorter vector both reads are nil, so nothing is
	// written there.
	for (int32_t i = 0; i < 4; i++) {
		const Variant number = to.get_indexed(i, is_valid, is_outside);
		if (number != from.get_indexed(i, is_valid, is_outside)) {
			value.set_indexed(i, number, is_valid, is_outside);
		}
	}
	return value;
}

double OwnHand::Way::go_to(const Variant &p_end) {
	// The new step is measured from the old end, so this must come before `end` is set. Steps of 2
	// and then 5 give 9, two equal ones 0.
	const Variant last = std::exchange(step, worked_out(p_end, Variant::OP_SUBTRACT, end));
	end = p_end;
	const double bend = as_number(worked_out(step, Variant::OP_SUBTRACT, last));
	return bend * bend;
}

Variant OwnHand::underneath(
		const Variant &p_before, const Variant &p_shown, const Variant &p_written, bool p_has_place) {
	constexpr double sure = 3.0;
	constexpr double likely = 0.7;

	if (p_shown == p_before) {
		return p_written;
	}
	if (is_about(p_written, p_shown)) {
		// A small step far out, or nobody has written: the physics has kept fewer digits.
		return moved_along(p_before, p_shown, p_written);
	}
	if (std::exchange(written, p_written) == p_written) {
		// He holds it there.
		takes_steps = -sure;
	}
	if (std::find(lately.begin(), lately.end(), p_written) != lately.end()) {
		return p_before;
	}
	// Since then it was changed by somebody who knows of the nudges.
	if (p_before != known) {
		// Both guesses start again from the value that lies there now, or they would bring back
		// the old one.
		of_steps.end = of_places.end = p_before;
	}
	const double as_steps = of_steps.go_to(moved_along(of_steps.end, p_shown, p_written));
	const double as_places = of_places.go_to(with_change(of_places.end, p_shown, p_written));
	const double both = as_steps + as_places;
	// One write shifts this by 1 at most: bends of 1 for steps and 3 for places add 0.5.
	takes_steps = CLAMP(takes_steps + (both > 0 ? (as_places - as_steps) / both : 0.0), -sure, sure);
	// At 0, nothing known yet, a thing with a place fails 0 > 0.7 and any other passes 0 > -0.7.
	known = takes_steps > (p_has_place ? likely : -likely) ? of_steps.end : of_places.end;
	return known;
}

void OwnHand::may_give_back(const Variant &p_last) {
	constexpr size_t most = 4;

	lately.insert(lately.begin(), p_last == written ? Variant() : p_last);
	lately.resize(most);
}
