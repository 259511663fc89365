#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/vector3.hpp>

#include <vector>

namespace godot::physics {

class Collider;

// What a shape resource tells the kernel. Flat shapes lie in the plane z = 0.
struct Form {
	enum Kind {
		NOTHING,
		BOX,
		// A circle or a ball.
		ROUND,
		CAPSULE,
		CYLINDER,
		// The hull of some points.
		HULL,
	};

	Kind kind = NOTHING;
	Vector3 half_size;
	real_t radius = 0;
	// Of a capsule or cylinder along y, from end to end.
	real_t height = 0;
	std::vector<Vector3> points;
};

class ShapeResource : public Resource {
	std::vector<Collider *> users;

protected:
	// Tells those who use the shape, then everybody who listens.
	void form_changed();

public:
	virtual Form get_form() const = 0;

	// Colliders join once for every time that they hold the shape.
	void add_user(Collider *p_user) { users.push_back(p_user); }
	void remove_user(Collider *p_user);
};

// A capsule along y. Its height takes in both caps, so neither measure can pass the other.
template <class Base>
class Capsule : public Base {
	float radius;
	float height;

protected:
	Capsule(float p_radius, float p_height) : radius(p_radius), height(p_height) {}

public:
	Form get_form() const override;

	void set_radius(float p_radius);
	float get_radius() const { return radius; }
	void set_height(float p_height);
	float get_height() const { return height; }
};

} // namespace godot::physics
