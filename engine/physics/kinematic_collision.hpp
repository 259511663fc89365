#pragma once

#include <physics/motion.hpp>

#include <godot_cpp/classes/ref_counted.hpp>

namespace godot::physics {

// What a script is told of a motion that ended at something.
template <class D> class KinematicCollision : public RefCounted {
	Motion<D> motion;

protected:
	template <class T> static void bind();

	const Hit<D> *hit_at(int32_t p_index) const;

public:
	void set_motion(const Motion<D> &p_motion) { motion = p_motion; }
	const Motion<D> &get_motion() const { return motion; }

	typename D::Vector get_travel() const { return motion.travel; }
	typename D::Vector get_remainder() const { return motion.remainder; }
	float get_depth() const { return motion.hits[0].depth; }
};

} // namespace godot::physics
