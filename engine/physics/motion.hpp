#pragma once

#include <physics/dimension.hpp>

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/rid.hpp>

namespace godot::physics {

// A place where a moving body met another.
template <class D>
struct Hit {
	typename D::Vector position;
	// Out of what was hit.
	typename D::Vector normal;
	typename D::Vector collider_velocity;
	float depth = 0;
	ObjectID collider;
	RID collider_rid;
	int32_t collider_shape = 0;
	int32_t own_shape = 0;
};

// How far a body came, and what stopped it. The first hit is the one that barred the way.
template <class D>
struct Motion {
	// Scripts hear of one in 2D, but a character at the foot of a steep slope has to know of the floor as well.
	static constexpr int MOST_HITS = D::DIMENSIONS == 2 ? 2 : 6;

	typename D::Vector travel;
	typename D::Vector remainder;
	int32_t hit_count = 0;
	Hit<D> hits[MOST_HITS];
};

} // namespace godot::physics
