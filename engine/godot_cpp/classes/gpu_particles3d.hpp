/*
 * Puts the Particles template on a 3D node and reports a fixed box from -4 to 4 on each axis.
 */
#pragma once

#include <drawing/particles.hpp>

#include <godot_cpp/classes/geometry_instance3d.hpp>

namespace godot {

class GPUParticles3D : public Particles<GeometryInstance3D> {
	GDCLASS(GPUParticles3D, GeometryInstance3D)

protected:
	static void _bind_methods();

public:
	AABB get_aabb() const override { return AABB(Vector3(-4, -4, -4), Vector3(8, 8, 8)); }
};

} // namespace godot
