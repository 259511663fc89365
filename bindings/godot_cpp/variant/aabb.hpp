/*
 * Holds an axis-aligned box as one corner and the extent from it, and works out the end corner
 * whenever it is asked for. Small queries are answered inline, while the overlap, ray, segment and
 * merging methods are defined in boxes.cpp. Those take position as the lowest corner, so a box
 * with a negative size must go through abs() before it is handed to them.
 */
#pragma once

#include <godot_cpp/variant/plane.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

class Variant;

struct AABB {
	Vector3 position;
	Vector3 size;

	constexpr AABB() = default;
	constexpr AABB(const Vector3 &p_pos, const Vector3 &p_size) : position(p_pos), size(p_size) {}

	real_t get_volume() const { return size.x * size.y * size.z; }
	bool has_volume() const { return size.x > 0.0f && size.y > 0.0f && size.z > 0.0f; }
	// One side above zero is enough: size (5, 0, 0) passes here and fails has_volume().
	bool has_surface() const { return size.x > 0.0f || size.y > 0.0f || size.z > 0.0f; }

	const Vector3 &get_position() const { return position; }
	void set_position(const Vector3 &p_pos) { position = p_pos; }
	const Vector3 &get_size() const { return size; }
	void set_size(const Vector3 &p_size) { size = p_size; }
	Vector3 get_center() const { return position + (size * 0.5f); }
	// Position stays put, so an end below it leaves a negative size.
	void set_end(const Vector3 &p_end) { size = p_end - position; }
	Vector3 get_end() const { return position + size; }

	bool operator==(const AABB &p_rval) const { return position == p_rval.position && size == p_rval.size; }
	bool operator!=(const AABB &p_rval) const { return !(*this == p_rval); }
	bool is_equal_approx(const AABB &p_aabb) const {
		return position.is_equal_approx(p_aabb.position) && size.is_equal_approx(p_aabb.size);
	}
	bool is_finite() const { return position.is_finite() && size.is_finite(); }

	bool intersects(const AABB &p_aabb) const;
	AABB merge(const AABB &p_with) const;
	bool intersects_segment(const Vector3 &p_from, const Vector3 &p_to, Vector3 *r_intersection_point = nullptr,
			Vector3 *r_normal = nullptr) const;
	bool intersects_ray(const Vector3 &p_from, const Vector3 &p_dir, Vector3 *r_intersection_point = nullptr,
			Vector3 *r_normal = nullptr) const;

	bool has_point(const Vector3 &p_point) const;

	int get_longest_axis_index() const { return size.max_axis_index(); }
	real_t get_longest_axis_size() const { return size[size.max_axis_index()]; }
	int get_shortest_axis_index() const { return size.min_axis_index(); }
	real_t get_shortest_axis_size() const { return size[size.min_axis_index()]; }

	// Every face moves by p_by, so the size changes by twice that: 0 to 4 grown by 1 becomes -1 to
	// 5. A negative amount shrinks the box and can take the size below zero.
	AABB grow(real_t p_by) const {
		return AABB(position - Vector3(p_by, p_by, p_by), size + Vector3(2 * p_by, 2 * p_by, 2 * p_by));
	}
	AABB expand(const Vector3 &p_vector) const {
		AABB aabb = *this;
		aabb.expand_to(p_vector);
		return aabb;
	}
	void expand_to(const Vector3 &p_vector);
	// Position 5 with size -3 becomes position 2 with size 3, which covers the same span.
	AABB abs() const { return AABB(position + size.minf(0), size.abs()); }
	// Corner 0 to 7, z changing fastest.
	Vector3 get_endpoint(int p_point) const;

	operator String() const;
};

} // namespace godot
