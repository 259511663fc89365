#include "heading.hpp"

#include "facing.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;

static double wrapped(double angle) {
	return Math::wrapf(angle, -Math::PI, Math::PI);
}

static Transform2D parent_canvas_transform(const Node2D &node) {
	const CanvasItem *parent = node.is_set_as_top_level() ? nullptr : Object::cast_to<CanvasItem>(node.get_parent());
	return parent ? parent->get_global_transform() : Transform2D();
}

// A node that is mirrored by itself looks along the other end of its x axis.
static double angle_ahead(const Transform2D &own, const Vector2 &x_axis) {
	return (own.determinant() < 0 ? -x_axis : x_axis).angle();
}

double godot::heading_2d(const Node2D &node) {
	return wrapped(angle_ahead(node.get_transform(), node.get_global_transform()[0]));
}

double godot::rotation_for_heading_2d(const Node2D &node, double heading) {
	const Transform2D parent = parent_canvas_transform(node);
	const double rotation = node.get_rotation();
	if (parent.determinant() == 0) {
		// Scaled to nothing, it has no heading to change.
		return rotation;
	}
	const Transform2D own = node.get_transform();
	const Vector2 wanted = parent.affine_inverse().basis_xform(Vector2::from_angle(real_t(heading)));
	return rotation + wrapped(wanted.angle() - angle_ahead(own, own[0]));
}

void godot::turn_toward(Node2D *node, const Vector2 &direction, double weight) {
	constexpr real_t sideways = 0.001;
	if (is_side_on(node)) {
		if (Math::abs(direction.x) > sideways) {
			set_faces_left(node, direction.x < 0);
		}
	} else if (direction.length_squared() > 0) {
		const double now = heading_2d(*node);
		const double heading = Math::lerp_angle(now, double(direction.angle()), weight);
		if (!Math::is_equal_approx(now, heading)) {
			node->set_rotation(real_t(rotation_for_heading_2d(*node, heading)));
		}
	}
}
