/*
 * Keeps a 3D light's settings, of which energy and range are reached by number through set_param
 * and get_param.
 */
#pragma once

#include <godot_cpp/classes/visual_instance3d.hpp>
#include <godot_cpp/variant/color.hpp>

namespace godot {

class Light3D : public VisualInstance3D {
	GDCLASS(Light3D, VisualInstance3D)

public:
	// The numbers have gaps, so they can't serve as an index into a packed array.
	enum Param : int {
		PARAM_ENERGY = 0,
		PARAM_RANGE = 4,
	};

private:
	Color color = Color(1, 1, 1, 1);
	bool shadow = false;
	float energy = 1.0;
	float range = 5.0;

protected:
	static void _bind_methods();

public:
	void set_param(Param p_param, float p_value);
	float get_param(Param p_param) const;
};

} // namespace godot

VARIANT_ENUM_CAST(Light3D::Param);
