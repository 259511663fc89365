#pragma once

#include <physics/motion.hpp>

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot::physics {

// What a script is told of a motion that ended at something.
template <class D>
class KinematicCollision : public RefCounted {
	using Vector = typename D::Vector;

	Motion<D> motion;

protected:
	template <class T>
	static void bind();

	const Hit<D> &get_hit(int32_t p_index) const;

public:
	void set_motion(const Motion<D> &p_motion) { motion = p_motion; }

	Vector get_travel() const { return motion.travel; }
	Vector get_remainder() const { return motion.remainder; }
	float get_depth() const { return motion.hits[0].depth; }
	int32_t get_collision_count() const { return motion.hit_count; }
};

} // namespace godot::physics
