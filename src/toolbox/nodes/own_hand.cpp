#include "own_hand.hpp"

#include "toolbox/motion/placing.hpp"

#include "base/values.hpp"

#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <utility>

using namespace godot;

// In a colour or a vector.
static int32_t numbers_in(const Variant &value) {
	const Variant::Type type = value.get_type();
	return type == Variant::VECTOR2 ? 2 : type == Variant::VECTOR3 ? 3 : type == Variant::COLOR ? 4 : 0;
}

static Variant number_in(const Variant &value, int32_t at) {
	bool is_valid = false;
	bool is_outside = false;
	return value.get_indexed(at, is_valid, is_outside);
}

bool godot::is_about(const Variant &one, const Variant &other) {
	if (one.get_type() == Variant::FLOAT && other.get_type() == Variant::FLOAT) {
		return Math::is_equal_approx(float(one), float(other));
	}
	if (one == other) {
		return true;
	}
	const int32_t numbers = one.get_type() == other.get_type() ? numbers_in(one) : 0;
	int32_t same = 0;
	while (same < numbers && is_about(number_in(one, same), number_in(other, same))) {
		same++;
	}
	return numbers > 0 && same == numbers;
}

Variant godot::moved_along(const Variant &value, const Variant &from, const Variant &to) {
	return value == from ? to : worked_out(value, Variant::OP_ADD, worked_out(to, Variant::OP_SUBTRACT, from));
}

Variant godot::with_change(Variant value, const Variant &from, const Variant &to) {
	const int32_t numbers = value.get_type() == to.get_type() ? numbers_in(to) : 0;
	for (int32_t i = 0; i < numbers; i++) {
		const Variant number = number_in(to, i);
		bool is_valid = false;
		bool is_outside = false;
		if (number != number_in(from, i)) {
			value.set_indexed(i, number, is_valid, is_outside);
		}
	}
	return numbers > 0 ? value : to;
}

double OwnHand::Way::go_to(const Variant &p_end) {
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
		of_steps.end = of_places.end = p_before;
	}
	const double as_steps = of_steps.go_to(moved_along(of_steps.end, p_shown, p_written));
	const double as_places = of_places.go_to(with_change(of_places.end, p_shown, p_written));
	const double both = as_steps + as_places;
	takes_steps = CLAMP(takes_steps + (both > 0 ? (as_places - as_steps) / both : 0.0), -sure, sure);
	known = takes_steps > (p_has_place ? likely : -likely) ? of_steps.end : of_places.end;
	return known;
}

void OwnHand::may_give_back(const Variant &p_last) {
	constexpr size_t most = 4;

	lately.insert(lately.begin(), p_last == written ? Variant() : p_last);
	lately.resize(most);
}
