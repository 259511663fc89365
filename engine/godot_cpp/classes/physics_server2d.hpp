/*
 * The shared physics server for 2D, reached through one static pointer, which get_singleton hands
 * out unchecked.
 */
#pragma once

#include <physics/server.hpp>

#include <godot_cpp/classes/physics_direct_body_state2d.hpp>

namespace godot {

class PhysicsServer2D : public physics::Server<physics::In2D> {
	GDCLASS(PhysicsServer2D, Object)

	static PhysicsServer2D *singleton;

protected:
	static void _bind_methods();

public:
	static PhysicsServer2D *get_singleton() { return singleton; }

	PhysicsServer2D();
	~PhysicsServer2D() override;
};

} // namespace godot

// The enums are inherited from the template and named here through the class.
VARIANT_ENUM_CAST(PhysicsServer2D::BodyMode);
VARIANT_ENUM_CAST(PhysicsServer2D::BodyParameter);
VARIANT_ENUM_CAST(PhysicsServer2D::BodyState);
