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

static double heading_under(const Transform2D &parent, const Node2D &node) {
	const Transform2D own = node.get_transform();
	const double angle = parent.basis_xform(own[0]).angle();
	return wrapped(own.determinant() < 0 ? angle - Math::PI : angle);
}

static double rotation_under(const Transform2D &parent, const Node2D &node, double heading) {
	const double now = node.get_rotation();
	if (parent.determinant() == 0) {
		// Scaled to nothing, it has no heading to change.
		return now;
	}
	double wanted = parent.affine_inverse().basis_xform(Vector2::from_angle(real_t(heading))).angle();
	if ((node.get_transform().determinant() < 0) != (node.get_scale().x < 0)) {
		wanted += Math::PI;
	}
	return now + wrapped(wanted - now);
}

double godot::heading_2d(const Node2D &node) {
	return heading_under(parent_canvas_transform(node), node);
}

double godot::rotation_for_heading_2d(const Node2D &node, double heading) {
	return rotation_under(parent_canvas_transform(node), node, heading);
}

void godot::turn_toward(Node2D *node, const Vector2 &direction, double weight) {
	constexpr real_t sideways = 0.001;
	if (is_side_on(node)) {
		if (Math::abs(direction.x) > sideways) {
			set_faces_left(node, direction.x < 0);
		}
	} else if (direction.length_squared() > 0) {
		const Transform2D parent = parent_canvas_transform(*node);
		const double heading = Math::lerp_angle(heading_under(parent, *node), double(direction.angle()), weight);
		node->set_rotation(real_t(rotation_under(parent, *node, heading)));
	}
}
