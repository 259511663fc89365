/*
 * The shared point query for 3D, declared to scripts right under RefCounted.
 */
#pragma once

#include <physics/queries.hpp>

namespace godot {

class PhysicsPointQueryParameters3D : public physics::PointQuery<physics::In3D> {
	GDCLASS(PhysicsPointQueryParameters3D, RefCounted)

protected:
	static void _bind_methods();
};

} // namespace godot
