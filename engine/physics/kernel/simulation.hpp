#pragma once

#include <physics/kernel/bullet.hpp>
#include <physics/kernel/collider.hpp>

#include <vector>

namespace godot::physics {

class Space;

// Moves the rigid bodies of a space. It exists once there is one, and has copies of all bodies.
class Simulation {
	class Pairs;
	class World;

	Space &space;
	btDefaultCollisionConfiguration configuration;
	btCollisionDispatcher dispatcher;
	btSequentialImpulseConstraintSolver solver;
	std::unique_ptr<Pairs> pairs;
	std::unique_ptr<World> world;
	std::vector<Collider *> rigid;
	std::vector<Collider *> kinematic;

	void pull(Collider &p_body, double p_delta);
	void roll(Collider &p_vehicle, double p_delta);
	void take_back(Collider &p_body);
	void look_at_contacts();
	void find_pairs();

public:
	explicit Simulation(Space &p_space);
	~Simulation();

	void add(Collider &p_body);
	void remove(Collider &p_body);
	// Brings the copy to where the body is, with the speed it has.
	void place(Collider &p_body);
	void weigh(Collider &p_body);
	std::vector<Collider *> get_touching(const Collider &p_body) const;
	void wake_around(const Collider &p_body);
	void step(double p_delta);
};

} // namespace godot::physics
