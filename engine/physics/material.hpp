#pragma once

#include <godot_cpp/classes/physics_material.hpp>
#include <godot_cpp/classes/ref.hpp>

namespace godot::physics {

class Collider;

// The material of a body. Whatever is changed in it counts for the body at once.
class MaterialOfBody {
	Ref<PhysicsMaterial> material;
	Collider *body = nullptr;

public:
	void set(const Ref<PhysicsMaterial> &p_material, Collider &p_body);
	const Ref<PhysicsMaterial> &get() const { return material; }
	void changed() const;

	MaterialOfBody() = default;
	~MaterialOfBody();
	MaterialOfBody(const MaterialOfBody &) = delete;
	void operator=(const MaterialOfBody &) = delete;
};

} // namespace godot::physics
