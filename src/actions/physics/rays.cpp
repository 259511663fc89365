/*
 * Works out the line a RayAction looks along, as an offset from its start to its end with a random
 * miss of up to `spread` degrees, and puts that line into words for captions. The 2D and the 3D
 * form both turn the direction by the node when `local_space` is on, and scale it to `distance`.
 */
#include "rays.hpp"

#include "base/dice.hpp"
#include "base/words.hpp"
#include "toolbox/motion/facing.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

#include <cmath>

using namespace godot;

Vector2 RayAction::drawn_from(const Node2D &node) const {
	const double off = Math::deg_to_rad(roll_between(-spread, spread));
	const Vector2 ray = unit_along(as_vector2(direction)).rotated(real_t(off)) * real_t(distance);
	return local_space ? turned_with(node, ray) : ray;
}

// Anywhere in the cone. Without the root the middle would be hit more often than the rim.
static Vector3 scattered(const Vector3 &way, double half_angle) {
	// A second axis nearly parallel to `way` would leave no usable cross product to tilt around,
	// so a steep `way` takes X instead of Y.
	const Vector3 not_along = std::abs(way.y) >= 0.99 ? Vector3(1, 0, 0) : Vector3(0, 1, 0);
	const double tilt = std::sqrt(UtilityFunctions::randf()) * half_angle;
	const double spin = UtilityFunctions::randf() * Math::TAU;
	return unit_along(way.rotated(way.cross(not_along).normalized(), real_t(tilt)).rotated(way, real_t(spin)));
}

Vector3 RayAction::drawn_from(const Node3D &node) const {
	const Vector3 told = as_vector3(direction);
	const Vector3 way = unit_along(local_space ? turned_with(node, told) : told);
	// A zero direction has no cone around it, so it is not scattered.
	return (spread > 0 && !way.is_zero_approx() ? scattered(way, Math::deg_to_rad(spread)) : way) * real_t(distance);
}

String RayAction::way_in_line() const {
	const bool looks_ahead = local_space && unit_along(as_vector3(direction)).is_equal_approx(Vector3(0, 0, -1));
	String line = looks_ahead ? vformat("ahead %s", number(distance))
							  : vformat("%s along %s", number(distance), said(direction));
	if (!Math::is_zero_approx(spread)) {
		line += vformat(String::utf8(", spread %s°"), number(spread));
	}
	return line;
}
