/*
 * Holds the settings of one wheel, which VehicleBody3D can reach directly as a friend.
 */
#pragma once

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

class VehicleWheel3D : public Node3D {
	GDCLASS(VehicleWheel3D, Node3D)
	friend class VehicleBody3D;

	// Both are off at first, so a new wheel neither pulls nor steers.
	bool use_as_traction = false;
	bool use_as_steering = false;
	float radius = 0.5f;
	float rest_length = 0.15f;
	float friction_slip = 10.5f;
	float suspension_stiffness = 5.88f;

protected:
	static void _bind_methods();

public:
	void set_friction_slip(float p_length) { friction_slip = p_length; }
	float get_friction_slip() const { return friction_slip; }
};

} // namespace godot
