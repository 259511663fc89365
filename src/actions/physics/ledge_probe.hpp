#pragma once

#include "character_move.hpp"

namespace godot {

// Where a body would stand on top of the wall that it is against: lifted by `reach`, or as far as there is room above
// it, carried `across` into the wall's direction and let down again. Nothing when the wall is taller, or there is
// nothing to stand on behind it.
template <typename Body>
std::optional<VectorOf<Body>> top_of_wall(Body &body, double reach, double across) {
	using Vector = VectorOf<Body>;
	if (!(reach > 0) || !body.is_on_wall()) {
		return std::nullopt;
	}
	const Vector up = body.get_up_direction();
	const Vector into_wall = unit_along(-body.get_wall_normal().slide(up));
	Vector lift = up * real_t(reach);
	const Vector over = into_wall * real_t(across);
	if (into_wall == Vector() || !(lift + over).is_finite()) {
		return std::nullopt;
	}
	if (const auto met = met_from(body, body.get_global_transform(), lift); met.is_valid()) {
		lift = met->get_travel();
	}
	const auto raised = body.get_global_transform().translated(lift);
	if (body.test_move(raised, over)) {
		return std::nullopt;
	}
	// A little further than it was lifted, to find a top that is level with its feet.
	constexpr double further = 0.01;
	const auto above = raised.translated(over);
	const auto top = met_from(body, above, -lift - up * real_t(further));
	return top.is_valid() ? std::optional<Vector>(above.get_origin() - up * top->get_travel().length()) : std::nullopt;
}

} // namespace godot
