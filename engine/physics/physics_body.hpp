#pragma once

#include <physics/dimension.hpp>

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot::physics {

template <class D> class PhysicsBody : public D::CollisionObject {
	using Vector = typename D::Vector;
	using Transform = typename D::Transform;
	using KinematicCollision = typename D::KinematicCollision;

protected:
	PhysicsBody() : D::CollisionObject(false) {}

	template <class T> static void bind();

public:
	Ref<KinematicCollision> move_and_collide(const Vector &p_motion, bool p_test_only = false,
			float p_safe_margin = D::SAFE_MARGIN, bool p_recovery_as_collision = false);
	bool test_move(const Transform &p_from, const Vector &p_motion,
			const Ref<KinematicCollision> &p_collision = nullptr, float p_safe_margin = D::SAFE_MARGIN,
			bool p_recovery_as_collision = false);

	TypedArray<typename D::PhysicsBody> get_collision_exceptions();
	void add_collision_exception_with(Node *p_body);
	void remove_collision_exception_with(Node *p_body);
};

} // namespace godot::physics
