/*
 * Base for noise resources: the public lookup goes straight to a protected pure virtual that a
 * derived class supplies.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Noise : public Resource {
	GDCLASS(Noise, Resource)

protected:
	static void _bind_methods();

	virtual float sample(float p_x, float p_y) const = 0;

public:
	float get_noise_2d(float p_x, float p_y) const { return sample(p_x, p_y); }
};

} // namespace godot
