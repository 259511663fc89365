#pragma once

#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/resource.hpp>

#include <memory>

namespace godot {

namespace physics {
class Space;
}

class World2D : public Resource {
	GDCLASS(World2D, Resource)

	std::unique_ptr<physics::Space> space;
	PhysicsDirectSpaceState2D *direct_space_state;

protected:
	static void _bind_methods();

public:
	PhysicsDirectSpaceState2D *get_direct_space_state() { return direct_space_state; }

	// For the engine's own classes.
	physics::Space &get_physics_space() const { return *space; }

	World2D();
	~World2D() override;
};

} // namespace godot
