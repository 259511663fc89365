#pragma once

#include "toolbox/motion/body.hpp"

#include "base/physics_frame.hpp"

namespace godot {

// What a character stands on that has slid against nothing in its last move. With one of the engine's physics servers
// that is so on every floor.
template <typename Body>
Ref<CollisionOf<Body>> floor_under(Body &body) {
	constexpr real_t least = 0.1;
	if (body.get_slide_collision_count() > 0 || !body.is_on_floor() || !body.is_inside_tree() || !can_ask_physics()) {
		return Ref<CollisionOf<Body>>();
	}
	const auto down = -body.get_up_direction() * MAX(real_t(body.get_floor_snap_length()), least);
	return met_from(body, body.get_global_transform(), down);
}

} // namespace godot
