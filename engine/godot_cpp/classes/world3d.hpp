/*
 * Gives a 3D world sole ownership of a physics space and a navigation map, which engine code
 * borrows by reference, and lets it share two environments, its own and a fallback, through
 * counted references.
 */
#pragma once

#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/resource.hpp>

#include <memory>

namespace godot {

class Environment;

namespace navigation {
class Map;
}
namespace physics {
class Space;
}

class World3D : public Resource {
	GDCLASS(World3D, Resource)

	std::unique_ptr<physics::Space> space;
	std::unique_ptr<navigation::Map> navigation_map;
	PhysicsDirectSpaceState3D *direct_space_state;
	Ref<Environment> environment;
	Ref<Environment> fallback_environment;

protected:
	static void _bind_methods();

public:
	PhysicsDirectSpaceState3D *get_direct_space_state() { return direct_space_state; }

	RID get_navigation_map() const;

	void set_environment(const Ref<Environment> &p_environment);
	Ref<Environment> get_environment() const;
	// For a world without one of its own.
	void set_fallback_environment(const Ref<Environment> &p_environment);
	Ref<Environment> get_fallback_environment() const;

	// For the engine's own classes.
	navigation::Map &get_ground() const { return *navigation_map; }
	physics::Space &get_physics_space() const { return *space; }

	// Defined out of line, as is the destructor: unique_ptr can only delete Space and Map where
	// both are complete types.
	World3D();
	~World3D() override;
};

} // namespace godot
