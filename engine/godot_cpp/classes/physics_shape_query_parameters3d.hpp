/*
 * The shared shape query for 3D, declared to scripts right under RefCounted.
 */
#pragma once

#include <physics/queries.hpp>

namespace godot {

class PhysicsShapeQueryParameters3D : public physics::ShapeQuery<physics::In3D> {
	GDCLASS(PhysicsShapeQueryParameters3D, RefCounted)

protected:
	static void _bind_methods();
};

} // namespace godot
