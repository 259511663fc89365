#pragma once

#include <godot_cpp/classes/physics_direct_space_state3d.hpp>
#include <godot_cpp/classes/resource.hpp>

#include <memory>

namespace godot {

namespace physics {
class Space;
}

class World3D : public Resource {
	GDCLASS(World3D, Resource)

	std::unique_ptr<physics::Space> space;
	PhysicsDirectSpaceState3D *direct_space_state;

protected:
	static void _bind_methods();

public:
	PhysicsDirectSpaceState3D *get_direct_space_state() { return direct_space_state; }

	// For the engine's own classes.
	physics::Space &get_physics_space() const { return *space; }

	World3D();
	~World3D() override;
};

} // namespace godot
