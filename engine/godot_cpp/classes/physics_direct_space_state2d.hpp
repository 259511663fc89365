/*
 * The shared space queries for 2D, declared under Object. Including this header also brings in the
 * point, ray and shape parameter classes.
 */
#pragma once

#include <physics/queries.hpp>

#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_shape_query_parameters2d.hpp>

namespace godot {

class PhysicsDirectSpaceState2D : public physics::SpaceState<physics::In2D> {
	GDCLASS(PhysicsDirectSpaceState2D, Object)

protected:
	static void _bind_methods();

public:
	using physics::SpaceState<physics::In2D>::SpaceState;
};

} // namespace godot
