/*
 * The shared ray query for 3D, declared to scripts right under RefCounted.
 */
#pragma once

#include <physics/queries.hpp>

namespace godot {

class PhysicsRayQueryParameters3D : public physics::RayQuery<physics::In3D> {
	GDCLASS(PhysicsRayQueryParameters3D, RefCounted)

protected:
	static void _bind_methods();
};

} // namespace godot
