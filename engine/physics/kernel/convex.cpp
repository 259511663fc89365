#include <physics/kernel/convex.hpp>

#include <physics/dimension.hpp>

#include <algorithm>
#include <cmath>

namespace godot::physics {

namespace {

// Half the length of a flat piece in z. Nothing that overlaps in the plane may overlap by more than twice this.
constexpr double HALF_BAR = 100;
// Rotations come from single precision, so an axis may be off by this much and still count as one of the world's.
constexpr double AXIS_TOLERANCE = 1e-6;

btVector3 to_bullet(const Vector3 &p_vector) {
	return btVector3(p_vector.x, p_vector.y, p_vector.z);
}

// Splits a map into a rotation and a scale along the form's own axes; false when it also skews.
bool split(const btMatrix3x3 &p_map, btMatrix3x3 &r_rotation, btVector3 &r_scale) {
	btVector3 axes[3];
	for (int i = 0; i < 3; i++) {
		axes[i] = p_map.getColumn(i);
		r_scale[i] = axes[i].length();
		if (r_scale[i] > 0) {
			axes[i] /= r_scale[i];
		}
	}
	for (int i = 0; i < 3; i++) {
		if (std::abs(axes[i].dot(axes[(i + 1) % 3])) > 1e-4) {
			return false;
		}
	}
	// A mirror isn't a rotation. The forms that are scaled this way are their own mirror images.
	if (axes[0].cross(axes[1]).dot(axes[2]) < 0) {
		axes[0] = -axes[0];
	}
	r_rotation.setValue(axes[0].x(), axes[1].x(), axes[2].x(), axes[0].y(), axes[1].y(), axes[2].y(), axes[0].z(),
			axes[1].z(), axes[2].z());
	return true;
}

// Points on the surface, for forms that a scale turned into something without a name.
std::vector<btVector3> surface_of(const Form &p_form, bool p_flat) {
	std::vector<btVector3> points;
	if (p_form.kind == Form::HULL) {
		for (const Vector3 &point : p_form.points) {
			points.push_back(to_bullet(point));
		}
		return points;
	}
	if (p_form.kind == Form::BOX) {
		for (int i = 0; i < (p_flat ? 4 : 8); i++) {
			points.emplace_back(p_form.half_size.x * (i & 1 ? 1 : -1), p_form.half_size.y * (i & 2 ? 1 : -1),
					p_form.half_size.z * (i & 4 ? 1 : -1));
		}
		return points;
	}
	const int around = p_flat ? 2 : 16;
	const int along = p_form.kind == Form::CYLINDER ? 1 : 16;
	const double straight = p_form.kind == Form::CAPSULE ? std::max(0.0, p_form.height / 2.0 - p_form.radius) : 0;
	for (int i = 0; i <= along; i++) {
		const double rise = SIMD_PI * i / along - SIMD_HALF_PI;
		const double y = p_form.kind == Form::CYLINDER
				? p_form.height * (i - 0.5)
				: p_form.radius * std::sin(rise) + straight * (2 * i > along ? 1 : -1);
		const double width = p_form.kind == Form::CYLINDER ? p_form.radius : p_form.radius * std::cos(rise);
		for (int j = 0; j < around; j++) {
			const double turn = SIMD_2_PI * j / around;
			points.emplace_back(width * std::cos(turn), y, width * std::sin(turn));
		}
	}
	return points;
}

} // namespace

void Convex::make_box(const btVector3 &p_half_size, double p_radius, btConvexShape *p_shape) {
	shape.reset(p_shape);
	boxy = true;
	core = p_half_size;
	radius = p_radius;
}

void Convex::make_hull(const std::vector<btVector3> &p_points) {
	btConvexHullShape *hull = new btConvexHullShape;
	for (const btVector3 &point : p_points) {
		hull->addPoint(point, false);
	}
	hull->setMargin(0);
	hull->recalcLocalAabb();
	// Lets two of them meet at more than one point at once.
	if (p_points.size() > 3) {
		hull->initializePolyhedralFeatures();
	}
	shape.reset(hull);
}

Convex::Convex(const Form &p_form, const btTransform &p_map, bool p_flat, btTransform &r_place) : flat(p_flat) {
	r_place.setIdentity();
	r_place.setOrigin(p_map.getOrigin());
	if (p_form.kind == Form::NOTHING) {
		return;
	}
	btMatrix3x3 rotation;
	btVector3 scale;
	// Shapes are measured as the engine does it.
	const double metres = p_flat ? In2D::METRES : In3D::METRES;
	const btMatrix3x3 map = p_map.getBasis().scaled(btVector3(metres, metres, metres));
	const bool straight = split(map, rotation, scale);
	const bool round = std::abs(scale.x() - scale.y()) <= 1e-4 * scale.x() &&
			(p_flat || std::abs(scale.x() - scale.z()) <= 1e-4 * scale.x());
	const double r = p_form.radius * scale.x();
	const double half_height = std::max(0.0, p_form.height * scale.y() / 2 - r);

	if (p_form.kind == Form::BOX && straight) {
		btVector3 half = to_bullet(p_form.half_size) * scale;
		if (p_flat) {
			half.setZ(HALF_BAR);
		}
		btBoxShape *box = new btBoxShape(half);
		box->setMargin(0);
		make_box(half, 0, box);
	} else if (p_form.kind == Form::ROUND && round && straight) {
		if (p_flat) {
			make_box(btVector3(0, 0, HALF_BAR), r, new btCapsuleShapeZ(r, 2 * HALF_BAR));
		} else {
			make_box(btVector3(0, 0, 0), r, new btSphereShape(r));
		}
	} else if (p_form.kind == Form::CAPSULE && round && straight) {
		if (p_flat) {
			btConvexHullShape *plate = new btConvexHullShape;
			for (int i = 0; i < 4; i++) {
				plate->addPoint(btVector3(0, i & 1 ? half_height : -half_height, i & 2 ? HALF_BAR : -HALF_BAR), false);
			}
			plate->setMargin(r);
			plate->recalcLocalAabb();
			make_box(btVector3(0, half_height, HALF_BAR), r, plate);
		} else {
			make_box(btVector3(0, half_height, 0), r, new btCapsuleShape(r, 2 * half_height));
		}
	} else if (p_form.kind == Form::CYLINDER && straight && std::abs(scale.x() - scale.z()) <= 1e-4 * scale.x()) {
		shape.reset(new btCylinderShape(btVector3(r, p_form.height * scale.y() / 2, r)));
		shape->setMargin(0);
	} else {
		std::vector<btVector3> points = surface_of(p_form, p_flat);
		if (points.empty()) {
			return;
		}
		for (btVector3 &point : points) {
			point = map * point;
		}
		if (p_flat) {
			const size_t count = points.size();
			for (size_t i = 0; i < count; i++) {
				points[i].setZ(-HALF_BAR);
				points.emplace_back(points[i].x(), points[i].y(), HALF_BAR);
			}
		}
		make_hull(points);
		rotation.setIdentity();
	}
	r_place.setBasis(rotation);

	btVector3 from, to;
	shape->getAabb(btTransform::getIdentity(), from, to);
	const btVector3 size = to - from;
	measure = size.x() * size.y() * (p_flat ? 1 : size.z());
	if (p_flat) {
		turning = p_form.kind == Form::ROUND && boxy ? r * r / 2 : (size.x() * size.x() + size.y() * size.y()) / 12;
	}
}

btVector3 Convex::get_inertia(double p_mass) const {
	if (turning > 0) {
		return btVector3(0, 0, turning * p_mass);
	}
	btVector3 inertia;
	shape->calculateLocalInertia(p_mass, inertia);
	return inertia;
}

Placed::Placed(const Convex &p_piece, const btTransform &p_place) :
		piece(&p_piece), place(p_place), upright(p_piece.is_boxy()) {
	if (!upright) {
		return;
	}
	reach.setZero();
	for (int i = 0; i < 3; i++) {
		if (p_piece.get_core()[i] == 0) {
			continue;
		}
		const btVector3 axis = place.getBasis().getColumn(i).absolute();
		const int along = axis.maxAxis();
		if (axis[along] < 1 - AXIS_TOLERANCE || axis[(along + 1) % 3] > AXIS_TOLERANCE ||
				axis[(along + 2) % 3] > AXIS_TOLERANCE) {
			upright = false;
			return;
		}
		reach[along] = p_piece.get_core()[i];
	}
}

void Placed::get_bounds(btVector3 &r_from, btVector3 &r_to) const {
	if (upright) {
		const btVector3 half = reach + btVector3(1, 1, 1) * piece->get_radius();
		r_from = place.getOrigin() - half;
		r_to = place.getOrigin() + half;
	} else {
		piece->get_shape().getAabb(place, r_from, r_to);
	}
}

void bounds_of(const std::vector<Placed> &p_pieces, btVector3 &r_from, btVector3 &r_to) {
	r_from.setValue(SIMD_INFINITY, SIMD_INFINITY, SIMD_INFINITY);
	r_to = -r_from;
	for (const Placed &piece : p_pieces) {
		btVector3 from, to;
		piece.get_bounds(from, to);
		r_from.setMin(from);
		r_to.setMax(to);
	}
}

void include_way(btVector3 &r_from, btVector3 &r_to, const btVector3 &p_motion, double p_margin) {
	const btVector3 margin(p_margin, p_margin, p_margin);
	btVector3 from = r_from + p_motion;
	btVector3 to = r_to + p_motion;
	from.setMin(r_from);
	to.setMax(r_to);
	r_from = from - margin;
	r_to = to + margin;
}

namespace {

Gap gap_between_boxes(const Placed &p_a, const Placed &p_b) {
	const btVector3 &a = p_a.place.getOrigin();
	const btVector3 &b = p_b.place.getOrigin();
	btVector3 apart(0, 0, 0);
	btVector3 meeting;
	int shallowest = 0;
	double depth = -SIMD_INFINITY;
	for (int i = 0; i < 3; i++) {
		const double excess = std::abs(a[i] - b[i]) - (p_a.reach[i] + p_b.reach[i]);
		if (excess > 0) {
			apart[i] = a[i] < b[i] ? -excess : excess;
		}
		if (excess > depth) {
			depth = excess;
			shallowest = i;
		}
		// A corner of what both cover, or the nearest place of the second.
		meeting[i] = std::clamp(a[i] - p_a.reach[i], b[i] - p_b.reach[i], b[i] + p_b.reach[i]);
	}
	Gap gap;
	gap.distance = apart.length();
	if (gap.distance > 1e-12) {
		gap.normal = apart / gap.distance;
	} else {
		gap.distance = depth;
		gap.normal.setZero();
		gap.normal[shallowest] = a[shallowest] < b[shallowest] ? -1 : 1;
		meeting[shallowest] = b[shallowest] + gap.normal[shallowest] * p_b.reach[shallowest];
	}
	gap.distance -= p_a.piece->get_radius() + p_b.piece->get_radius();
	gap.point = meeting + gap.normal * p_b.piece->get_radius();
	return gap;
}

} // namespace

Gap gap_between(const Placed &p_a, const Placed &p_b) {
	if (p_a.upright && p_b.upright) {
		return gap_between_boxes(p_a, p_b);
	}
	const btConvexShape *a = &p_a.piece->get_shape();
	const btConvexShape *b = &p_b.piece->get_shape();
	const double margins = a->getMargin() + b->getMargin();
	btVector3 guess = p_a.place.getOrigin() - p_b.place.getOrigin();
	if (guess.fuzzyZero()) {
		guess.setValue(0, 1, 0);
	}
	btGjkEpaSolver2::sResults result;
	// Bullet's distances are those between cores; the margins come on top. It can't tell them apart when they touch.
	if (!btGjkEpaSolver2::Distance(a, p_a.place, b, p_b.place, guess, result) || result.distance < 1e-9) {
		// A core may be too thin to tell how deep something is in it. Then the whole piece has to do.
		if (!btGjkEpaSolver2::Penetration(a, p_a.place, b, p_b.place, guess, result, false)) {
			if (btGjkEpaSolver2::Penetration(a, p_a.place, b, p_b.place, guess, result, true)) {
				result.distance += margins;
				result.witnesses[1] -= result.normal * b->getMargin();
			} else {
				result.distance = 0;
				result.normal = guess.normalized();
				result.witnesses[1] = p_b.place.getOrigin();
			}
		}
		if (p_a.piece->is_flat()) {
			result.normal.setZ(0);
			result.normal.safeNormalize();
		}
	}
	return { result.distance - margins, result.normal, result.witnesses[1] + result.normal * b->getMargin() };
}

double time_of_touch(const Placed &p_a, const btVector3 &p_motion, const Placed &p_b, const Gap &p_gap, Gap &r_gap,
		double p_margin) {
	// The distance is a convex function of the way gone, so each step along its slope ends before the touch.
	Placed a = p_a;
	r_gap = p_gap;
	double time = 0;
	for (int i = 0; i < 40; i++) {
		const double approach = -p_motion.dot(r_gap.normal);
		if (approach <= 0 || r_gap.distance > approach * (1 - time)) {
			return 2;
		}
		time += std::max(0.0, r_gap.distance) / approach;
		if (r_gap.distance < 1e-7) {
			break;
		}
		a.place.setOrigin(p_a.place.getOrigin() + p_motion * time);
		Gap next = gap_between(a, p_b);
		next.distance -= p_margin;
		if (next.distance <= 0) {
			// So close that rounding decides: the direction seen from outside is the better one.
			r_gap.point = next.point;
			break;
		}
		r_gap = next;
	}
	return time;
}

} // namespace godot::physics
