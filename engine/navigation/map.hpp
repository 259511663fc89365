#pragma once

#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/rid.hpp>
#include <godot_cpp/variant/vector3.hpp>

#include <cstdint>
#include <deque>
#include <map>
#include <vector>

namespace godot::navigation {

class Mover;

// Who may walk on a region, and what it costs.
struct Terms {
	RID region;
	uint32_t layers = 1;
	float enter_cost = 0.0;
	float travel_cost = 1.0;
};

// A piece of ground with straight sides, which bulges nowhere inwards.
struct Polygon {
	// The way to a neighbour, through a part of one side.
	struct Door {
		int to;
		Vector3 left;
		Vector3 right;
	};

	std::vector<Vector3> corners;
	Terms terms;
	std::vector<Door> doors;
};

class Region {
public:
	Terms terms;

	virtual uint64_t get_owner_id() const = 0;
	virtual void collect(std::vector<Polygon> &r_polygons) const = 0;

	Region();
	virtual ~Region() = default;
};

// What a map knows of one of its regions.
struct Listing {
	uint64_t node = 0;
	std::vector<Polygon> polygons;
	// The engine makes a region on a thread, before the map takes in its ground.
	uint64_t made_in_frame = 0;
	uint32_t iteration = 0;

	AABB get_bounds() const;
	Vector3 get_closest_point(const Vector3 &p_point) const;
};

// Where one can walk in a world. The engine makes it on a thread: a region is listed after one physics frame, but its
// ground counts only after four, and until then the map answers as it did before.
class Map {
	RID rid;
	// How far apart two points or two sides may lie and still be joined.
	float cell;
	float margin;
	std::vector<Region *> regions;
	std::vector<Mover *> movers;
	std::vector<Polygon> polygons;
	// The regions as of the last frame.
	std::map<RID, Listing> listed;
	uint32_t iteration = 0;
	uint64_t frames = 0;
	bool stale = false;

	struct Making {
		uint64_t done_in_frame;
		std::vector<Polygon> polygons;
	};
	std::deque<Making> makings;

	struct Place {
		int polygon = -1;
		Vector3 point;
	};
	Place find_place(const Vector3 &p_point, uint32_t p_layers) const;
	void begin_making();
	void join_polygons();
	void join(int p_from, int p_to, Vector3 p_a, Vector3 p_b);
	static std::vector<Vector3> pull_tight(
			const std::vector<const Polygon::Door *> &p_doors, const Vector3 &p_from, const Vector3 &p_to);

public:
	static Map *find(const RID &p_rid);
	// Null, and an error, for a region that no map lists.
	static const Listing *find_region(const RID &p_region);
	// What a physics frame does: the ground as it is now, and velocities that lead nobody into another.
	static void step_all(float p_delta);

	RID get_rid() const { return rid; }
	// 0 until it was made for the first time, which is without any ground.
	uint32_t get_iteration() const { return iteration; }
	const std::map<RID, Listing> &get_listed() const { return listed; }

	void add(Region *p_region);
	void remove(Region *p_region);
	void region_changed() { stale = true; }
	void add(Mover *p_mover) { movers.push_back(p_mover); }
	void remove(Mover *p_mover);
	void update();

	// From the ground nearest to the start to the ground nearest to the goal, or to where one comes closest to it.
	std::vector<Vector3> get_path(const Vector3 &p_from, const Vector3 &p_to, bool p_optimize, uint32_t p_layers) const;
	Vector3 get_closest_point(const Vector3 &p_point) const;
	RID get_closest_region(const Vector3 &p_point) const;

	Map(float p_cell, float p_margin);
	~Map();
	Map(const Map &) = delete;
	void operator=(const Map &) = delete;
};

} // namespace godot::navigation
