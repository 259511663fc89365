/*
 * The shared ray query for 2D, declared to scripts right under RefCounted.
 */
#pragma once

#include <physics/queries.hpp>

namespace godot {

class PhysicsRayQueryParameters2D : public physics::RayQuery<physics::In2D> {
	GDCLASS(PhysicsRayQueryParameters2D, RefCounted)

protected:
	static void _bind_methods();
};

} // namespace godot
