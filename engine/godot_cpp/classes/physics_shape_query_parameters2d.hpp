/*
 * The shared shape query for 2D, declared to scripts right under RefCounted.
 */
#pragma once

#include <physics/queries.hpp>

namespace godot {

class PhysicsShapeQueryParameters2D : public physics::ShapeQuery<physics::In2D> {
	GDCLASS(PhysicsShapeQueryParameters2D, RefCounted)

protected:
	static void _bind_methods();
};

} // namespace godot
