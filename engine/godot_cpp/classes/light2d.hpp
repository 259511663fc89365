/*
 * Holds the switch, colour, energy and shadow setting of a 2D light; the inline setters store the
 * value and do nothing else.
 */
#pragma once

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class Light2D : public Node2D {
	GDCLASS(Light2D, Node2D)

	bool enabled = true;
	Color color = Color(1, 1, 1, 1);
	float energy = 1.0;
	bool shadow_enabled = false;

protected:
	static void _bind_methods();

public:
	void set_enabled(bool p_enabled) { enabled = p_enabled; }
	bool is_enabled() const { return enabled; }
	void set_energy(float p_energy) { energy = p_energy; }
};

} // namespace godot
