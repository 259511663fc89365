/*
 * The shared space queries for 3D, declared under Object. Including this header also brings in the
 * point, ray and shape parameter classes.
 */
#pragma once

#include <physics/queries.hpp>

#include <godot_cpp/classes/physics_point_query_parameters3d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters3d.hpp>

namespace godot {

class PhysicsDirectSpaceState3D : public physics::SpaceState<physics::In3D> {
	GDCLASS(PhysicsDirectSpaceState3D, Object)

protected:
	static void _bind_methods();

public:
	using physics::SpaceState<physics::In3D>::SpaceState;
};

} // namespace godot
