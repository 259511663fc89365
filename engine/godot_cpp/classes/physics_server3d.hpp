/*
 * The shared physics server for 3D, reached through one static pointer, which get_singleton hands
 * out unchecked.
 */
#pragma once

#include <physics/server.hpp>

#include <godot_cpp/classes/physics_direct_body_state3d.hpp>

namespace godot {

class PhysicsServer3D : public physics::Server<physics::In3D> {
	GDCLASS(PhysicsServer3D, Object)

	static PhysicsServer3D *singleton;

protected:
	static void _bind_methods();

public:
	static PhysicsServer3D *get_singleton() { return singleton; }

	PhysicsServer3D();
	~PhysicsServer3D() override;
};

} // namespace godot

// The enums are inherited from the template and named here through the class.
VARIANT_ENUM_CAST(PhysicsServer3D::BodyMode);
VARIANT_ENUM_CAST(PhysicsServer3D::BodyParameter);
VARIANT_ENUM_CAST(PhysicsServer3D::BodyState);
