#pragma once

#include <physics/motion.hpp>

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot::physics {

struct MotionOptions {
	float margin;
	// Also tells of what the body only touches, or was pushed out of where it started.
	bool tells_pushes = false;
	// A short push aside at the start isn't kept, so that a body on a slope doesn't creep down.
	bool keeps_course = true;
	int32_t most_hits = 1;
	RID ignored = RID();
};

template <class D>
class PhysicsBody : public D::CollisionObject {
	using Vector = typename D::Vector;
	using Transform = typename D::Transform;
	using KinematicCollision = typename D::KinematicCollision;

protected:
	PhysicsBody();

	template <class T>
	static void bind();

	// Where the motion would end. Nothing moves.
	Motion<D> try_motion(const Transform &p_from, const Vector &p_motion, const MotionOptions &p_options) const;

	Ref<KinematicCollision> move_until_hit(const Vector &p_motion, bool p_test_only, const MotionOptions &p_options);
	bool would_hit(const Transform &p_from, const Vector &p_motion, const Ref<KinematicCollision> &p_collision,
			const MotionOptions &p_options) const;

public:
	TypedArray<typename D::PhysicsBody> get_collision_exceptions();
	void add_collision_exception_with(Node *p_body);
	void remove_collision_exception_with(Node *p_body);
};

} // namespace godot::physics
