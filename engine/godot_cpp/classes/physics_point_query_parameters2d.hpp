/*
 * The shared point query for 2D, declared to scripts right under RefCounted.
 */
#pragma once

#include <physics/queries.hpp>

namespace godot {

class PhysicsPointQueryParameters2D : public physics::PointQuery<physics::In2D> {
	GDCLASS(PhysicsPointQueryParameters2D, RefCounted)

protected:
	static void _bind_methods();
};

} // namespace godot
