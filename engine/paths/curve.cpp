/*
 * Holds a function of one variable as points with a slope on either side, and samples it with a
 * cubic between neighbours. add_point keeps the points sorted by x, which sample relies on to find
 * the pair around an offset. Linear sides get their slopes from straighten_linear_tangents after
 * each added point. For saving, the limits and points are turned into flat arrays and back.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/curve.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace godot {

void Curve::set_point_count(int32_t p_count) {
	ERR_FAIL_COND(p_count < 0);
	// Grows through add_point, so new points are clamped and sorted in like others. Shrinking cuts
	// points from the right end.
	while (get_point_count() < p_count) {
		add_point(Vector2());
	}
	points.resize(size_t(p_count));
}

int32_t Curve::add_point(const Vector2 &p_position, float p_left_tangent, float p_right_tangent,
		TangentMode p_left_mode, TangentMode p_right_mode) {
	const Vector2 position = p_position.clamp(Vector2(min_domain, min_value), Vector2(max_domain, max_value));
	// Finds the first point further right, so a point with an x already taken goes behind the ones
	// there. Adding x = 1 to points at 0, 1 and 2 returns index 2.
	const auto after = std::find_if(
			points.begin(), points.end(), [&](const Point &point) { return point.position.x > position.x; });
	const int32_t index = int32_t(after - points.begin());
	points.insert(after, { position, p_left_tangent, p_right_tangent, p_left_mode, p_right_mode });
	straighten_linear_tangents();
	emit_changed();
	return index;
}

void Curve::straighten_linear_tangents() {
	for (size_t i = 1; i < points.size(); i++) {
		// The slope of the straight way to the neighbour: from (0, 0) to (2, 1) it is 0.5. Free
		// sides keep what they were given, and the two outer sides have no neighbour to aim at.
		const Vector2 way = points[i].position - points[i - 1].position;
		if (points[i - 1].right_mode == TANGENT_LINEAR) {
			points[i - 1].right_tangent = way.y / way.x;
		}
		if (points[i].left_mode == TANGENT_LINEAR) {
			points[i].left_tangent = way.y / way.x;
		}
	}
}

float Curve::sample(float p_offset) const {
	if (points.empty()) {
		return 0;
	}
	const auto to =
			std::find_if(points.begin(), points.end(), [&](const Point &point) { return point.position.x > p_offset; });
	// Outside the points the curve stays level at the height of the first or last one.
	if (to == points.begin() || to == points.end()) {
		return (to == points.begin() ? points.front() : points.back()).position.y;
	}
	const Point &from = to[-1];
	// Above zero, since to lies right of the offset and from does not.
	const float width = to->position.x - from.position.x;
	// The handles stand a third of the width from their points, so x runs evenly and the share of
	// the width can serve as the curve's parameter. A slope of 2 over a width of 3 lifts the
	// handle by 2.
	return float(Math::bezier_interpolate(from.position.y, from.position.y + from.right_tangent * width / 3,
			to->position.y - to->left_tangent * width / 3, to->position.y, (p_offset - from.position.x) / width));
}

void Curve::set_limits(const Array &p_limits) {
	ERR_FAIL_COND_MSG(p_limits.size() != 4, "Could not find Curve limit values when deserializing.");
	// The order must match get_limits. Points already there are not moved into the new limits.
	min_value = p_limits[0];
	max_value = p_limits[1];
	min_domain = p_limits[2];
	max_domain = p_limits[3];
}

Array Curve::get_limits() const {
	return Array::make(min_value, max_value, min_domain, max_domain);
}

static const int64_t values_a_point = 5;

void Curve::set_data(const Array &p_data) {
	// Five values a point, in the order that get_data writes. A wrong size is refused before the
	// old points are cleared.
	ERR_FAIL_COND(p_data.size() % values_a_point != 0);
	points.clear();
	for (int64_t at = 0; at < p_data.size(); at += values_a_point) {
		points.push_back({ p_data[at], p_data[at + 1], p_data[at + 2], TangentMode(int(p_data[at + 3])),
				TangentMode(int(p_data[at + 4])) });
	}
}

Array Curve::get_data() const {
	Array data;
	for (const Point &point : points) {
		data.append_array(Array::make(
				point.position, point.left_tangent, point.right_tangent, point.left_mode, point.right_mode));
	}
	return data;
}

void Curve::_bind_methods() {
	Binder<Curve> bind;
	bind.field("min_domain", &Curve::min_domain);
	bind.field("max_domain", &Curve::max_domain);
	bind.field("min_value", &Curve::min_value);
	bind.field("max_value", &Curve::max_value);
	bind.property("_limits", "_set_limits", &Curve::set_limits, "_get_limits", &Curve::get_limits);
	bind.property("_data", "_set_data", &Curve::set_data, "_get_data", &Curve::get_data);
	bind.property("point_count", &Curve::set_point_count, &Curve::get_point_count);
	bind.method(D_METHOD("add_point", "position", "left_tangent", "right_tangent", "left_mode", "right_mode"),
			&Curve::add_point, DEFVAL(0), DEFVAL(0), DEFVAL(TANGENT_FREE), DEFVAL(TANGENT_FREE));
	bind.method(D_METHOD("sample", "offset"), &Curve::sample);

	BIND_ENUM_CONSTANT(TANGENT_FREE);
	BIND_ENUM_CONSTANT(TANGENT_LINEAR);
}

} // namespace godot
