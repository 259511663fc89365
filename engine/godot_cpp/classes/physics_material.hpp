#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot {

namespace physics {
class MaterialOfBody;
}

class PhysicsMaterial : public Resource {
	GDCLASS(PhysicsMaterial, Resource)

	float friction = 1;
	float bounce = 0;
	bool rough = false;
	bool absorbent = false;
	std::vector<const physics::MaterialOfBody *> users;

	void material_changed();

protected:
	static void _bind_methods();

public:
	// For the engine's own bodies.
	void add_user(const physics::MaterialOfBody *p_user) { users.push_back(p_user); }
	void remove_user(const physics::MaterialOfBody *p_user);

	void set_friction(float p_friction);
	float get_friction() const { return friction; }
	// The rougher of two surfaces decides, unless only one of them is rough.
	void set_rough(bool p_rough);
	bool is_rough() const { return rough; }
	void set_bounce(float p_bounce);
	float get_bounce() const { return bounce; }
	// Takes its bounce off the other's instead of adding it.
	void set_absorbent(bool p_absorbent);
	bool is_absorbent() const { return absorbent; }
};

} // namespace godot
