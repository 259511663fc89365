/*
 * Holds a cylinder's measures and gives the physics its form of them through get_form.
 */
#pragma once

#include <godot_cpp/classes/shape3d.hpp>

namespace godot {

class CylinderShape3D : public Shape3D {
	GDCLASS(CylinderShape3D, Shape3D)

	float height = 2;
	// Half the width: the defaults are 2 high and 1 across.
	float radius = 0.5f;

protected:
	static void _bind_methods();

public:
	physics::Form get_form() const override;

	void set_height(float p_height);
	float get_height() const { return height; }
	void set_radius(float p_radius);
	float get_radius() const { return radius; }
};

} // namespace godot
