#pragma once

#include <physics/dimension.hpp>

#include <godot_cpp/classes/object.hpp>

namespace godot::physics {

class Collider;
struct Contact;

// A body as the simulation has it, with what it touched in the last step. It belongs to the body.
template <class D>
class BodyState : public Object {
	using Vector = typename D::Vector;

	Collider &collider;

	const Contact &get_contact(int32_t p_contact_idx) const;

protected:
	template <class T>
	static void bind();

public:
	explicit BodyState(Collider &p_collider) : collider(p_collider) {}

	// The one that belongs to the body.
	static typename D::BodyState *of(Collider &p_body);

	void set_transform(const typename D::Transform &p_transform);
	typename D::Transform get_transform() const;
	void set_linear_velocity(const Vector &p_velocity);
	Vector get_linear_velocity() const;
	void set_angular_velocity(typename D::TurnArgument p_velocity);
	typename D::Turn get_angular_velocity() const;
	Vector get_total_gravity() const;
	// As the last step knew them.
	float get_inverse_mass() const;
	typename D::Turn get_inverse_inertia() const;
	float get_step() const;

	int32_t get_contact_count() const;
	Object *get_contact_collider_object(int32_t p_contact_idx) const;
	// In global coordinates, whatever the name says.
	Vector get_contact_local_position(int32_t p_contact_idx) const;
	// Out of what is touched.
	Vector get_contact_local_normal(int32_t p_contact_idx) const;
	// Both speeds are those before the contact was solved.
	Vector get_contact_local_velocity_at_position(int32_t p_contact_idx) const;
	Vector get_contact_collider_velocity_at_position(int32_t p_contact_idx) const;
};

} // namespace godot::physics
