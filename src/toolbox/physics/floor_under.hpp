#pragma once

#include "toolbox/nodes/dimensions.hpp"

#include "base/physics_frame.hpp"

#include <godot_cpp/classes/kinematic_collision2d.hpp>
#include <godot_cpp/classes/kinematic_collision3d.hpp>

namespace godot {

template <typename Body>
using CollisionOf = std::conditional_t<is_flat<Body>, KinematicCollision2D, KinematicCollision3D>;

// What a character stands on that has slid against nothing in its last move. With one of the engine's physics servers
// that is so on every floor.
template <typename Body>
Ref<CollisionOf<Body>> floor_under(Body &body) {
	constexpr real_t least = 0.1;
	Ref<CollisionOf<Body>> below;
	if (body.get_slide_collision_count() > 0 || !body.is_on_floor() || !body.is_inside_tree() || !can_ask_physics()) {
		return below;
	}
	below.instantiate();
	const auto down = -body.get_up_direction() * MAX(real_t(body.get_floor_snap_length()), least);
	return body.test_move(body.get_global_transform(), down, below) ? below : Ref<CollisionOf<Body>>();
}

} // namespace godot
