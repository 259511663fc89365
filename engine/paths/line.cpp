/*
 * Measures and samples bezier lines in 2D and 3D. The first question after a change makes bake
 * turn the curve into short straight pieces, kept in baked with the distance from the start in
 * offsets. Lengths, samples and nearest offsets are all worked out from those two lists, which
 * have the same size. Changes to the points or the interval go through points_changed, which
 * empties the lists so that the next question bakes anew.
 */
#include "line.hpp"

#include <core/bind.hpp>

#include <godot_cpp/classes/path2d.hpp>
#include <godot_cpp/classes/path3d.hpp>

#include <algorithm>
#include <cmath>

namespace godot {
namespace paths {

template <class Vector, class Points>
void Line<Vector, Points>::points_changed() {
	// Emptied before the signal, so a listener that samples at once gets the new line.
	baked.clear();
	offsets.clear();
	emit_changed();
}

template <class Vector, class Points>
void Line<Vector, Points>::set_point_count(int32_t p_count) {
	ERR_FAIL_COND(p_count < 0);
	points.resize(size_t(p_count));
	points_changed();
}

template <class Vector, class Points>
void Line<Vector, Points>::add_point(
		const Vector &p_position, const Vector &p_in, const Vector &p_out, int32_t p_index) {
	// Any index outside the present points, such as the default -1, adds at the end.
	const bool is_between = p_index >= 0 && p_index < get_point_count();
	points.insert(is_between ? points.begin() + p_index : points.end(), { p_in, p_out, p_position });
	points_changed();
}

template <class Vector, class Points>
void Line<Vector, Points>::set_bake_interval(float p_distance) {
	bake_interval = p_distance;
	points_changed();
}

// Halved until the pieces are short enough, so they are not all of one length.
template <class Vector, class Points>
void Line<Vector, Points>::bake_between(
		const Point &p_from, const Point &p_to, real_t p_begin, real_t p_end, int p_depth) const {
	constexpr int deepest = 10;
	const Vector end = p_from.position.bezier_interpolate(
			p_from.position + p_from.out, p_to.position + p_to.in, p_to.position, p_end);
	// Measured from the last baked point, which is where this stretch begins, because the earlier
	// half is always baked first.
	const float length = baked.back().distance_to(end);
	// Two points 12 apart without handles and an interval of 5 give 12, then 6, and then pieces of
	// 1.875, 4.125, 4.125 and 1.875. The depth limit holds one stretch to 1024 pieces, however
	// small the interval is.
	if (length > bake_interval && p_depth < deepest) {
		bake_between(p_from, p_to, p_begin, (p_begin + p_end) / 2, p_depth + 1);
		bake_between(p_from, p_to, (p_begin + p_end) / 2, p_end, p_depth + 1);
	} else {
		baked.push_back(end);
		offsets.push_back(offsets.back() + length);
	}
}

template <class Vector, class Points>
void Line<Vector, Points>::bake() const {
	// A filled list means that nothing has changed since the last bake. Without points both lists
	// stay empty, and callers have to check for that.
	if (!baked.empty() || points.empty()) {
		return;
	}
	baked.push_back(points[0].position);
	offsets.push_back(0);
	for (size_t i = 1; i < points.size(); i++) {
		bake_between(points[i - 1], points[i], 0, 1, 0);
	}
}

template <class Vector, class Points>
float Line<Vector, Points>::get_baked_length() const {
	bake();
	return offsets.empty() ? 0 : offsets.back();
}

template <class Vector, class Points>
Vector Line<Vector, Points>::sample_baked(float p_offset, bool p_cubic) const {
	// Refused first, as a NaN would pass through the clamp and make the search below meaningless.
	ERR_FAIL_COND_V_MSG(!std::isfinite(p_offset), Vector(), "Offset is non-finite");
	bake();
	ERR_FAIL_COND_V_MSG(baked.empty(), Vector(), vformat("No points in %s.", get_class()));
	if (baked.size() == 1) {
		return baked[0];
	}
	const float offset = CLAMP(p_offset, 0.0f, offsets.back());
	// The search begins at the second entry, so there is always a piece before it, and the clamp
	// makes sure that an entry is found. With offsets 0, 4 and 10, an offset of 7 gives to = 2 and
	// a share of 0.5.
	const size_t to = size_t(std::lower_bound(offsets.begin() + 1, offsets.end(), offset) - offsets.begin());
	const size_t from = to - 1;
	const float length = offsets[to] - offsets[from];
	// Equal neighbours make a piece without length, which must not be divided by.
	const real_t share = length > 0 ? (offset - offsets[from]) / length : 0;
	if (!p_cubic) {
		return baked[from].lerp(baked[to], share);
	}
	// The cubic needs a point beyond each end of the piece; at the ends of the line the end point
	// is used twice.
	return baked[from].cubic_interpolate(
			baked[to], baked[from > 0 ? from - 1 : from], baked[std::min(to + 1, baked.size() - 1)], share);
}

template <class Vector, class Points>
float Line<Vector, Points>::get_closest_offset(const Vector &p_to_point) const {
	bake();
	ERR_FAIL_COND_V_MSG(baked.empty(), 0, vformat("No points in %s.", get_class()));
	float nearest = 0;
	real_t least = 0;
	for (size_t i = 0; i + 1 < baked.size(); i++) {
		const float length = offsets[i + 1] - offsets[i];
		const Vector direction = (baked[i + 1] - baked[i]) / length;
		// Drops the point onto the piece and holds it between the ends. For a piece from (0, 0) to
		// (10, 0), the point (3, 4) lands at 3 with a squared distance of 25.
		const float along = CLAMP(float(direction.dot(p_to_point - baked[i])), 0.0f, length);
		const real_t distance = p_to_point.distance_squared_to(baked[i] + direction * along);
		// The first piece sets the mark, and on a tie the earlier piece stays.
		if (i == 0 || distance < least) {
			nearest = offsets[i] + along;
			least = distance;
		}
	}
	return nearest;
}

template <class Vector, class Points>
void Line<Vector, Points>::set_data(const Dictionary &p_data) {
	ERR_FAIL_COND(!p_data.has("points"));
	ERR_FAIL_COND(Vector::AXIS_COUNT == 3 && !p_data.has("tilts"));
	const Points saved = p_data["points"];
	ERR_FAIL_COND(saved.size() % 3 != 0);
	points.clear();
	for (int64_t at = 0; at < saved.size(); at += 3) {
		// Three vectors a point: in, out, position, the order of Point's fields and of get_data.
		// The checks above come before the clearing, so bad data leaves the old line as it was.
		points.push_back({ saved[at], saved[at + 1], saved[at + 2] });
	}
	points_changed();
}

template <class Vector, class Points>
Dictionary Line<Vector, Points>::get_data() const {
	Points saved;
	PackedFloat32Array tilts;
	for (const Point &point : points) {
		saved.push_back(point.in);
		saved.push_back(point.out);
		saved.push_back(point.position);
		tilts.push_back(0);
	}
	Dictionary data;
	data["points"] = saved;
	// set_data refuses a 3D line without tilts, so a zero is written for each point.
	if (Vector::AXIS_COUNT == 3) {
		data["tilts"] = tilts;
	}
	return data;
}

template <class Vector, class Points>
template <class T>
void Line<Vector, Points>::bind() {
	Binder<T> bind;
	bind.property("bake_interval", &T::set_bake_interval, &T::get_bake_interval);
	bind.property("_data", "_set_data", &T::set_data, "_get_data", &T::get_data);
	bind.property("point_count", &T::set_point_count, &T::get_point_count);
	bind.method(D_METHOD("add_point", "position", "in", "out", "index"), &T::add_point, DEFVAL(Vector()),
			DEFVAL(Vector()), DEFVAL(-1));
	bind.method(D_METHOD("get_baked_length"), &T::get_baked_length);
	bind.method(D_METHOD("sample_baked", "offset", "cubic"), &T::sample_baked, DEFVAL(0.0), DEFVAL(false));
	bind.method(D_METHOD("get_closest_offset", "to_point"), &T::get_closest_offset);
}

// The methods' bodies are only in this file, so the two kinds of line that others link to must be
// made here.
template class Line<Vector2, PackedVector2Array>;
template class Line<Vector3, PackedVector3Array>;

} // namespace paths

// Stands here because bind is a template whose body can be seen only in this file.
void Curve2D::_bind_methods() {
	bind<Curve2D>();
}

void Curve3D::_bind_methods() {
	bind<Curve3D>();
}

void Path2D::_bind_methods() {
	Binder<Path2D>().property("curve", &Path2D::set_curve, &Path2D::get_curve);
}

void Path3D::_bind_methods() {
	Binder<Path3D>().property("curve", &Path3D::set_curve, &Path3D::get_curve);
}

} // namespace godot
