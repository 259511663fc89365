/*
 * Turns a start and a goal into values of one kind and blends between them by share. The start
 * decides the kind, so begin() has to run before value_at().
 */
#include "journey.hpp"

#include "base/places.hpp"
#include "base/values.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

// One number stands for all parts of a place, and for a grey. A node stands for where it is.
static Variant in_kind_of(const Variant &start, const Variant &value) {
	const double n = as_number(value);
	const bool is_a_place = is_vector(value) || value.get_type() == Variant::OBJECT;
	switch (start.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I:
			return is_a_place ? as_vector2(value) : Vector2(n, n);
		case Variant::VECTOR3:
		case Variant::VECTOR3I:
			return is_a_place ? as_vector3(value) : Vector3(n, n, n);
		case Variant::COLOR:
			// A plain number keeps the start's alpha: 0.5 towards a start with alpha 0.8 gives
			// (0.5, 0.5, 0.5, 0.8).
			return value.get_type() == Variant::COLOR ? Color(value) : Color(n, n, n, Color(start).a);
		default:
			return n;
	}
}

void Journey::begin(const Variant &p_start, const Variant &p_goal) {
	from = in_kind_of(p_start, p_start);
	goal = in_kind_of(p_start, p_goal);
	// The conversion above makes an int start a float, so that it was an int has to be remembered
	// here.
	is_whole = p_start.get_type() == Variant::INT;
}

Variant Journey::value_at(double p_share) const {
	// The ends are returned as they are, free of rounding from the blend.
	const Variant value = p_share == 1 ? goal : p_share == 0 ? from : UtilityFunctions::lerp(from, goal, p_share);
	return is_whole ? Variant(to_whole(value)) : value;
}
