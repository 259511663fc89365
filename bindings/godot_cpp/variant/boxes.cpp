/*
 * Finds where boxes, planes, rays and segments meet. The segment and ray tests go axis by axis:
 * each axis gives the stretch of the line that lies between two opposite faces, and the line hits
 * the box if the three stretches overlap. What they report is built from the latest entry and the
 * axis it came from. Merging and expanding work on the lowest and highest corners and turn these
 * back into a position and a size.
 */
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/plane.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/rect2i.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

// Position and size are converted apart, so the new end is the sum of two converted values, not
// the converted end.
Rect2::operator Rect2i() const {
	return Rect2i(Vector2i(position), Vector2i(size));
}

// A ray parallel to the plane misses, even when it starts on it. p_intersection is written on
// every hit, so it must point to a vector.
bool Plane::intersects_ray(const Vector3 &p_from, const Vector3 &p_dir, Vector3 *p_intersection) const {
	const real_t along = normal.dot(p_dir);
	if (Math::is_zero_approx(along)) {
		return false;
	}
	// This is the way to the plane with its sign turned round. From height 5 straight down to a
	// plane at height 0 it is 5 / -1 = -5, and subtracting p_dir * -5 moves forward by 5.
	const real_t distance = (normal.dot(p_from) - d) / along;
	if (distance > real_t(CMP_EPSILON)) {
		return false; // It lies behind the start.
	}
	*p_intersection = p_from - p_dir * distance;
	return true;
}

// The comparisons are strict, so boxes that just touch, such as 0 to 1 and 1 to 2, don't
// intersect.
bool AABB::intersects(const AABB &p_aabb) const {
	const Vector3 end = get_end();
	const Vector3 other = p_aabb.get_end();
	return position.x < other.x && end.x > p_aabb.position.x && position.y < other.y && end.y > p_aabb.position.y &&
			position.z < other.z && end.z > p_aabb.position.z;
}

AABB AABB::merge(const AABB &p_with) const {
	const Vector3 begin = position.min(p_with.position);
	return AABB(begin, get_end().max(p_with.get_end()) - begin);
}

// Positions along the segment run from 0 at p_from to 1 at p_to. If it starts inside, enters stays
// 0, so the point is p_from and the normal is zero.
bool AABB::intersects_segment(
		const Vector3 &p_from, const Vector3 &p_to, Vector3 *r_intersection_point, Vector3 *r_normal) const {
	real_t enters = 0;
	real_t leaves = 1;
	int axis = 0;
	real_t sign = 0;
	for (int i = 0; i < 3; i++) {
		const real_t begin = position[i];
		const real_t end = position[i] + size[i];
		const real_t length = p_to[i] - p_from[i];
		real_t near_at = 0;
		real_t far_at = 1;
		real_t side;
		// Going from -2 to 2 past a box from 0 to 1 enters at 2 / 4 = 0.5 and leaves at 3 / 4 =
		// 0.75. Moving upwards meets the lower face, hence the side of -1.
		if (p_from[i] < p_to[i]) {
			if (p_from[i] > end || p_to[i] < begin) {
				return false;
			}
			near_at = p_from[i] < begin ? (begin - p_from[i]) / length : 0;
			far_at = p_to[i] > end ? (end - p_from[i]) / length : 1;
			side = -1;
		} else {
			// An axis without movement lands here too. Once it passes this check it lies between
			// the faces, so neither division by its zero length is reached.
			if (p_to[i] > end || p_from[i] < begin) {
				return false;
			}
			near_at = p_from[i] > end ? (end - p_from[i]) / length : 0;
			far_at = p_to[i] < begin ? (begin - p_from[i]) / length : 1;
			side = 1;
		}
		if (near_at > enters) {
			enters = near_at;
			axis = i;
			sign = side;
		}
		leaves = MIN(leaves, far_at);
		if (leaves < enters) {
			return false;
		}
	}
	if (r_normal) {
		*r_normal = Vector3();
		(*r_normal)[axis] = sign;
	}
	if (r_intersection_point) {
		*r_intersection_point = p_from + (p_to - p_from) * enters;
	}
	return true;
}

// Positions count in lengths of p_dir, which needn't be normalized.
bool AABB::intersects_ray(
		const Vector3 &p_from, const Vector3 &p_dir, Vector3 *r_intersection_point, Vector3 *r_normal) const {
	real_t near_at = -real_t(1e30);
	real_t far_at = real_t(1e30);
	int axis = 0;
	for (int i = 0; i < 3; i++) {
		// Dividing by 0 has to be avoided; such a ray stays between these two faces or outside
		// them for its whole length.
		if (p_dir[i] == 0) {
			if (p_from[i] < position[i] || p_from[i] > position[i] + size[i]) {
				return false;
			}
			continue;
		}
		real_t first = (position[i] - p_from[i]) / p_dir[i];
		real_t second = (position[i] + size[i] - p_from[i]) / p_dir[i];
		// Moving downwards meets the upper face first: from 3 with direction -1, a box from 0 to 1
		// gives 3 and 2, which are swapped.
		if (first > second) {
			SWAP(first, second);
		}
		if (first >= near_at) {
			near_at = first;
			axis = i;
		}
		far_at = MIN(far_at, second);
		// A negative far_at means that the whole box lies behind the start.
		if (near_at > far_at || far_at < 0) {
			return false;
		}
	}
	// From inside, the box is met where the ray starts.
	const bool inside = near_at < 0;
	if (r_intersection_point) {
		*r_intersection_point = inside ? p_from : p_from + p_dir * near_at;
	}
	if (r_normal) {
		*r_normal = Vector3();
		if (!inside) {
			(*r_normal)[axis] = p_dir[axis] > 0 ? -1 : 1;
		}
	}
	return true;
}

// Points on any face count as inside, unlike the strict test in intersects().
bool AABB::has_point(const Vector3 &p_point) const {
	const Vector3 end = get_end();
	return p_point.x >= position.x && p_point.y >= position.y && p_point.z >= position.z && p_point.x <= end.x &&
			p_point.y <= end.y && p_point.z <= end.z;
}

void AABB::expand_to(const Vector3 &p_vector) {
	const Vector3 begin = position.min(p_vector);
	*this = AABB(begin, get_end().max(p_vector) - begin);
}

// Bits 4, 2 and 1 pick the far side in x, y and z: corner 5 is 4 + 1, far in x and z and near in
// y.
Vector3 AABB::get_endpoint(int p_point) const {
	ERR_FAIL_INDEX_V(p_point, 8, Vector3());
	return position + Vector3(p_point & 4 ? size.x : 0, p_point & 2 ? size.y : 0, p_point & 1 ? size.z : 0);
}

} // namespace godot
