/*
 * Gives a 2D world sole ownership of a physics space and a navigation map, which engine code
 * borrows by reference.
 */
#pragma once

#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/resource.hpp>

#include <memory>

namespace godot {

namespace navigation {
class Map;
}
namespace physics {
class Space;
}

class World2D : public Resource {
	GDCLASS(World2D, Resource)

	std::unique_ptr<physics::Space> space;
	std::unique_ptr<navigation::Map> navigation_map;
	PhysicsDirectSpaceState2D *direct_space_state;

protected:
	static void _bind_methods();

public:
	PhysicsDirectSpaceState2D *get_direct_space_state() { return direct_space_state; }

	RID get_navigation_map() const;

	// For the engine's own classes.
	navigation::Map &get_ground() const { return *navigation_map; }
	physics::Space &get_physics_space() const { return *space; }

	// Defined out of line: unique_ptr can only delete Space and Map where both are complete types.
	World2D();
	~World2D() override;
};

} // namespace godot
