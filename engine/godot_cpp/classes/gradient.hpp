/*
 * Keeps points of offset and colour and looks colours up along them. Offsets and colours come
 * through separate setters, so between the two calls the points may be half updated and out of
 * order.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/color.hpp>
#include <godot_cpp/variant/packed_color_array.hpp>
#include <godot_cpp/variant/packed_float32_array.hpp>

#include <vector>

namespace godot {

class Gradient : public Resource {
	GDCLASS(Gradient, Resource)

public:
	enum InterpolationMode : int {
		GRADIENT_INTERPOLATE_LINEAR = 0,
		GRADIENT_INTERPOLATE_CONSTANT = 1,
	};

private:
	struct Point {
		float offset = 0.0;
		Color color;
	};

	// Offsets and colours are given one list after the other, so the points are only sorted when they are asked for.
	std::vector<Point> points = { { 0.0, Color(0, 0, 0, 1) }, { 1.0, Color(1, 1, 1, 1) } };
	InterpolationMode interpolation_mode = GRADIENT_INTERPOLATE_LINEAR;

	// Changes the stored points, which is why get_color and sample are not const. The const
	// getters get_offsets and get_colors cannot call it on their own object.
	void sort();

protected:
	static void _bind_methods();

public:
	void set_interpolation_mode(InterpolationMode p_interpolation_mode) { interpolation_mode = p_interpolation_mode; }
	void set_offsets(const PackedFloat32Array &p_offsets);
	PackedFloat32Array get_offsets() const;
	void set_colors(const PackedColorArray &p_colors);
	PackedColorArray get_colors() const;
	int32_t get_point_count() const { return int32_t(points.size()); }
	Color get_color(int32_t p_point);
	Color sample(float p_offset);
};

} // namespace godot

VARIANT_ENUM_CAST(Gradient::InterpolationMode);
