/*
 * Puts Particles on a GeometryInstance3D, which GDCLASS names as the registered parent.
 */
#pragma once

#include <drawing/particles.hpp>

#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

class CPUParticles3D : public Particles<GeometryInstance3D> {
	GDCLASS(CPUParticles3D, GeometryInstance3D)

protected:
	static void _bind_methods();
};

} // namespace godot
