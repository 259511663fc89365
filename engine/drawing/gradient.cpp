/*
 * Keeps a list of colour points and blends between them. Offsets and colours arrive as two
 * separate arrays that share one list of points, matched by position. Sorting therefore waits
 * until a colour is read through get_color or sample: sorting as soon as offsets were set would
 * pair colours set afterwards with the wrong offsets.
 */
#include <godot_cpp/classes/gradient.hpp>

#include <core/bind.hpp>

#include <algorithm>

namespace godot {

// Resizes the shared list, so the array set last decides the number of points: three offsets
// followed by two colours leave two points.
void Gradient::set_offsets(const PackedFloat32Array &p_offsets) {
	points.resize(size_t(p_offsets.size()));
	for (size_t i = 0; i < points.size(); i++) {
		points[i].offset = p_offsets[int64_t(i)];
	}
}

PackedFloat32Array Gradient::get_offsets() const {
	PackedFloat32Array offsets;
	for (const Point &point : points) {
		offsets.push_back(point.offset);
	}
	return offsets;
}

void Gradient::set_colors(const PackedColorArray &p_colors) {
	points.resize(size_t(p_colors.size()));
	for (size_t i = 0; i < points.size(); i++) {
		points[i].color = p_colors[int64_t(i)];
	}
}

PackedColorArray Gradient::get_colors() const {
	PackedColorArray colors;
	for (const Point &point : points) {
		colors.push_back(point.color);
	}
	return colors;
}

void Gradient::sort() {
	// Only a strictly smaller offset goes first, and the sort is stable, so points at the same
	// offset keep the order they were given in.
	const auto is_before = [](const Point &a, const Point &b) { return a.offset < b.offset; };
	if (!std::is_sorted(points.begin(), points.end(), is_before)) {
		std::stable_sort(points.begin(), points.end(), is_before);
	}
}

Color Gradient::get_color(int32_t p_point) {
	// The index counts points in sorted order, which may differ from the order they were set in.
	ERR_FAIL_INDEX_V(p_point, get_point_count(), Color());
	sort();
	return points[size_t(p_point)].color;
}

Color Gradient::sample(float p_offset) {
	// An empty gradient gives opaque black, and the code below may then rely on at least one
	// point.
	if (points.empty()) {
		return Color(0, 0, 0, 1);
	}
	sort();
	const auto next =
			std::find_if(points.begin(), points.end(), [&](const Point &point) { return point.offset > p_offset; });
	// Anything before the first point takes that point's colour, and next[-1] below needs this
	// case out of the way.
	if (next == points.begin()) {
		return next->color;
	}
	const Point &last = next[-1];
	if (next == points.end() || interpolation_mode == GRADIENT_INTERPOLATE_CONSTANT) {
		return last.color;
	}
	// The divisor is above zero, as last.offset <= p_offset < next->offset. With points at 0.2 and
	// 0.6, an offset of 0.3 gives a weight of 0.1 / 0.4 = 0.25.
	return last.color.lerp(next->color, (p_offset - last.offset) / (next->offset - last.offset));
}

void Gradient::_bind_methods() {
	Binder<Gradient> bind;
	bind.field("interpolation_mode", &Gradient::interpolation_mode, PROPERTY_HINT_ENUM, "Linear,Constant");
	bind.property("offsets", &Gradient::set_offsets, &Gradient::get_offsets);
	bind.property("colors", &Gradient::set_colors, &Gradient::get_colors);
	bind.method(D_METHOD("get_point_count"), &Gradient::get_point_count);
	bind.method(D_METHOD("get_color", "point"), &Gradient::get_color);
	bind.method(D_METHOD("sample", "offset"), &Gradient::sample);
}

} // namespace godot
