/*
 * Hands the wheel nodes of a vehicle over to its physics body. The list of wheels in the collider
 * is rebuilt in after_step from the vehicle's children, with engine force, brake and steering
 * copied in, so a change to a node or to the vehicle shows from the following step on.
 */
#include <core/bind.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/collider.hpp>

#include <godot_cpp/classes/vehicle_body3d.hpp>
#include <godot_cpp/classes/vehicle_wheel3d.hpp>

namespace godot {

VehicleBody3D::VehicleBody3D() {
	set_mass(40);
}

void VehicleBody3D::set_engine_force(float p_engine_force) {
	engine_force = p_engine_force;
	// A force other than 0 wakes a sleeping body so that it can act; 0 lets a vehicle at rest
	// sleep on.
	if (engine_force != 0) {
		set_sleeping(false);
	}
}

// The wheels work in the next step as they are set now.
void VehicleBody3D::after_step() {
	std::vector<physics::Wheel> &wheels = get_collider().get_dynamics().wheels;
	wheels.clear();
	// Only direct children are looked at; a wheel further down is not found.
	for (int32_t i = 0; i < get_child_count(); i++) {
		if (const VehicleWheel3D *wheel = Object::cast_to<VehicleWheel3D>(get_child(i))) {
			// The brake goes to all the wheels, engine force and steering only to those flagged
			// for it.
			wheels.push_back({ physics::to_metres(wheel->get_position()), wheel->radius, wheel->rest_length,
					wheel->suspension_stiffness, wheel->friction_slip, wheel->use_as_traction ? engine_force : 0, brake,
					wheel->use_as_steering ? steering : 0 });
		}
	}
	RigidBody3D::after_step();
}

void VehicleBody3D::_bind_methods() {
	Binder<VehicleBody3D> bind;
	bind.property("engine_force", &VehicleBody3D::set_engine_force, &VehicleBody3D::get_engine_force);
	bind.property("brake", &VehicleBody3D::set_brake, &VehicleBody3D::get_brake);
	bind.property("steering", &VehicleBody3D::set_steering, &VehicleBody3D::get_steering);
}

void VehicleWheel3D::_bind_methods() {
	Binder<VehicleWheel3D> bind;
	bind.field("use_as_traction", "set_use_as_traction", "is_used_as_traction", &VehicleWheel3D::use_as_traction);
	bind.field("use_as_steering", "set_use_as_steering", "is_used_as_steering", &VehicleWheel3D::use_as_steering);
	bind.field("wheel_radius", "set_radius", "get_radius", &VehicleWheel3D::radius);
	bind.field("wheel_rest_length", "set_suspension_rest_length", "get_suspension_rest_length",
			&VehicleWheel3D::rest_length);
	bind.field("wheel_friction_slip", "set_friction_slip", "get_friction_slip", &VehicleWheel3D::friction_slip);
	bind.field("suspension_stiffness", &VehicleWheel3D::suspension_stiffness);
}

} // namespace godot
