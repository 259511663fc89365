#include "heading.hpp"

#include "facing.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;

static double wrapped(double angle) {
	return Math::wrapf(angle, -Math::PI, Math::PI);
}

static Transform2D parent_canvas_transform(const Node &node) {
	const CanvasItem *parent = Object::cast_to<CanvasItem>(node.get_parent());
	return parent ? parent->get_global_transform() : Transform2D();
}

// A mirrored node looks along the other end of its x axis.
static Vector2 way_ahead(const Transform2D &own) {
	return own.determinant() < 0 ? -own[0] : own[0];
}

static double heading_under(const Transform2D &parent, const Transform2D &own) {
	return wrapped(parent.basis_xform(way_ahead(own)).angle());
}

static double rotation_under(const Transform2D &parent, const Transform2D &own, double rotation, double heading) {
	if (parent.determinant() == 0) {
		// Scaled to nothing, it has no heading to change.
		return rotation;
	}
	const Vector2 wanted = parent.affine_inverse().basis_xform(Vector2::from_angle(real_t(heading)));
	return rotation + wrapped(double(wanted.angle()) - way_ahead(own).angle());
}

double godot::heading_2d(const Node2D &node) {
	return heading_under(parent_canvas_transform(node), node.get_transform());
}

double godot::rotation_for_heading_2d(const Node2D &node, double heading) {
	return rotation_under(parent_canvas_transform(node), node.get_transform(), node.get_rotation(), heading);
}

void godot::turn_toward(Node2D *node, const Vector2 &direction, double weight) {
	constexpr real_t sideways = 0.001;
	if (is_side_on(node)) {
		if (Math::abs(direction.x) > sideways) {
			set_faces_left(node, direction.x < 0);
		}
	} else if (direction.length_squared() > 0) {
		const Transform2D parent = parent_canvas_transform(*node);
		const Transform2D own = node->get_transform();
		const double now = heading_under(parent, own);
		const double heading = Math::lerp_angle(now, double(direction.angle()), weight);
		if (!Math::is_equal_approx(now, heading)) {
			node->set_rotation(real_t(rotation_under(parent, own, node->get_rotation(), heading)));
		}
	}
}
