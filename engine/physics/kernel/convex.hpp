#pragma once

#include <physics/kernel/bullet.hpp>
#include <physics/shape.hpp>

#include <memory>

namespace godot::physics {

// A convex piece in metres, with the scale of its node worked in. A flat one is a bar, so long in z that two of them
// never part in that direction: what holds for bars in space holds for their outlines in the plane.
class Convex {
	std::unique_ptr<btConvexShape> shape;
	bool flat;
	// Most pieces are a box grown by a radius, where a box may be as little as a point. The sums for these are short.
	bool boxy = false;
	btVector3 core = btVector3(0, 0, 0);
	double radius = 0;
	double measure = 0;
	double turning = 0;

	void make_box(const btVector3 &p_half_size, double p_radius, btConvexShape *p_shape);
	void make_hull(const std::vector<btVector3> &p_points);

public:
	// `p_map` takes the form's own coordinates to where the piece lies; what is left of it when the piece is made,
	// a rotation and an offset, goes to `r_place`.
	Convex(const Form &p_form, const btTransform &p_map, bool p_flat, btTransform &r_place);

	btConvexShape &get_shape() const { return *shape; }
	bool is_nothing() const { return !shape; }
	bool is_flat() const { return flat; }
	bool is_boxy() const { return boxy; }
	const btVector3 &get_core() const { return core; }
	double get_radius() const { return radius; }
	// The size of the bounding box, for shares of mass.
	double get_measure() const { return measure; }
	btVector3 get_inertia(double p_mass) const;
};

// A piece somewhere.
struct Placed {
	const Convex *piece = nullptr;
	btTransform place;
	// The core lies along the axes of the world: `reach` is half its size there.
	bool upright = false;
	btVector3 reach;

	Placed() = default;
	Placed(const Convex &p_piece, const btTransform &p_place);

	void get_bounds(btVector3 &r_from, btVector3 &r_to) const;
	void move(const btVector3 &p_by) { place.setOrigin(place.getOrigin() + p_by); }
};

void bounds_of(const std::vector<Placed> &p_pieces, btVector3 &r_from, btVector3 &r_to);
// Makes bounds take in a motion, and a margin around it all.
void include_way(btVector3 &r_from, btVector3 &r_to, const btVector3 &p_motion, double p_margin);

// What lies between two pieces. Negative distances tell how deep they overlap.
struct Gap {
	double distance = 0;
	// From the second to the first, along the shortest way apart.
	btVector3 normal;
	// On the second.
	btVector3 point;
};

Gap gap_between(const Placed &p_a, const Placed &p_b);

// The share of `p_motion` that the first piece can go until it touches the second, or above 1 when it never does.
// `p_gap` is the gap at the start, which isn't negative; `r_gap` is the one where they meet. Both are gaps between the
// pieces once the first has been grown by `p_margin`.
double time_of_touch(const Placed &p_a, const btVector3 &p_motion, const Placed &p_b, const Gap &p_gap, Gap &r_gap,
		double p_margin = 0);

} // namespace godot::physics
