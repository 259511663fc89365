/*
 * Stores points by rising x, each with a slope to its left and its right, from which sample gets
 * the heights in between. The private setters and getters carry the same state as arrays for
 * saving.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/vector2.hpp>

#include <vector>

namespace godot {

// A height for every x, drawn through points.
class Curve : public Resource {
	GDCLASS(Curve, Resource)

public:
	enum TangentMode : int {
		TANGENT_FREE = 0,
		TANGENT_LINEAR = 1,
	};

private:
	struct Point {
		Vector2 position;
		float left_tangent = 0;
		float right_tangent = 0;
		TangentMode left_mode = TANGENT_FREE;
		TangentMode right_mode = TANGENT_FREE;
	};

	// From left to right.
	std::vector<Point> points;
	float min_value = 0;
	float max_value = 1;
	float min_domain = 0;
	float max_domain = 1;

	// A side in TANGENT_LINEAR takes the slope towards its neighbour, so it goes stale when either
	// point moves. From (0, 0) to (2, 1) it is 0.5.
	void straighten_linear_tangents();
	// As it is saved.
	void set_limits(const Array &p_limits);
	Array get_limits() const;
	void set_data(const Array &p_data);
	Array get_data() const;

protected:
	static void _bind_methods();

public:
	void set_point_count(int32_t p_count);
	int32_t get_point_count() const { return int32_t(points.size()); }
	int32_t add_point(const Vector2 &p_position, float p_left_tangent = 0, float p_right_tangent = 0,
			TangentMode p_left_mode = TANGENT_FREE, TangentMode p_right_mode = TANGENT_FREE);
	float get_min_domain() const { return min_domain; }
	float get_max_domain() const { return max_domain; }
	float sample(float p_offset) const;
};

} // namespace godot

VARIANT_ENUM_CAST(Curve::TangentMode);
