#pragma once

#include <godot_cpp/classes/rigid_body3d.hpp>

namespace godot {

// A rigid body on the wheels among its children. Every wheel that pulls does so with the whole force, towards +z.
class VehicleBody3D : public RigidBody3D {
	GDCLASS(VehicleBody3D, RigidBody3D)

	float engine_force = 0;
	float brake = 0;
	float steering = 0;

protected:
	static void _bind_methods();

public:
	VehicleBody3D();

	void after_step() override;

	void set_engine_force(float p_engine_force);
	float get_engine_force() const { return engine_force; }
	void set_brake(float p_brake) { brake = p_brake; }
	float get_brake() const { return brake; }
	void set_steering(float p_steering) { steering = p_steering; }
	float get_steering() const { return steering; }
};

} // namespace godot
