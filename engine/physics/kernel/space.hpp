#pragma once

#include <physics/kernel/layer_tree.hpp>

#include <memory>
#include <vector>

namespace godot::physics {

class Simulation;

// Whom a question to a space is about.
struct Filter {
	uint32_t mask = UINT32_MAX;
	bool bodies = true;
	bool areas = false;
	std::vector<RID> exclude;
	// The body that asks: itself and those it doesn't collide with are left out.
	const Collider *asker = nullptr;

	bool lets_through(const Collider &p_collider) const;
};

// A shape found by a question.
struct Found {
	Collider *collider = nullptr;
	int32_t shape = 0;
	Gap gap;
	// Of the way asked about.
	double time = 2;
};

// The engine looks for the end of a motion by halving it eight times, so it knows it no closer than this share.
constexpr double CAST_STEP = 1.0 / 256;
// The last share that it finds free of a touch at `p_time`.
double last_free_share(double p_time);

struct Course {
	btTransform from;
	btVector3 motion;
	double margin;
	size_t most_hits = 1;
	// Also tells of what the body only touches, or was pushed out of where it started.
	bool tells_pushes = false;
	Filter filter;
};

struct Arrival {
	struct Hit {
		Found found;
		int32_t own_shape;
		double depth;
	};

	// Out of what the body overlapped at the start.
	btVector3 push = btVector3(0, 0, 0);
	// The share of the motion that it went after that.
	double share = 1;
	std::vector<Hit> hits;
};

// Everything that can collide with one another, and the time that passes for it.
class Space {
	friend class Collider;
	friend class Simulation;

	const bool flat;
	std::vector<std::unique_ptr<LayerTree>> layer_trees;
	uint64_t last_serial = 0;
	size_t area_count = 0;
	double step_time = 0;
	btVector3 gravity = btVector3(0, 0, 0);
	double linear_damp = 0;
	double angular_damp = 0;

	// Moved by hand since the last step, and those that were moved in the step before.
	std::vector<Collider *> moving;
	std::vector<Collider *> coasting;
	// Whose overlaps have to be looked at again.
	std::vector<Collider *> changed;
	std::vector<ObjectID> news;
	// The overlaps of those who left since the last step. Who is back before the next one has them again at once.
	struct Parting {
		RID area;
		RID other;
		std::vector<ShapePair> shapes;
	};
	std::vector<Parting> partings;
	std::unique_ptr<Simulation> simulation;
	Convex dot;

	struct Near {
		Collider *collider;
		const Collider::Piece *piece;
	};
	struct Meeting {
		const Placed *own;
		int32_t own_shape;
		Near other;
		Gap gap;
		// The least distance there has been.
		double closest;
	};
	// Kept between questions so that asking doesn't allocate.
	std::vector<Near> near;
	std::vector<Placed> own;
	std::vector<Meeting> meetings;
	Arrival arrival;

	LayerTree &layer_tree_for(const Collider &p_collider);
	void put_in_layer_tree(Collider &p_collider);
	template <class Visit>
	void each_layer_tree(const Filter &p_filter, Visit p_visit);
	void find_near(const btVector3 &p_from, const btVector3 &p_to, const Filter &p_filter);
	void measure_meetings();
	void add_meetings(const Collider &p_body, const Course &p_course);
	btVector3 push_out(const Collider &p_body, const Course &p_course);
	const Meeting *find_trap(double p_margin) const;
	const Meeting *find_barrier(const btVector3 &p_motion, Gap &r_gap, double &r_time) const;
	static bool is_from_top(const Near &p_one_way, const btVector3 &p_normal);
	static bool is_on_top(const Meeting &p_meeting);

	void begin_simulating(Collider &p_collider);
	void end_simulating(Collider &p_collider);
	void carry_out_moves(double p_delta);

	void update_overlaps();
	void look_again(Collider &p_area, Collider &p_other, bool p_other_changed);
	void set_overlap(Collider &p_area, Collider &p_other, std::vector<ShapePair> &&p_shapes);
	void return_to_areas(Collider &p_collider);

public:
	explicit Space(bool p_flat);
	~Space();

	// The areas that have it take it for gone, until the next step finds it in them.
	void part_from_areas(Collider &p_collider);
	Space(const Space &) = delete;

	// Every space there is, in the order in which they were made.
	static const std::vector<Space *> &get_all();

	void add(Collider &p_collider);
	void remove(Collider &p_collider);
	// The area finds them anew in the next step.
	void forget_overlaps(Collider &p_area);
	// What holds where no area has another opinion.
	void set_defaults(const btVector3 &p_gravity, double p_linear_damp, double p_angular_damp);

	void step(double p_delta);
	double get_step_time() const { return step_time; }
	// The nodes that have to hear of the last step: areas whose overlaps changed, bodies that the simulation moved.
	std::vector<ObjectID> take_news();

	Found cast_ray(const btVector3 &p_from, const btVector3 &p_to, const Filter &p_filter, bool p_from_inside);
	std::vector<Found> find_at(const btVector3 &p_point, const Filter &p_filter);
	// Shapes no further than the margin from one of the pieces, anywhere along the motion.
	std::vector<Found> find_touching(
			const std::vector<Placed> &p_pieces, const btVector3 &p_motion, double p_margin, const Filter &p_filter);
	// The shares of the motion before and after the first touch. What touches at the start doesn't count.
	std::pair<double, double> cast(
			const std::vector<Placed> &p_pieces, const btVector3 &p_motion, double p_margin, const Filter &p_filter);
	// The answer is good until the next one.
	const Arrival &move(Collider &p_body, const Course &p_course);
};

} // namespace godot::physics
