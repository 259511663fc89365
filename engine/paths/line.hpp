#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot::paths {

// A line through points, bent by their handles. It is measured as the short straight pieces that it is baked into.
template <class Vector, class Points>
class Line : public Resource {
	struct Point {
		Vector in;
		Vector out;
		Vector position;
	};

	std::vector<Point> points;
	float bake_interval = Vector::AXIS_COUNT == 2 ? 5.0f : 0.2f;
	// Empty until somebody asks.
	mutable std::vector<Vector> baked;
	mutable std::vector<float> offsets;

	void points_changed();
	void bake() const;
	void bake_between(const Point &p_from, const Point &p_to, real_t p_begin, real_t p_end, int p_depth) const;
	// As it is saved.
	void set_data(const Dictionary &p_data);
	Dictionary get_data() const;

protected:
	template <class T>
	static void bind();

public:
	void set_point_count(int32_t p_count);
	int32_t get_point_count() const { return int32_t(points.size()); }
	void add_point(const Vector &p_position, const Vector &p_in = Vector(), const Vector &p_out = Vector(),
			int32_t p_index = -1);
	void set_bake_interval(float p_distance);
	float get_bake_interval() const { return bake_interval; }

	float get_baked_length() const;
	Vector sample_baked(float p_offset = 0.0, bool p_cubic = false) const;
	// Not a number on a line that begins with two equal points.
	float get_closest_offset(const Vector &p_to_point) const;
};

} // namespace godot::paths
